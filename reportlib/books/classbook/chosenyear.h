#pragma once
#include "reportlib/books/listpage.h"
#include "reportlib/core/kit/blocks.h"
#include "rules/common/codes.h"
#include "rules/common/texts/classtexts.h"

namespace books {

/// The year of study that the user chose for the record book, from 1; nothing for the whole course.
inline std::optional<int> chosenYear() {
  constexpr int kWholeCourse = 10;
  const int year = kit::printOption("nam", "1").toInt();
  return year == kWholeCourse ? std::nullopt : std::optional(std::max(1, year));
}

/// What a page of that year says under its title. The code of a study group tells no school year.
inline QString yearLine(const QString& code, std::optional<int> year) {
  return year && !isGroup(code) ? "NĂM HỌC: " + GetNamHocFromMaLop(code, 2 * *year) : QString();
}
/// The format of those pages: a lower foot gives that line room, or it would take the last student's row.
inline report::PageSetup yearFormat(const QString& key) { return bookFormat(key, 900, 300); }

}  // namespace books
