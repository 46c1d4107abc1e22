#pragma once
#include "reportlib/books/listpage.h"
#include "rules/common/codes.h"
#include "rules/common/settings.h"
#include "rules/common/texts/classtexts.h"

namespace books {

/// The year of study that the user chose for the record book, from 1; nothing for the whole course.
inline std::optional<int> chosenYear() {
  constexpr int kWholeCourse = 10;
  const int year = GetConfig("namsll").toInt();
  return year == kWholeCourse ? std::nullopt : std::optional(std::max(1, year));
}

/// Names that year under the page's title. The code of a study group tells no school year.
inline void addYearLine(ListPage& list, const QString& code, std::optional<int> year) {
  if (!year || isGroup(code)) return;
  list.subtitles << "NĂM HỌC: " + GetNamHocFromMaLop(code, 2 * *year);
  list.page.bottom -= 200;  // or the line would take the last student's row
}

}  // namespace books
