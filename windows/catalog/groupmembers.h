#pragma once
#include <QCheckBox>

#include "rules/catalog/studygroups.h"
#include "widgets/combolist.h"
#include "windows/shared/students/studentlistwindow.h"

/// "Quá trình học tập": the members of a study group with their notes, payments and cancellations. Notes are
/// saved as they are typed.
class Nhom_QuaTrinh : public StudentListWindow {
  Q_OBJECT
 public:
  explicit Nhom_QuaTrinh(const TreeChoice& group);

 private:
  void LoadThanhVienNhom(catalog::Gender gender);
  void loadAll() { LoadThanhVienNhom(catalog::Gender::All); }
  void loadMen() { LoadThanhVienNhom(catalog::Gender::Male); }
  void loadWomen() { LoadThanhVienNhom(catalog::Gender::Female); }
  void showTitle();
  QString unitText() const;
  void showMember(int row, const catalog::GroupMember& member);
  void filter();
  bool LuuThanhVienNhom();  ///< false when the user cancelled
  bool save() override;
  void copyDown();
  void removeMembers();
  void moveMembers();
  void printExamList();
  void print();
  QString namesOf(const QStringList& students) const;
  void hideStudents(const QStringList& students);

  static const ToolOf<Nhom_QuaTrinh> kTools[];
  QHash<QString, catalog::GroupMember> read_;  ///< by code, as stored
  QString Malop_, tenLop_, title_;
  Condition ofGender_;  ///< who is listed
  ui::ComboList* cbo_;
  QCheckBox* bmCheck1_;
};
