#include "windows/lists/files/rowindex.h"

#include "grid/listing.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "windows/lists/files/clipimport.h"

namespace lists {

namespace {

using grid::RowName;

constexpr qsizetype kLongCode = 6;

/// "1010123A2103" as "0000000A0000"; nothing for short ones, whose form says nothing.
QString codeForm(const QString& code) {
  if (code.size() < kLongCode) return {};
  QString form = code.toUpper();
  for (QChar& sign : form) sign = sign.isDigit() ? u'0' : sign.isLetter() ? u'A' : sign;
  return form;
}

/// None of the cells that others take.
bool takesNothing(const grid::Grid& list, int row) {
  bool anyOpen = false;
  for (int column = 1; column <= list.columnCount(); ++column) {
    const grid::Column& about = list.columnAt(column);
    if (about.locked || about.kind == grid::Cell::RowNumber) continue;
    if (!list.isCellLocked(row, column)) return false;
    anyOpen = true;
  }
  return anyOpen;
}

}  // namespace

QSet<int> linesAside(const grid::Grid& list) {
  QList<int> codes;
  for (int column = 1; column <= list.columnCount(); ++column)
    if (list.columnAt(column).names == RowName::Code) codes += column;
  QSet<int> aside;
  for (int row = 1; row <= list.rowCount(); ++row) {
    const auto isEmpty = [&](int column) { return list.text(row, column).isEmpty(); };
    if (list.isRowAside(row) || takesNothing(list, row) ||
        (!codes.isEmpty() && std::ranges::all_of(codes, isEmpty)))
      aside += row;
  }
  return aside;
}

bool isBirthDate(const grid::Column& column) { return isField(column.key, {"ngaySinh"}); }

RowIndex::RowIndex(const grid::Grid& list, int column, const QSet<int>& aside)
    : list_(&list), column_(column) {
  for (int row = 1; row <= list.rowCount(); ++row)
    if (const QString form = formOf(list.text(row, column)); !form.isEmpty() && !aside.contains(row)) {
      rows_[form] += row;
      if (isCode(this->column())) codeForms_ += codeForm(list.text(row, column));
      ++size_;
    }
}

QString RowIndex::formOf(const QString& text) const {
  if (column().names == RowName::Title) return NameMatchKey(text);
  if (isBirthDate(column())) return birthDay(text).toString(Qt::ISODate);
  // Spreadsheets take away the zeros before a number.
  const QString code = nameForm(text);
  bool isNumber = false;
  const qulonglong number = code.toULongLong(&isNumber);
  return isNumber ? QString::number(number) : code;
}

QList<int> RowIndex::rows(const QString& text) const {
  const QList<int> found = rows_.value(formOf(text));
  if (found.size() < 2 || !isCode(column())) return found;
  QList<int> exact = found;
  exact.removeIf([&](int row) { return nameForm(list_->text(row, column_)) != nameForm(text); });
  return exact.isEmpty() ? found : exact;
}

bool RowIndex::hasFormOf(const QString& code) const {
  const QString form = codeForm(code);
  return !form.isEmpty() && codeForms_.contains(form);
}

QList<RowIndex> rowIndexes(const grid::Grid& list) {
  const QSet<int> aside = linesAside(list);
  QList<RowIndex> indexes;
  for (const int column : shownColumns(list))
    if (const grid::Column& about = list.columnAt(column); about.names != RowName::None || isBirthDate(about))
      indexes += RowIndex(list, column, aside);
  return indexes;
}

}  // namespace lists
