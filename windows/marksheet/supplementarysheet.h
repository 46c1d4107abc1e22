#pragma once
#include "rules/grades/entry/unitsheet.h"
#include "windows/marksheet/markcells.h"
#include "windows/shared/students/studentlistwindow.h"

/// "Bảng điểm BTVH": all supplementary general-education units side by side, for the students on the
/// program's clipboard. Every entry is stored at once.
class udeBTVH : public StudentListWindow {
  Q_OBJECT
 public:
  udeBTVH();
  void choose(const TreeChoice&) override { refresh(); }

 private:
  void refresh();
  void readMarks();
  void showMarks();
  void store(const QList<marksheet::EditedCell>& cells);
  QSet<QString> leftOut(const QStringList& columns) const override;
  void listRetakes();

  static const ToolOf<udeBTVH> kTools[];

  QStringList students_;
  QList<std::pair<QString, grades::UnitSheet>> units_;
  QCheckBox* blank_;
};
