#include "windows/lists/files/tablenumbers.h"

#include <QRegularExpression>
#include <algorithm>

namespace lists {

constexpr qsizetype kMostCounts = 100;  ///< below all lists of a table; of running numbers more are short

/// "(2)" stands under a heading, and a text with blanks and letters is a title or an address.
TableNumbers::Kind TableNumbers::kindOf(const QString& text) {
  const QString cell = text.trimmed();
  const auto has = [&](auto is) { return std::ranges::any_of(cell, is); };
  if (cell.isEmpty()) return Kind::Blank;
  if (!has([](QChar sign) { return sign.isDigit(); }) || (cell.startsWith('(') && cell.endsWith(')')))
    return Kind::Words;
  if (!has([](QChar sign) { return sign.isLetter(); })) return Kind::Number;
  return has([](QChar sign) { return sign.isSpace(); }) ? Kind::Words : Kind::Code;
}

/// As dates, telephones and codes are, but no count of people.
bool TableNumbers::isLong(const QString& text) {
  return std::ranges::count_if(text, [](QChar sign) { return sign.isDigit(); }) > 3;
}

bool TableNumbers::countsPeople(const QStringList& row) {
  static const QRegularExpression count("^((số|tỷ lệ|tỉ lệ|trong đó):? )?(nam|nữ) ?:? \\d{1,3} ?%?$",
                                        QRegularExpression::CaseInsensitiveOption);
  return count.match(row.join(' ').simplified()).hasMatch();
}

bool TableNumbers::isSum(const QStringList& row) const {
  static const QRegularExpression sum(
      "^(tổng (cộng|số)|s[ĩỹ] số|(tổng|cộng|(điểm )?(tb|trung bình)( lớp| chung)?) *(:|$))",
      QRegularExpression::CaseInsensitiveOption);
  const auto first = std::ranges::find_if(row, [](auto& text) { return !text.trimmed().isEmpty(); });
  return first != row.end() &&
         (sum.match(first->simplified()).hasMatch() || (!hasGivenNames_ && countsPeople(row)));
}

/// Whether most others with a number have one word beside it, too.
bool TableNumbers::haveGivenNames(const QList<QStringList>& rows) {
  static const QRegularExpression number("\\d"), besideWord("^\\p{L}+ [\\d.,]+$");
  int numbered = 0, named = 0;
  for (const QStringList& row : rows) {
    const QString text = row.join(' ').simplified();
    if (countsPeople(row) || !text.contains(number)) continue;
    ++numbered;
    named += text.contains(besideWord);
  }
  return 2 * named > numbered;
}

/// Titles stand above the first number of a column, signatures below the last.
TableNumbers::TableNumbers(const QList<QStringList>& rows) {
  hasGivenNames_ = haveGivenNames(rows);
  struct Column {
    qsizetype words = 0, numbers = 0, codes = 0, wordsSince = 0, longOnes = 0;
    qsizetype filled() const { return std::max(numbers, codes); }
  };
  QList<Column> columns;
  for (const QStringList& row : rows) {
    if (isSum(row)) continue;
    columns.resize(std::max(columns.size(), row.size()));
    for (qsizetype i = 0; i < row.size(); ++i) {
      Column& column = columns[i];
      const Kind kind = kindOf(row[i]);
      column.wordsSince += kind == Kind::Words && column.filled() > 0;
      if (kind != Kind::Number && kind != Kind::Code) continue;
      column.words += std::exchange(column.wordsSince, 0);
      ++(kind == Kind::Number ? column.numbers : column.codes);
      column.longOnes += isLong(row[i]);
    }
  }
  qsizetype most = 0;
  for (const Column& column : std::as_const(columns)) most = std::max(most, column.filled());
  for (const auto& [words, numbers, codes, since, longOnes] : std::as_const(columns)) {
    const qsizetype filled = std::max(numbers, codes);
    const bool areNumbers = 2 * filled > words + numbers + codes;
    kinds_ += !areNumbers ? Kind::Words : numbers > codes ? Kind::Number : Kind::Code;
    telling_ += areNumbers && 2 * filled > most;
    const qsizetype counts = numbers + codes - longOnes;
    areLong_ += longOnes > 0 && counts <= std::min(longOnes, kMostCounts);
  }
}

bool TableNumbers::areIn(const QStringList& row) const {
  for (qsizetype i = 0; i < std::min(row.size(), kinds_.size()); ++i)
    if (telling_[i] && fits(i, row[i]) && (!areLong_[i] || isLong(row[i]))) return !isSum(row);
  return false;
}

bool TableNumbers::fits(qsizetype column, const QString& text) const {
  const Kind kind = kindOf(text);
  return kind != Kind::Blank && (kinds_.value(column) == Kind::Words || kind == kinds_.value(column));
}

QList<QStringList> recordsIn(const QList<QStringList>& rows) {
  const TableNumbers numbers(rows);
  QList<QStringList> records;
  std::ranges::copy_if(rows, std::back_inserter(records), [&](auto& row) {
    return numbers.isEmpty() ? !numbers.isSum(row) : numbers.areIn(row);
  });
  return records;
}

}  // namespace lists
