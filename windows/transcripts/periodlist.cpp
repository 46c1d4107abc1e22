#include "windows/transcripts/periodlist.h"

#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/transcripts/classsheet.h"
#include "widgets/combolist.h"
#include "windows/shared/students/studentlistwindow.h"

namespace transcripts {

ui::ComboItems termsAndYears(const QString& classCode) {
  const ui::ComboItems items = GetMoTaNganh(classCode, true);
  return items.isEmpty() ? ui::ComboItems{wholeCourseItem(0)} : items;
}

ui::ComboItems yearsOnly(const QString& classCode) {
  const int years = int(GetMoTaNganh(classCode).size() + 1) / 2;
  ui::ComboItems items;
  for (int year = 1; year <= years; ++year)
    items.append({.text = QString("Năm %1").arg(year), .key = "nam", .number = year});
  return items << wholeCourseItem(years);
}

bool chooseLatestPeriod(ui::ComboList& list, const QString& classCode) {
  const int term = latestMarkedTerm(classCode);
  if (term == 0) return false;
  const ui::ComboItems& items = list.items();
  for (const auto& [kind, number] : {std::pair("HK", term), {"nam", std::max(term / 2, 1)}})
    for (int i = 0; i < items.size(); ++i)
      if (items[i].key == kind && items[i].number == number) {
        list.setCurrentIndex(i);
        return true;
      }
  return false;
}

std::optional<Period> periodIn(const ui::ComboList& list) {
  return list.currentKey().isEmpty() ? std::nullopt : std::optional(periodOf(list.current()));
}

}  // namespace transcripts
