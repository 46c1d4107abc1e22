#include "program/grid/marks/sheetgrid.h"

#include "system/numberformat.h"

namespace grades {
namespace {

constexpr int kFirstMark = 5;
// From the end of the sheet.
constexpr int kTheoryMissed = 4;
constexpr int kPracticeMissed = 3;
constexpr int kCondition = 2;
constexpr int kOutcome = 1;

const QColor kCarriedOver(224, 224, 224);
const QString kNotes = "Ghi chú";  ///< a pass needs no words, so that the results read as notes

}  // namespace

SheetLayout sheetLayout(const grid::Grid& sheet) {
  QList<SheetLayout::Column> columns;
  for (int column = kFirstMark; column < sheet.columnCount() - kTheoryMissed; ++column)
    columns.append(
        {sys::parseNumber(sheet.columnAt(column).tag).value_or(0), sheet.columnAt(column).formula});
  return SheetLayout(columns, kFirstMark);
}

SheetVerdict GetKetQuaRow(grid::Grid& sheet, int row, const SheetLayout& layout, const SittingMarks& stored,
                          const SheetRules& rules, const SheetTexts& texts) {
  const int last = sheet.columnCount();
  SheetRow shown{.stored = stored,
                 .exempt = sheet.rowKey(row) == "yyy",
                 .theoryMissed = sheet.number(row, last - kTheoryMissed),
                 .practiceMissed = sheet.number(row, last - kPracticeMissed)};
  for (int place = 0; place < layout.size(); ++place) shown.cells.append(sheet.text(row, kFirstMark + place));

  const SheetVerdict verdict = GetKetQuaRow(layout, shown, rules);
  for (const int place : verdict.clear) sheet.setText(row, kFirstMark + place, {});
  sheet.setText(row, last - kCondition, conditionText(verdict, texts.conditions));
  sheet.setNumber(row, last - kCondition, int(verdict.condition));
  sheet.setCell(row, last - kOutcome, outcomeText(verdict, texts.outcomes),
                QString::number(verdict.failedComponents));
  sheet.setNumber(row, last - kOutcome, int(verdict.outcome));
  sheet.setCode(row, last, verdict.tag);
  if (verdict.outcome == Outcome::Passed && sheet.columnAt(last - kOutcome).caption != kNotes)
    sheet.changeColumn(last - kOutcome, [](grid::Column& column) { column.caption = kNotes; });
  if (verdict.carriedOver) {
    sheet.setRowKey(row, "yyyy");
    sheet.setRowColours(row, kCarriedOver);
  }
  return verdict;
}

}  // namespace grades
