#include "grid/listing.h"
#include "grid/pasted.h"

// Examiners' lists begin with codes, while the cursor waits on the marks beside them. Small codes look like
// marks, and a list may show other numbers of the same people.

namespace grid {
namespace {

constexpr int kWholeMarks = 10, kEnough = 4;

bool areBlank(const QStringList& texts) { return texts.join(QString()).trimmed().isEmpty(); }

/// 0 for "7,5" and "TN001".
qint64 wholeNumber(const QString& text) { return text.toLongLong(); }

bool isLarge(const QString& text) { return wholeNumber(text) > kWholeMarks; }

/// Whether they begin as the list does, where one may be absent and one be a slip, or are all its codes.
bool areThose(const QList<qint64>& numbers, const QList<qint64>& codes) {
  const QList<qint64> first = codes.mid(0, kEnough + 1);
  qsizetype found = 0, next = 0;
  for (const qint64 number : numbers.mid(0, kEnough + 1))
    if (const qsizetype at = first.indexOf(number, next); at >= 0) ++found, next = at + 1;
  return found >= kEnough || (numbers.size() >= kEnough && std::ranges::is_permutation(numbers, codes));
}

/// "Phách" for "Số phách", and "SBD" for "Số báo danh".
bool isCaptionOf(const Column& column, const QString& text) {
  const QString caption = column.caption.simplified().toLower(),
                last = text.simplified().toLower().section(u' ', -1);
  QString initials;
  for (const QString& word : caption.split(u' ')) initials += word.left(1);
  return !last.isEmpty() && (last == initials || last == caption.section(u' ', -1));
}

/// Codes are typed in columns of whole numbers.
bool takesMarks(const Column& column) { return column.kind == Cell::Number && column.format.contains(u'.'); }

}  // namespace

/// Where an exam's numbers or codes tell whose each row is. Other lists have students' own codes first, and
/// may take scores beyond 100.
int Pasted::codeColumn() const {
  for (const int column : shownColumns(grid))
    if (const RowName names = grid.columnAt(column).names; names > RowName::Title)
      return names == RowName::Number ? column : 0;
  return 0;
}

/// Whether the texts at this place of the lines are codes, and no marks. They are if most can't be marks, or
/// if they are numbers that come once each, but for a slip or two, and
/// - are this list's, in its order or all of them, or
/// - go beyond ten where the marks beside them don't, and stand in this list, follow each other in any order,
///   rise from line to line, or are too many for marks that were typed as 73. Fewer than four have to be all
///   that there are.
bool Pasted::areCodes(qsizetype place) const {
  const int named = codeColumn();
  QStringList texts, shown;
  QList<qint64> numbers, here, behind;
  QSet<qint64> known;
  for (const QString& text : textsOf(place)) texts += text.trimmed();
  texts.removeAll(QString());
  for (const QString& text : std::as_const(texts)) numbers += wholeNumber(text);
  for (const int row : rows) here += wholeNumber(grid.text(row, named));
  for (int row = 1; row <= grid.rowCount(); ++row) {
    shown += grid.text(row, named);
    behind += qint64(grid.number(row, named));
    known << wholeNumber(shown.last()) << behind.last();
  }
  // "000117" and 117 are no marks, but some people type 75 for 7.5.
  const auto isNone = [&](const QString& text) {
    return wholeNumber(text) > 0 ? text.size() > 2 && text != "100" : shown.contains(text);
  };
  if (2 * std::ranges::count_if(texts, isNone) > texts.size()) return true;

  constexpr int kSlips = 2, kMostMarks = 25;
  const qsizetype count = numbers.size();
  QSet<qint64> different(numbers.begin(), numbers.end());
  different.remove(0);
  if (count - different.size() > kSlips) return false;
  behind.removeAll(0);
  std::ranges::sort(behind);
  if (areThose(numbers, here) || areThose(numbers, behind)) return true;

  const auto hasLargeMark = [place](const QStringList& line) {
    return wholeNumber(line.value(place)) > 0 && isLarge(line.value(place + 1));
  };
  if (std::ranges::none_of(texts, isLarge) || std::ranges::any_of(lines, hasLargeMark)) return false;
  const qsizetype strange = (different - known).size();
  if (count < kEnough) return strange == 0 && count == behind.size();
  const auto [least, most] = std::ranges::minmax(different);
  const bool areMore = count > kEnough + 1, rise = areMore && std::ranges::is_sorted(numbers),
             follow = most - least < count * 3 / 2;
  return strange <= areMore || follow || rise || count > kMostMarks;
}

/// Whether running numbers stand there, and the codes behind them.
bool Pasted::areNumbered() const { return !areBlank(textsOf(2)) && areCodes(1); }

/// Lines that begin with the list's codes begin in their column, though the cursor is on the marks. Texts are
/// compared as they stand: "1" isn't "000001", but may be the number behind another row's code. Then all stay
/// where they are, and are refused.
void Pasted::beginAtCodes() {
  const int named = codeColumn();
  if (named == 0 || !takesMarks(grid.columnAt(columns[0]))) return;
  // Ten marks may be as different as codes.
  if (areBlank(textsOf(1)) && lines.size() <= kWholeMarks) return;
  const bool isHeaded = lines.size() > 1 && isCaptionOf(grid.columnAt(named), lines[0][0]);
  needsCodes = isHeaded || areCodes(0) || areNumbered();
  if (!needsCodes) return;
  if (isHeaded) dropLine(0);
  while (lines.size() > 1 && areBlank(lines.last())) dropLine(lines.size() - 1);
  QSet<QString> others;
  for (int row = 1; row <= grid.rowCount(); ++row)
    if (const QString number = QString::number(qint64(grid.number(row, named)));
        number != grid.text(row, named))
      others += number;
  const auto isUnclear = [&](const QStringList& line) { return others.contains(line[0].trimmed()); };
  if (isHeaded || std::ranges::none_of(lines, isUnclear)) columns.prepend(named);
}

/// Says which line begins with a code, but not with one of the list: a sum, or somebody of another room.
/// Where running numbers stand before the codes, that's the first one.
QString Pasted::unclearCode() const {
  const bool isNumbered = columns.size() > 1 && columns[0] == codeColumn() &&
                          takesMarks(grid.columnAt(columns[1])) && areNumbered();
  const qsizetype line = isNumbered ? 0 : needsCodes ? owners.indexOf(0) : -1;
  if (line < 0) return {};
  return Grid::tr(
             "Cột đầu có lẽ là mã, nhưng theo \"%2\" không rõ dòng \"%1\" là của ai, nên chưa dán ô nào. "
             "Hãy cho hiện danh sách theo đúng mã đó hoặc sửa dòng đó, rồi copy lại cả tên cột, mã và điểm")
      .arg(lines[line].join(QStringLiteral(" | ")).simplified(),
           grid.columnAt(codeColumn()).caption.simplified());
}

}  // namespace grid
