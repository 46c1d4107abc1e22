#include "windows/lists/files/importtable.h"

#include <QRegularExpression>
#include <ranges>

#include "rules/common/messages.h"

namespace lists {

using grid::Cell, grid::RowName;

bool hasColumn(const grid::Grid& list, const std::function<bool(const grid::Column&)>& which) {
  for (int column = 1; column <= list.columnCount(); ++column)
    if (which(list.columnAt(column))) return true;
  return false;
}

ImportedTable::ImportedTable(const QList<QStringList>& rows, const ColumnChoice& chosen,
                             const grid::Grid& list, bool firstIsCode)
    : rows_(rows),
      chosen_(chosen),
      list_(list),
      feeds_(feedsOf(rows, chosen, list)),
      aside_(linesAside(list)),
      headings_(findHeadings(rows, list)),
      numbers_(rows),
      clues_(rows, chosen, list) {
  if (firstIsCode && clues_.codes.isEmpty()) {
    const int first = list.column(chosen.value(0));
    const bool counts = first > 0 && isRunningNumber(list.columnAt(first));
    if (first == 0 || (counts && hasColumn(list, isCode)))
      throw Refusal("Phải chọn cột mã cho cột đầu tiên.");
    if (!counts) clues_.codes += Clue{{0, first}, RowIndex(list, first, aside_), false};
  }
  noteAside();
  noteWidth();
  for (qsizetype row = 0; row < rows.size(); ++row) named_ += named(row);
  noteBrothers();
  for (qsizetype row = 0; row < rows.size(); ++row) lines_ += classify(row);
  notePeopleBetween();
}

/// The same words, and numbers in the same cells; these may have changed since.
QString ImportedTable::asideForm(const std::function<QString(const Feed&)>& textOf) const {
  QStringList parts;
  bool anyWord = false;
  for (const Feed& feed : feeds_) {
    const Cell kind = list_.columnAt(feed.to).kind;
    const QString text = nameForm(textOf(feed));
    if (kind == Cell::Check) continue;
    parts += kind == Cell::Number && !text.isEmpty() ? "0" : text;
    anyWord = anyWord || (kind != Cell::Number && !text.isEmpty());
  }
  return anyWord ? parts.join('\t') : QString();
}

void ImportedTable::noteAside() {
  for (const int row : aside_)
    asideForms_ += asideForm([&](const Feed& feed) { return list_.text(row, feed.to); });
  asideForms_.remove({});
}

void ImportedTable::noteWidth() {
  for (qsizetype row = 0; row < rows_.size(); ++row) width_ = std::max(width_, filledCells(row));
}

/// A running number alone is no content: ruled forms have it in advance.
qsizetype ImportedTable::filledCells(qsizetype row) const {
  const auto isSign = [](QChar sign) { return !sign.isSpace(); };
  qsizetype filled = 0;
  for (qsizetype i = 0; i < rows_[row].size(); ++i)
    filled += (i != clues_.numbers || !isNumbered(row)) && std::ranges::any_of(rows_[row][i], isSign);
  return filled;
}

bool ImportedTable::hasValue(qsizetype row) const {
  return std::ranges::any_of(feeds_, [&](const Feed& feed) {
    const grid::Column& column = list_.columnAt(feed.to);
    const QString text = cell(row, feed.from);
    return column.names == RowName::None && !column.locked && numbers_.fits(feed.from, text);
  });
}

ImportedTable::Named ImportedTable::named(qsizetype row) const {
  Named named{.name = textOf(row, clues_.names)};
  for (const Clue& clue : clues_.codes) {
    const QString text = fedText(rows_[row], clue.feed).simplified();
    if (text.isEmpty()) continue;
    named.code = text;
    QList<int> rows = clue.index.rows(text);
    if (rows.isEmpty()) continue;
    if (!named.byCode.isEmpty()) rows.removeIf([&](int one) { return !named.byCode.contains(one); });
    named.contradicts = named.contradicts || rows.isEmpty();
    named.byCode = rows;
  }
  for (const Clue& clue : clues_.studentNumbers) {
    const QString text = fedText(rows_[row], clue.feed).simplified();
    named.byNumber = clue.index.rows(text);
    if (clues_.names.isEmpty() && named.code.isEmpty()) named.code = text;
  }
  if (!named.name.isEmpty()) named.byName = clues_.names[0].index.rows(named.name);
  // Of those with one number his name tells.
  const auto isNamed = [&](int one) { return named.byName.contains(one); };
  if (std::ranges::any_of(named.byNumber, isNamed)) named.byNumber.removeIf(std::not_fn(isNamed));
  return named;
}

/// Brothers may have one card. It isn't that of the listed one beside another day of birth or none, nor where
/// another line has his name.
void ImportedTable::noteBrothers() {
  if (clues_.studentNumbers.isEmpty() || !isIdentityCard(clues_.studentNumbers[0].index.column())) return;
  const auto isNamed = [](const Named& one) {
    return !one.byNumber.isEmpty() && one.byName.contains(one.byNumber[0]);
  };
  QSet<int> found;
  for (const Named& one : std::as_const(named_))
    if (isNamed(one)) found += QSet(one.byNumber.begin(), one.byNumber.end());
  for (qsizetype row = 0; row < named_.size(); ++row)
    if (!isNamed(named_[row]))
      named_[row].byNumber.removeIf([&](int one) {
        return textOf(row, clues_.births).isEmpty() || found.contains(one) || isBornAlike(one, row) == false;
      });
}

std::optional<bool> ImportedTable::isBornAlike(int listed, qsizetype row) const {
  if (clues_.births.isEmpty()) return {};
  const Clue& clue = clues_.births[0];
  return isSameBirthDate(list_.text(listed, clue.index.columnNumber()), cell(row, clue.feed.from));
}

/// A record has numbers where most lines have them, or names somebody of the list. Below a blank line he
/// needs a value, too, and below a remark a number, since whoever signs may have a student's name.
ImportedTable::Line ImportedTable::classify(qsizetype row) const {
  if (filledCells(row) == 0) return Line::Blank;
  if (headings_.lines.contains(row)) return Line::Heading;
  const Named& named = named_[row];
  if (!named.byCode.isEmpty() || !named.byNumber.isEmpty()) return Line::Record;
  if (asideForms_.contains(asideForm([&](const Feed& feed) { return fedText(rows_[row], feed); })) ||
      numbers_.isSum(rows_[row]))
    return Line::Sum;
  qsizetype above = row;
  while (above > 0 && lines_[above - 1] == Line::Blank) --above;
  const bool follows = isFollowing(above) || numbers_.isEmpty();
  const bool isNamed = !named.byName.isEmpty() && follows && (isFollowing(row) || hasValue(row));
  return isNamed || numbers_.areIn(rows_[row]) ? Line::Record : Line::Remark;
}

/// Somebody of whom no number is known stands between two others. Where nobody has numbers, the lines below
/// the heading are records as far as the next blank one, and so are those above a sum. A title may tell how
/// many there are, and other counts may stand above the sum.
void ImportedTable::notePeopleBetween() {
  static const QRegularExpression group("^(Nam|Nữ)$|^\\p{Lu}.* \\p{Ll}+$");  // "Nam", "Học lại"
  static const QRegularExpression digit("\\d");
  const auto isInList = [](Line line) { return line == Line::Heading || line == Line::Record; };
  const auto mayCount = [&](qsizetype row) {
    return !numbers_.isEmpty() && rows_[row].join(QString()).contains(digit);
  };
  for (qsizetype first = 0, last = 0; first < rows_.size(); first = last + 1) {
    last = first;
    while (last < rows_.size() && lines_[last] == Line::Remark) ++last;
    const Line above = first > 0                   ? lines_[first - 1]
                       : headings_.lines.isEmpty() ? Line::Heading
                                                   : Line::Blank;
    const bool follows = above == Line::Record || (above == Line::Heading && !needsPlaces());
    const Line below = lines_.value(last);
    const bool isBetween = first > 0 && follows && (below == Line::Record || below == Line::Sum);
    const bool isSummed =
        below == Line::Sum && std::ranges::any_of(lines_ | std::views::take(first), isInList);
    if (numbers_.isEmpty() ? !follows && !isSummed && !needsPlaces() : !isBetween) continue;
    for (qsizetype row = first; row < last; ++row) {
      if (below == Line::Sum && mayCount(row)) continue;
      if (const QString& name = named_[row].name;
          clues_.nameNobody() || hasValue(row) || (!name.isEmpty() && !group.match(name).hasMatch()))
        lines_[row] = Line::Record;
    }
  }
}

Target ImportedTable::remark(qsizetype row) const {
  if (lines_[row] == Line::Blank) return {};
  return {.kind = Target::Remark, .why = headings_.lines.contains(row) ? "tên cột" : "không phải dữ liệu"};
}

}  // namespace lists
