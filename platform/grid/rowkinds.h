#pragma once
#include <QtGlobal>

// What a row can be among the others, and what can lie around its cells.

namespace grid {

/// A line around cells of the print sheets and the timetable.
enum class Border : quint8 { None, Thin, Dotted, Thick };

/// Outline level of a row, as stored layouts and reports know it. 0 heads a group; larger numbers lie below
/// it.
enum Level : int { Heading = 0, Group1 = 16, Group2 = 32, Group3 = 48, Group4 = 64 };

/// Where a line stands that is no record of its own, such as a sum or what goes with the record above it.
enum class Aside : quint8 { No, Last, WithRowAbove };

}  // namespace grid
