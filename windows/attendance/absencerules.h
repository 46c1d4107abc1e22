#pragma once
#include <QDialog>

#include "rules/common/lookups/absencerules.h"
#include "rules/common/lookups/regulation.h"
#include "windows/base/commands.h"

class QGroupBox;
class QLabel;
class QRadioButton;
class QSpinBox;
namespace ui {
class ComboList;
}

/// "Quy định tiết vắng": what the students of a level and study mode may miss. The administrator changes it.
class QuydinhTietVang : public QDialog, public TakesChoice {
  Q_OBJECT
 public:
  explicit QuydinhTietVang(const TreeChoice& theClass);
  void choose(const TreeChoice& theClass) override { vCaphe(theClass.code); }
  /// Shows the rules that hold for a class.
  void vCaphe(const QString& classCode);

 private:
  /// Asks first about rules that were changed.
  void showRules(const Regulation& regulation);
  void showRegulation();
  void LoadDulieu();
  AbsenceRules entered() const;
  bool isChanged() const;
  void save();

  Regulation regulation_;
  std::optional<AbsenceRules> stored_;
  ui::ComboList *levels_, *modes_;
  QLabel* name_;
  QRadioButton *apart_, *bySum_;
  QGroupBox *apartLimits_, *sumLimits_;
  QSpinBox *theory_, *practice_, *examBan_, *restudy_;
};
