#pragma once
#include "grid/grid.h"
#include "program/grades/sheetverdict.h"

// The grid of a mark sheet, as the windows that enter marks share it: the student's code behind column 2, the
// mark columns from column 5 on (their `tag` the component's weight, their `formula` what computes them), and
// at the end the theory and practice periods missed, the condition, the result and one more column.

namespace grades {

SheetLayout sheetLayout(const grid::Grid& sheet);

/// Names for the conditions (from `Condition::None` on) and the outcomes (from `Outcome::Retake` on).
struct SheetTexts {
  QStringList conditions;
  QStringList outcomes;
};
/// Judges a row by what it shows and by the student's stored marks of the course unit, and writes the verdict
/// into it. A row with the key "yyy" is exempt; one with a mark brought along turns grey and gets the key
/// "yyyy".
SheetVerdict GetKetQuaRow(grid::Grid& sheet, int row, const SheetLayout& layout, const SittingMarks& stored,
                          const SheetRules& rules, const SheetTexts& texts);

}  // namespace grades
