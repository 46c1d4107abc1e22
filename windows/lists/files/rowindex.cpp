#include "windows/lists/files/rowindex.h"

#include <QRegularExpression>

#include "rules/common/codes.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "rules/records/corrections.h"
#include "system/search.h"
#include "windows/lists/files/clipimport.h"

namespace lists {

namespace {

using grid::RowName, records::partsOfBirthDate;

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

/// The same for numbers that a spreadsheet has taken the zeros from.
QString codeForm(const QString& text) {
  const QString code = nameForm(text);
  bool isNumber = false;
  const qulonglong number = code.toULongLong(&isNumber);
  return isNumber ? QString::number(number) : code;
}

}  // namespace

QSet<int> linesAside(const grid::Grid& list) {
  QList<int> codes, titles;
  for (int column = 1; column <= list.columnCount(); ++column)
    if (const RowName names = list.columnAt(column).names; names == RowName::Number || names == RowName::Code)
      codes += column;
    else if (names == RowName::Title)
      titles += column;
  QSet<int> aside;
  for (int row = 1; row <= list.rowCount(); ++row) {
    const auto isEmpty = [&](int column) { return list.text(row, column).isEmpty(); };
    // A student may have no number yet.
    const bool isNamed = list.rowKey(row).size() == kStudentCode && !std::ranges::all_of(titles, isEmpty);
    if (list.isRowAside(row) || list.isRowLocked(row) || takesNothing(list, row) ||
        (!codes.isEmpty() && !isNamed && std::ranges::all_of(codes, isEmpty)))
      aside += row;
  }
  return aside;
}

bool isBirthDate(const grid::Column& column) { return isField(column.key, {"ngaySinh"}); }

bool isStudentNumber(const grid::Column& column) { return isField(column.key, {"masv"}); }

bool isIdentityCard(const grid::Column& column) { return isField(column.key, {"CMND"}); }

bool isClass(const grid::Column& column) { return isField(column.key, {"lop"}); }

bool tellsOwner(const grid::Column& column) {
  return column.names != RowName::None || isBirthDate(column) || isRunningNumber(column);
}

std::optional<bool> isSameBirthDate(const QString& one, const QString& other) {
  const auto [day, month, year] = partsOfBirthDate(one);
  const auto [otherDay, otherMonth, otherYear] = partsOfBirthDate(other);
  if (year == 0 || otherYear == 0) return {};
  if (year != otherYear) return false;
  if (day > 0 && month > 0 && day == otherDay && month == otherMonth) return true;
  const auto mayBe = [](int part, int otherPart) { return part == 0 || otherPart == 0 || part == otherPart; };
  return isTurnedDate(one, other) || (mayBe(day, otherDay) && mayBe(month, otherMonth))
             ? std::nullopt
             : std::optional(false);
}

bool isTurnedDate(const QString& one, const QString& other) {
  const auto [day, month, year] = partsOfBirthDate(one);
  return day > 0 && day != month && partsOfBirthDate(other) == std::array{month, day, year};
}

bool isShortNumber(const QString& text) {
  const auto isPart = [](QChar sign) { return sign.isDigit() || sign == '.' || sign == ','; };
  return text.size() < 4 && std::ranges::all_of(text, isPart);
}

QString personCodeForm(const QString& text) {
  static const QRegularExpression signs("\\W|_C$", QRegularExpression::UseUnicodePropertiesOption);
  return codeForm(QString(text).remove(signs));
}

RowIndex::RowIndex(const grid::Grid& list, int column, const QSet<int>& aside)
    : list_(&list), column_(column) {
  for (int row = 1; row <= list.rowCount(); ++row)
    if (const QString form = formOf(list.text(row, column)); !form.isEmpty() && !aside.contains(row)) {
      rows_[form] += row;
      if (this->column().names == RowName::Title) plain_[sys::plainLetters(form)] += row;
      ++size_;
    }
}

QString RowIndex::formOf(const QString& text) const {
  if (column().names == RowName::Title) return NameMatchKey(text);
  if (isBirthDate(column())) return birthDay(text).toString(Qt::ISODate);
  if (isStudentNumber(column()) && isShortNumber(text)) return {};
  if (isIdentityCard(column())) {
    static const QRegularExpression number("^\\w*\\d{4,}$");
    const QString card = personCodeForm(text);  // "0" and "chưa có" are none
    return number.match(card).hasMatch() ? card : QString();
  }
  if (isField(column().key, {"mahs", "masv"})) return personCodeForm(text);
  return codeForm(text);
}

QList<int> RowIndex::rows(const QString& text) const {
  const QString form = formOf(text);
  const QList<int> found = rows_.value(form);
  if (column().names == RowName::Title) {
    const QString plain = sys::plainLetters(form);
    // Where the list has no accents, the file may have them.
    return plain == form ? plain_.value(plain) : found.isEmpty() ? rows_.value(plain) : found;
  }
  if (found.size() < 2 || !(isCode(column()) || isStudentNumber(column()))) return found;
  QList<int> exact = found;
  exact.removeIf([&](int row) { return nameForm(list_->text(row, column_)) != nameForm(text); });
  return exact.isEmpty() ? found : exact;
}

bool RowIndex::hasExactly(const QStringList& texts) const {
  QSet<QString> forms;
  for (const QString& text : texts) forms += formOf(text);
  return texts.size() == size_ && forms.size() == rows_.size() &&
         std::ranges::all_of(forms, [&](const QString& form) { return rows_.contains(form); });
}

QList<RowIndex> rowIndexes(const grid::Grid& list) {
  const QSet<int> aside = linesAside(list);
  QList<RowIndex> indexes;
  for (int column = 1; column <= list.columnCount(); ++column)
    if (const grid::Column& about = list.columnAt(column); about.names != RowName::None || isBirthDate(about))
      indexes += RowIndex(list, column, aside);
  return indexes;
}

}  // namespace lists
