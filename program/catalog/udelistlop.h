#pragma once
#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

#include "program/catalog/records.h"
#include "program/common/childwindow.h"

/// "Danh sách lớp": the classes of a major, or as "Danh sách khoá" the applicant groups, whose codes begin
/// with "2".
class udeListLop : public ChildWindow {
  Q_OBJECT
 public:
  udeListLop(const QString& caption, const QString& menuKey, const TreeChoice& choice);
  void choose(const TreeChoice& choice) override;
  grid::Grid& classes() { return *grid_; }

 private:
  void reload();
  void LoadLop();
  void SetupLopGrid();
  void presetLevel();
  void showRegulation();
  void hideEnded();
  void ThemLopMoi();
  void SaveLopList();
  void XoaLop();
  void ChuyenDuLieuLop();
  void pasteRows();
  void showAbsenceRules();
  bool save() override;
  int selectedClass() const;
  void tellAudit(const QString& action) const;

  static const ToolOf<udeListLop> kTools[];
  grid::Grid* grid_ = nullptr;
  catalog::LoadedRecords loaded_;
  QString BoPhanma_, BoPhanten_, regulation_;
  ui::ComboList *cboKhoa_, *cboCapDT_, *cboHinhThuc_;
  QLineEdit* bmSText2_;
  QPushButton* bmLabel2_;
  QCheckBox* bmCheck1_;
};
