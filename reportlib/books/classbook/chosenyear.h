#pragma once
#include "reportlib/core/kit/blocks.h"

namespace books {

/// The year of study that the user chose for the record book, from 1; nothing for the whole course.
inline std::optional<int> chosenYear() {
  constexpr int kWholeCourse = 10;
  const int year = kit::printOption("nam", "1").toInt();
  return year == kWholeCourse ? std::nullopt : std::optional(std::max(1, year));
}

}  // namespace books
