#pragma once
#include <QCheckBox>
#include <QLineEdit>
#include <QRadioButton>

#include "program/catalog/records.h"
#include "program/common/childwindow.h"

/// "Danh sách nhóm": the study groups of a year.
class udeListLopHP : public ChildWindow {
  Q_OBJECT
 public:
  udeListLopHP();
  grid::Grid& groups() { return *grid_; }

 private:
  QWidget* choicePanel();
  void loadUnits();
  void LoadNhom();
  void reload();
  void hideEnded();
  void addGroup();
  void saveGroups();
  void deleteGroup();
  void pasteRows();
  void showMembers();
  bool save() override;

  static const ToolOf<udeListLopHP> kTools[];
  grid::Grid* grid_;
  QHash<QString, catalog::Record> loaded_;  ///< by group
  ui::ComboList *cboKhoa_, *cboHP_, *cboNhom_;
  QLineEdit* bmSText2_;
  QRadioButton *bmOption1_, *bmOption2_;
  QCheckBox* bmCheck1_;
};
