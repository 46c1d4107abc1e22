#include "windows/lists/files/rowindex.h"

#include <QRegularExpression>

#include "grid/listing.h"
#include "rules/common/lookups/fieldkinds.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "windows/lists/files/clipimport.h"

namespace lists {

namespace {

using grid::RowName;

constexpr qsizetype kLongCode = 6;
constexpr qsizetype kSample = 500;    ///< rows by which a column is judged
constexpr qsizetype kUnderList = 10;  ///< rows at most that sums and signatures take

/// "1010123A2103" as "0000000A0000"; nothing for short ones, whose form says nothing.
QString codeForm(const QString& code) {
  if (code.size() < kLongCode) return {};
  QString form = code.toUpper();
  for (QChar& sign : form) sign = sign.isDigit() ? u'0' : sign.isLetter() ? u'A' : sign;
  return form;
}

/// Short numbers may be marks or count the rows, but not those of some candidates or anonymised papers.
bool areShortCodes(const QStringList& texts) {
  QSet<int> numbers;
  for (const QString& text : texts) numbers += text.toInt();
  if (texts.size() < 3 || numbers.size() < texts.size() || numbers.contains(0)) return false;
  return std::ranges::max(numbers) > std::max<qsizetype>(10, 2 * numbers.size());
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
    if (list.isRowAside(row) || list.isRowLocked(row) || takesNothing(list, row) ||
        (!codes.isEmpty() && std::ranges::all_of(codes, isEmpty)))
      aside += row;
  }
  return aside;
}

bool isBirthDate(const grid::Column& column) { return isField(column.key, {"ngaySinh"}); }

bool tellsOwner(const grid::Column& column) {
  return column.names != RowName::None || isBirthDate(column) || isRunningNumber(column);
}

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

QStringList textsOf(const QList<QStringList>& rows, qsizetype column, qsizetype columns) {
  QStringList texts;
  for (const QStringList& row : rows.mid(0, kSample))
    if (const QString text = row.mid(column, columns).join(' ').simplified(); !text.isEmpty()) texts += text;
  return texts;
}

const RowIndex* indexKnowing(const QStringList& texts, const QList<RowIndex>& indexes) {
  static const QRegularExpression shortNumber("^[\\d.,]{0,3}$");
  const bool areCodes = areShortCodes(texts);
  const RowIndex* best = nullptr;
  qsizetype most = (texts.size() - 1) / 2;
  for (const RowIndex& index : indexes) {
    const auto isKnown = [&](const QString& text) {
      return (areCodes || !shortNumber.match(text).hasMatch()) && !index.rows(text).isEmpty();
    };
    if (const qsizetype known = std::ranges::count_if(texts, isKnown); known > most) {
      best = &index;
      most = known;
    }
  }
  return best;
}

bool isRemark(const QString& text) {
  static const QRegularExpression words(
      "^(?:(?:tổng|tổng cộng|tổng số|cộng|trung bình|tb)(?: ?[:\\d].*)?|"
      "(?:người lập|người ghi|ngày|(?:phó )?(?:trưởng|hiệu trưởng|giám đốc)|giáo viên|giảng viên|ký tên)"
      "(?: .*)?)$",
      QRegularExpression::CaseInsensitiveOption);
  return words.match(text).hasMatch();
}

qsizetype endOfRecords(const QList<QStringList>& rows) {
  // Staff have such words behind their names.
  const auto beginsWithRemark = [](const QStringList& row) {
    const auto first = std::ranges::find_if(row, [](auto& text) { return !text.trimmed().isEmpty(); });
    return first != row.end() && isRemark(first->simplified());
  };
  const auto under = rows.begin() + std::max<qsizetype>(0, rows.size() - kUnderList);
  return std::find_if(under, rows.end(), beginsWithRemark) - rows.begin();
}

}  // namespace lists
