#pragma once
#include <QDate>
#include <QHash>

#include "rules/plans/planrows.h"
#include "widgets/comboitem.h"

// What the windows of plans offer in their boxes.

namespace plans {

/// "Kỳ 1 năm học 2025-2026 Hệ Chính quy(note)", the oldest first; the key is the plan's code.
ui::ComboItems LoadCboKeHoachDaotao();
/// The training systems; the number is their digit.
ui::ComboItems systemItems();
/// By name, those with a share or a planned lesson in the plans whose codes are `like` the pattern.
ui::ComboItems LoadCboGVPhanChia(const QString& pattern);

/// The course units of the plan rows and weekly rows `w` that meet the condition, by name. Columns: short
/// name, code.
ui::ComboItems unitItems(const Condition& rows);
/// All rooms by name; key and number are the ID, by which plans name them.
ui::ComboItems roomsById();
/// The names of the positions that the staff hold, by staff code.
QHash<QString, QString> staffPositions();
/// "Sáng: 2,4,6" for a class's pattern of school days; empty for an unknown one.
QString GetLichHocText(const QString& pattern);

/// A week of the calendar year, as teachers plan by it. The first begins on 1 January, the last runs on to
/// its Sunday.
struct YearWeek {
  QDate first, sunday;

  /// 0 is Monday.
  QDate day(int weekday) const { return sunday.addDays(weekday - 6); }
  bool holds(QDate date) const { return first <= date && date <= sunday; }
  /// The key of its item.
  QString key() const { return first.toString("dd/MM/yyyy") + sunday.toString("dd/MM/yyyy"); }
  static YearWeek ofKey(const QString& key);
  static YearWeek at(QDate date);
};
/// The weeks of this calendar year and the next, and until summer of the one before, in which the school year
/// began. Only those of another year name it.
ui::ComboItems LoadCboTuanNam(QDate today);

}  // namespace plans
