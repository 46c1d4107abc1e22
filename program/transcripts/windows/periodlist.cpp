#include "program/transcripts/windows/periodlist.h"

#include "program/common/lookups/choices.h"
#include "program/grid/students/studentlistwindow.h"
#include "widgets/combolist.h"

namespace transcripts {
namespace {

ui::ComboItem wholeCourse(int length) { return {.text = "Toàn khóa học", .key = "KHOA", .number = length}; }

}  // namespace

ui::ComboItems termsAndYears(const QString& classCode) {
  const ui::ComboItems items = GetMoTaNganh(classCode, true);
  return items.isEmpty() ? ui::ComboItems{wholeCourse(0)} : items;
}

ui::ComboItems yearsOnly(const QString& classCode) {
  const int years = int(GetMoTaNganh(classCode).size() + 1) / 2;
  ui::ComboItems items;
  for (int year = 1; year <= years; ++year)
    items.append({.text = QString("Năm %1").arg(year), .key = "nam", .number = year});
  return items << wholeCourse(years);
}

std::optional<Period> periodIn(const ui::ComboList& list) {
  return list.currentKey().isEmpty() ? std::nullopt : std::optional(periodOf(list.current()));
}

}  // namespace transcripts
