#pragma once
#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

#include "widgets/combolist.h"
#include "windows/lists/listwindow.h"

/// "Danh sách lớp": the classes of a major, or as "Danh sách khoá" the applicant groups, whose codes begin
/// with "2".
class udeListLop : public ListWindow {
  Q_OBJECT
 public:
  udeListLop(const QString& caption, const QString& menuKey, const TreeChoice& choice);
  void choose(const TreeChoice& choice) override;

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& classes, const Lines& lines) override;
  void dress(int row, const sql::Row& record) override;
  void LoadLop();
  void presetLevel();
  void showRegulation();
  void hideEnded();
  void ThemLopMoi();
  void XoaLop();
  void ChuyenDuLieuLop();
  void pasteRows() { grid_->paste(); }
  void showAbsenceRules();
  void tellAudit(const QString& action) const;

  static const ToolOf<udeListLop> kTools[];
  QString BoPhanma_, BoPhanten_, regulation_;
  ui::ComboList *cboKhoa_, *cboCapDT_, *cboHinhThuc_;
  QLineEdit* bmSText2_;
  QPushButton* bmLabel2_;
  QCheckBox* bmCheck1_;
};
