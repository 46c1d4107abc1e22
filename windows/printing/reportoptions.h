#pragma once
#include <QDialog>
#include <functional>

#include "reportlib/core/reporttemplate.h"

class QCheckBox;
class QDoubleSpinBox;
class QTabWidget;
class QFormLayout;

/// "Tuỳ chọn báo cáo": how the grids of one layout are printed. Accepting it writes the template file; a
/// failure is shown and the window stays open.
class udeRptOption : public QDialog {
  Q_OBJECT
 public:
  /// `usual` is shown while nobody has set up anything.
  udeRptOption(const QString& templateFile, const QString& layoutName, const ReportTemplate& usual = {});
  void save();
  void accept() override;

 private:
  using Take = std::function<void()>;
  QFormLayout* addTab(const QString& caption);
  void addText(QFormLayout* form, const QString& caption, QString& value, bool lines = false);
  QCheckBox* addSwitch(QFormLayout* form, const QString& caption, bool& value);
  static constexpr const char* kLength = " mm";
  QDoubleSpinBox* addNumber(QFormLayout* form, const QString& caption, double& value,
                            const QString& unit = kLength, double most = 1000);
  void addFont(QFormLayout* form, const QString& caption, report::Font& value);
  void addSignatures();
  void addPaper();
  void addWidth(QFormLayout* form);

  const QString file_, layoutName_;
  ReportTemplate layout_;
  double givenName_, infoScale_;  ///< of the user, for all reports; in mm, and in pixels a letter
  QTabWidget* tabs_;
  QList<Take> takes_;  ///< each brings a box's value into the template
};

/// "Tuỳ chọn in": the same for the printed forms of a window that name their template file themselves.
class udeRptOption_mst : public udeRptOption {
  Q_OBJECT
 public:
  explicit udeRptOption_mst(const QString& maBaocao, const ReportTemplate& usual = {});
};

/// The signers and other choices that such a form prints; the usual ones while nothing was set up.
ReportTemplate LoadPrintSetup(const QString& maBaocao, const ReportTemplate& usual = {});
