#pragma once
#include <QCheckBox>
#include <QLineEdit>
#include <QRadioButton>

#include "widgets/combolist.h"
#include "windows/lists/listwindow.h"

/// "Danh sách nhóm": the study groups of a year.
class udeListLopHP : public ListWindow {
  Q_OBJECT
 public:
  udeListLopHP();

 private:
  sql::Recordset read() override;
  void store(sql::Recordset& groups, const Lines& lines) override;
  void dress(int row, const sql::Row& group) override;
  void fillChoices();
  void loadUnits();
  void LoadNhom();
  void hideEnded();
  void addGroup();
  void deleteGroup();
  void pasteRows() { grid_->paste(); }
  void showMembers();

  static const ToolOf<udeListLopHP> kTools[];
  QHash<QString, QString> newKinds_;  ///< of groups that aren't saved yet
  ui::ComboList *cboKhoa_, *cboHP_, *cboNhom_;
  QLineEdit* bmSText2_;
  QRadioButton *bmOption1_, *bmOption2_;
  QCheckBox* bmCheck1_;
};
