#include "rules/common/lookups/plainitems.h"

ui::ComboItems textItems(const QStringList& texts) {
  ui::ComboItems items;
  for (const QString& text : texts) items.append({.text = text, .key = text});
  return items;
}

ui::ComboItems countedItems(int last) {
  ui::ComboItems items;
  for (int number = 1; number <= last; ++number)
    items.append({.text = QString::number(number), .key = QString::number(number), .number = number});
  return items;
}

ui::ComboItems schoolYearItems(int first, int last) {
  ui::ComboItems items;
  for (int year = first; year <= last; ++year)
    items.append(
        {.text = QString("%1 - %2").arg(year).arg(year + 1), .key = QString::number(year), .number = year});
  return items;
}

ui::ComboItems termItems(int terms, bool withYears) {
  ui::ComboItems items;
  for (int term = 1; term <= terms; ++term) {
    items.append({.text = QString("Học kỳ %1").arg(term), .key = "HK", .number = term});
    if (withYears && term % 2 == 0)
      items.append({.text = QString("Năm thứ %1").arg(term / 2), .key = "nam", .number = term / 2});
  }
  return items;
}

ui::ComboItem wholeCourseItem(int number) {
  return {.text = "Toàn khóa học", .key = "KHOA", .number = number};
}

ui::ComboItems allPeriodItems() {
  constexpr int kMostTerms = 16;
  return termItems(kMostTerms, true) << wholeCourseItem();
}
