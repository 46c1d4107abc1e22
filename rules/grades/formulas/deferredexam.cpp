#include "rules/grades/formulas/deferredexam.h"

#include "rules/grades/formulas/markrow.h"
#include "system/numberformat.h"

namespace grades {

bool countAsFirstSitting(UnitMarks& rows, const FormulaSet& set) {
  const auto isSat = [&](int sitting) {  // a computed 0 may stand for no sitting
    return std::ranges::any_of(rows, [&](const MarkRow& row) {
      return row.lan == sitting && row.value && (*row.value > 0 || !set.computes(columnKey(row.component)));
    });
  };
  const FormulaRow *first = set.ofWeight(Lan::First), *second = set.ofWeight(Lan::Second);
  if (!first || !second || first->isComputed() != second->isComputed() || isSat(Lan::First) ||
      !isSat(Lan::Second))
    return false;

  const auto in = [&set](const FormulaRow& column) {
    return [&](const MarkRow& row) { return set.find(columnKey(row.component)) == &column; };
  };
  for (const FormulaRow& column : set.rows) {
    if (column.weight <= Lan::First || column.weight > Lan::Second) continue;
    const auto place =
        std::ranges::find(set.rows, sys::roundHalfUp(column.weight - 1, 1), &FormulaRow::weight);
    const auto stored = std::ranges::find_if(rows, in(column));
    if (place == set.rows.end() || stored == rows.end()) continue;
    MarkRow mark = *stored;
    mark.component = place->component;
    if (mark.lan == Lan::Second) mark.lan = Lan::First;
    std::erase_if(rows, in(column));
    std::erase_if(rows, in(*place));
    rows.push_back(std::move(mark));
  }
  std::erase_if(rows, [](const MarkRow& row) { return row.lan == Lan::AfterRetake; });
  if (const auto final = std::ranges::find(rows, int(Lan::Final), &MarkRow::lan); final != rows.end())
    for (MarkRow& row : rows)
      if (row.lan == Lan::FirstAverage) row.value = final->value;
  return true;
}

int testsIn(const UnitMarks& rows, const FormulaSet& set) {
  return int(std::ranges::count_if(rows, [&](const MarkRow& row) {
    return row.value && row.lan != Lan::Assessment && !set.computes(row.component);
  }));
}

bool awaitsTests(const UnitMarks& rows, const FormulaSet& set, int testsOfMost) {
  const int tests = testsIn(rows, set);
  return tests > 0 ? tests < testsOfMost
                   : std::ranges::none_of(rows, [](const MarkRow& row) { return row.value.has_value(); });
}

}  // namespace grades
