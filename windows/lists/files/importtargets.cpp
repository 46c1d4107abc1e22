#include <QRegularExpression>
#include <numeric>

#include "grid/sheettext.h"
#include "rules/common/messages.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/names.h"
#include "windows/lists/files/clipimport.h"
#include "windows/lists/files/rowindex.h"

namespace lists {

namespace {

using grid::Cell, grid::RowName;

bool hasColumn(const grid::Grid& grid, const std::function<bool(const grid::Column&)>& which) {
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (which(grid.columnAt(column))) return true;
  return false;
}

bool hasColumn(const grid::Grid& grid, RowName names) {
  return hasColumn(grid, [names](const grid::Column& column) { return column.names == names; });
}

/// Such as "Tổ 1" and "Danh sách lớp: ..."
bool isNoPerson(const QString& text) {
  static const QRegularExpression words("\\d|:|^(?:tổ|nhóm|lớp|khoa|phòng|danh sách|ghi chú)(?: |$)",
                                        QRegularExpression::CaseInsensitiveOption);
  return words.match(text).hasMatch();
}

/// A day or month that isn't known counts as the first, and some spreadsheets write the month before the day.
bool mayBeSame(QDate vague, QDate day) {
  if (vague.year() != day.year()) return false;
  const bool isPart = vague.day() == 1 && (vague.month() == 1 || vague.month() == day.month());
  return isPart || (vague.day() == day.month() && vague.month() == day.day());
}

/// Whether the texts number the rows, in whatever order, or each group of them.
bool areNumbers(const QStringList& texts) {
  QList<int> numbers;
  for (const QString& text : texts) numbers += text.toInt();
  numbers.removeAll(0);
  const qsizetype count = numbers.size();
  if (count < 3 || 2 * count <= texts.size()) return false;
  qsizetype steps = 0;
  for (qsizetype i = 1; i < count; ++i) steps += numbers[i] == numbers[i - 1] + 1;
  const bool areApart = QSet(numbers.begin(), numbers.end()).size() == count;
  return (areApart && std::ranges::max(numbers) <= 2 * count) || 3 * steps >= 2 * count;
}

class Finder {
 public:
  Finder(const QList<QStringList>& rows, const ColumnChoice& telling, const ColumnChoice& chosen,
         const grid::Grid& list);

  /// Where no other column has codes.
  void takeFirstAsCode(int column);
  Targets find(int from);

 private:
  /// An imported column and the one of the list that has the same texts.
  struct Clue {
    qsizetype from;
    RowIndex index;
  };

  QString cell(qsizetype row, qsizetype column) const { return rows_[row].value(column).simplified(); }
  bool isChosen(const Clue& clue) const {
    return std::ranges::any_of(feeds_, [&](auto& feed) { return feed.from == clue.from; });
  }

  // --- What the imported rows are ---
  bool isNumbered(qsizetype row) const { return numbers_ < 0 || cell(row, numbers_).toInt() > 0; }
  qsizetype filledCells(qsizetype row) const;
  bool isEmpty(qsizetype row) const { return filledCells(row) == 0; }
  bool isCopyOfAside(qsizetype row) const;
  bool isLikeOthers(qsizetype row) const;
  bool isNew(qsizetype row, const QList<Clue>& clues) const;
  int nobodys(qsizetype row) const;
  bool saySame(qsizetype one, qsizetype other) const;

  // --- By whom they name ---
  void notePlaces();
  int ownerOf(qsizetype row) const;
  int ownerAmong(QList<int> namesakes, qsizetype row) const;
  /// Nothing where the birth dates don't tell.
  std::optional<bool> isBornAlike(int listed, qsizetype row) const;
  void leaveStrangers(QList<int>& targets) const;
  void leaveContradictions(QList<int>& targets) const;

  // --- By their place ---
  QList<int> placesFrom(int first) const;
  Targets byPlace(int from) const;
  QList<int> byNumber(const QList<qsizetype>& rows, const QList<int>& places, bool fromChosen) const;

  const QList<QStringList>& rows_;
  const grid::Grid& list_;
  const QList<Feed> feeds_;
  const QSet<int> aside_;
  QList<Clue> codes_, names_, births_;
  const qsizetype width_, end_;    ///< of the columns, and of the records among the rows
  qsizetype numbers_ = -1;         ///< the column that counts the rows
  QList<qsizetype> ofNumbers_;     ///< columns that hold mostly those
  QHash<qsizetype, int> inPlace_;  ///< where all names stand as they do in the list
};

Finder::Finder(const QList<QStringList>& rows, const ColumnChoice& telling, const ColumnChoice& chosen,
               const grid::Grid& list)
    : rows_(rows),
      list_(list),
      feeds_(feedsOf(chosen, list)),
      aside_(linesAside(list)),
      width_(telling.size()),
      end_(endOfRecords(rows)) {
  const QList<QStringList> records = rows.mid(0, end_);
  for (qsizetype i = 0; i < width_; ++i) {
    const int to = list.column(telling[i]);
    const QStringList texts = textsOf(records, i);
    if (grid::headsNumbers("Cột", texts)) ofNumbers_ += i;
    if (to == 0 && width_ > 1 && numbers_ < 0 && areNumbers(texts)) numbers_ = i;
    if (to == 0 || texts.isEmpty()) continue;
    const grid::Column& column = list.columnAt(to);
    if (isRunningNumber(column)) numbers_ = i;
    if (isCode(column)) codes_ += {i, RowIndex(list, to, aside_)};
    if (column.names == RowName::Title) names_ += {i, RowIndex(list, to, aside_)};
    if (isBirthDate(column)) births_ += {i, RowIndex(list, to, aside_)};
  }
  // Where the names are those of the list, but no code is, it is another kind of number.
  if (names_.size() == 1 && indexKnowing(textsOf(records, names_[0].from), {names_[0].index}))
    codes_.removeIf([&](const Clue& clue) {
      const auto isHere = [&](const QString& code) { return !clue.index.rows(code).isEmpty(); };
      return !hasColumn(list, RowName::Typed) && std::ranges::none_of(textsOf(records, clue.from), isHere);
    });
}

/// A running number alone is no content: ruled forms have it in advance.
qsizetype Finder::filledCells(qsizetype row) const {
  qsizetype filled = 0;
  for (qsizetype i = 0; i < rows_[row].size(); ++i) filled += i != numbers_ && !cell(row, i).isEmpty();
  return filled;
}

/// The same words, and numbers in the same cells; these may have changed since.
bool Finder::isCopyOfAside(qsizetype row) const {
  return std::ranges::any_of(aside_, [&](int line) {
    bool anyWord = false;
    for (const auto& [from, to] : feeds_) {
      const QString own = nameForm(list_.text(line, to)), other = nameForm(cell(row, from));
      const Cell kind = list_.columnAt(to).kind;
      if (kind == Cell::Number ? own.isEmpty() != other.isEmpty() : kind != Cell::Check && own != other)
        return false;
      anyWord = anyWord || (kind != Cell::Number && kind != Cell::Check);
    }
    return anyWord;
  });
}

/// Has numbers where most rows do.
bool Finder::isLikeOthers(qsizetype row) const {
  const auto isHeading = [&](qsizetype column) { return grid::headsNumbers(cell(row, column), {"0"}); };
  return isNumbered(row) && std::ranges::none_of(ofNumbers_, isHeading);
}

/// Whether a code or name that nobody has here is that of a new row.
bool Finder::isNew(qsizetype row, const QList<Clue>& clues) const {
  if (clues.isEmpty() || !isChosen(clues[0]) || row >= end_ || !isLikeOthers(row)) return false;
  const QString text = cell(row, clues[0].from);
  if (text.isEmpty() || isRemark(text)) return false;
  return takesPersons(list_) ? !isNoPerson(text) : filledCells(row) > 1 || width_ == 1;
}

/// A row of somebody who isn't here is told; what has nothing to give isn't, nor sums and signatures.
int Finder::nobodys(qsizetype row) const {
  const auto isGiven = [&](const Feed& feed) { return !cell(row, feed.from).isEmpty(); };
  const auto isValue = [&](const Feed& feed) {
    return isGiven(feed) && !tellsOwner(list_.columnAt(feed.to));
  };
  const bool isRecord = row < end_ || (isLikeOthers(row) && std::ranges::any_of(feeds_, isValue));
  return isRecord && std::ranges::any_of(feeds_, isGiven) && !isCopyOfAside(row) ? kUnknown : kNowhere;
}

bool Finder::saySame(qsizetype one, qsizetype other) const {
  return std::ranges::all_of(feeds_, [&](const Feed& feed) {
    return NameMatchKey(cell(one, feed.from)) == NameMatchKey(cell(other, feed.from));
  });
}

// --- By whom they name -----------------------------------------------------------------------------------

/// Rows that have no code of their own, but go with the one above, are only known by their place. So are
/// namesakes when all others stand in theirs.
void Finder::notePlaces() {
  const bool byCode = !codes_.isEmpty();
  if (!byCode && names_.isEmpty()) return;
  const Clue& clue = byCode ? codes_[0] : names_[0];
  QList<int> places = placesFrom(1);
  if (byCode) places.resize(list_.rowCount()), std::iota(places.begin(), places.end(), 1);
  for (qsizetype row = 0; row < rows_.size(); ++row) {
    if (!byCode && (isEmpty(row) || isCopyOfAside(row))) continue;
    const int place = places.value(inPlace_.size());
    const QString text = cell(row, clue.from);
    const bool isSame =
        text.isEmpty() ? byCode && aside_.contains(place) : clue.index.rows(text).contains(place);
    if (!isSame) return inPlace_.clear();
    inPlace_[row] = place;
  }
  if (!byCode && inPlace_.size() < places.size()) inPlace_.clear();
}

std::optional<bool> Finder::isBornAlike(int listed, qsizetype row) const {
  if (births_.isEmpty()) return {};
  const QDate own = birthDay(list_.text(listed, births_[0].index.column().key)),
              other = birthDay(cell(row, births_[0].from));
  if (!own.isValid() || !other.isValid()) return {};
  if (own == other) return true;
  return mayBeSame(own, other) || mayBeSame(other, own) ? std::nullopt : std::optional(false);
}

int Finder::ownerOf(qsizetype row) const {
  if (isEmpty(row) || isCopyOfAside(row)) return kNowhere;
  const bool typesCodes = hasColumn(list_, RowName::Typed);
  const bool namesNew = takesPersons(list_) || (typesCodes && codes_.isEmpty());
  const int newByName = namesNew && isNew(row, names_) ? int(kNewRow) : nobodys(row);
  std::optional<QList<int>> owners;
  bool hasCode = false, isCodeKnown = false;
  for (const auto& clue : codes_ + names_) {
    const QString text = cell(row, clue.from);
    if (text.isEmpty()) continue;
    QList<int> named = clue.index.rows(text);
    const bool isCode = clue.index.column().names != RowName::Title;
    hasCode = hasCode || isCode;
    if (named.isEmpty()) continue;
    isCodeKnown = isCodeKnown || isCode;
    if (owners) named.removeIf([&](int one) { return !owners->contains(one); });
    owners = named;
  }
  if (hasCode && !isCodeKnown) return typesCodes && isNew(row, codes_) ? int(kNewRow) : nobodys(row);
  if (!owners && inPlace_.contains(row)) return inPlace_[row];
  if (!owners) return newByName;
  if (!isCodeKnown) {
    owners->removeIf([&](int one) { return isBornAlike(one, row) == false; });
    if (owners->isEmpty()) return newByName;
  }
  return ownerAmong(*owners, row);
}

/// Of several with one name, or with one code.
int Finder::ownerAmong(QList<int> namesakes, qsizetype row) const {
  const auto isSure = [&](int one) { return isBornAlike(one, row) == true; };
  if (std::ranges::any_of(namesakes, isSure)) namesakes.removeIf([&](int one) { return !isSure(one); });
  for (const auto& [from, to] : feeds_) {
    const grid::Column& about = list_.columnAt(to);
    const bool isFixed = about.locked && !tellsOwner(about) && about.kind != Cell::Number &&
                         about.kind != Cell::Check && !cell(row, from).isEmpty();
    if (isFixed && namesakes.size() > 1)
      namesakes.removeIf([&](int one) { return !list_.hasValue(one, to, cell(row, from)); });
  }
  if (namesakes.size() == 1) return namesakes[0];
  const int place = inPlace_.value(row, kUnknown);
  return namesakes.contains(place) ? place : int(kUnknown);
}

/// Another class's list may share a name with this one.
void Finder::leaveStrangers(QList<int>& targets) const {
  if (!codes_.isEmpty() || names_.isEmpty() || !isNameOfPerson(names_[0].index.column())) return;
  const auto& [from, index] = names_[0];
  qsizetype named = 0, here = 0;
  QSet<int> found;
  for (qsizetype row = 0; row < end_; ++row) {
    const QList<int> namesakes = index.rows(cell(row, from));
    named += !cell(row, from).isEmpty();
    here += !namesakes.isEmpty();
    found += QSet(namesakes.begin(), namesakes.end());
  }
  if (2 * here >= named || 2 * found.size() >= index.size()) return;
  for (qsizetype row = 0; row < targets.size(); ++row)
    if (targets[row] > 0 && isBornAlike(targets[row], row) != true) targets[row] = kUnknown;
}

void Finder::leaveContradictions(QList<int>& targets) const {
  QHash<QString, QList<qsizetype>> rowsOf;
  for (qsizetype row = 0; row < targets.size(); ++row)
    if (targets[row] > 0)
      rowsOf[QString::number(targets[row])] += row;
    else if (targets[row] == kNewRow && !codes_.isEmpty() && !cell(row, codes_[0].from).isEmpty())
      rowsOf['+' + nameForm(cell(row, codes_[0].from))] += row;
  for (const QList<qsizetype>& rows : std::as_const(rowsOf)) {
    const bool agree = std::ranges::all_of(rows, [&](qsizetype row) { return saySame(rows[0], row); });
    for (const qsizetype row : agree ? rows.mid(1) : rows.size() > 1 ? rows : QList<qsizetype>())
      targets[row] = agree ? kNowhere : kUnknown;
  }
}

// --- By their place --------------------------------------------------------------------------------------

QList<int> Finder::placesFrom(int first) const {
  QList<int> places;
  for (int row = std::max(1, first); row <= list_.rowCount(); ++row)
    if (list_.isRowVisible(row) && !aside_.contains(row)) places += row;
  return places;
}

/// By the running numbers that the list has given its rows, or would have; from a chosen row on they only
/// tell who is missing. Nothing when they are others.
QList<int> Finder::byNumber(const QList<qsizetype>& rows, const QList<int>& places, bool fromChosen) const {
  const auto numberOf = [&](qsizetype row) { return cell(row, numbers_).toInt(); };
  const int first = fromChosen && !rows.isEmpty() ? numberOf(rows[0]) : 1;
  QHash<int, int> listed, counted;
  for (const int place : places) {
    counted[first + int(counted.size())] = place;
    for (int column = 1; column <= list_.columnCount() && !fromChosen; ++column)
      if (isRunningNumber(list_.columnAt(column))) listed[list_.text(place, column).toInt()] = place;
  }
  for (const QHash<int, int>& numbers : {listed, counted}) {
    QList<int> found;
    for (const qsizetype row : rows) found += numbers.value(numberOf(row));
    const QSet<int> apart(found.begin(), found.end());
    if (apart.size() == rows.size() && !apart.contains(0)) return found;
  }
  return {};
}

Targets Finder::byPlace(int from) const {
  QList<qsizetype> rows;
  for (qsizetype row = 0; row < rows_.size(); ++row)
    if (isNumbered(row) && !isCopyOfAside(row)) rows += row;
  while (!rows.isEmpty() && isEmpty(rows.last())) rows.removeLast();
  QList<int> places = placesFrom(from);
  if (numbers_ >= 0)
    if (const QList<int> numbered = byNumber(rows, places, from > 0); !numbered.isEmpty()) places = numbered;
  const bool isNamed = hasColumn(list_, [](const auto& column) { return column.names != RowName::None; });
  if (rows.size() > places.size() && isNamed && names_.isEmpty())
    throw Refusal(
        QString("Có %1 dòng dữ liệu cho %2 dòng của danh sách, mà không có mã hay họ tên để biết là của ai.\n"
                "Chép cả cột mã hoặc họ tên, hoặc loại bỏ những dòng thừa.")
            .arg(rows.size())
            .arg(places.size()));
  Targets targets{.byPlace = true};
  for (qsizetype row = 0; row < rows_.size(); ++row) targets.rows += nobodys(row);
  for (qsizetype i = 0; i < rows.size(); ++i)
    targets.rows[rows[i]] = isEmpty(rows[i]) ? int(kNowhere) : places.value(i, kNewRow);
  return targets;
}

// ---------------------------------------------------------------------------------------------------------

void Finder::takeFirstAsCode(int first) {
  if (!codes_.isEmpty()) return;
  const bool counts = first > 0 && isRunningNumber(list_.columnAt(first));
  if (first == 0 || (counts && hasColumn(list_, isCode))) throw Refusal("Phải chọn cột mã cho cột đầu tiên.");
  if (!counts) codes_ += {0, RowIndex(list_, first, aside_)};
}

Targets Finder::find(int from) {
  const bool persons = takesPersons(list_);
  if (codes_.isEmpty() && names_.isEmpty()) {
    if (persons && from == 0)
      throw Refusal(
          "Dữ liệu không có cột mã và cột họ tên, nên không biết là của ai.\n"
          "Để ghi vào hồ sơ đã có: chọn dòng đầu tiên trong danh sách, rồi bỏ dấu chọn ở "
          "\"Copy bỏ qua dòng ẩn, bắt đầu từ dòng 1.\"");
    return byPlace(from);
  }
  notePlaces();
  Targets targets;
  for (qsizetype row = 0; row < rows_.size(); ++row) targets.rows += ownerOf(row);
  const bool findsAny = std::ranges::any_of(targets.rows, [](int target) { return target > 0; });
  if (persons && from > 0 && codes_.isEmpty() && !findsAny) return byPlace(from);
  leaveStrangers(targets.rows);
  leaveContradictions(targets.rows);
  return targets;
}

}  // namespace

Targets findTargets(const QList<QStringList>& rows, const ColumnChoice& columns,
                    const grid::Grid& destination, bool firstIsCode, int from) {
  QList<QStringList> named = rows;
  ColumnChoice telling = withOwners(rows, columns, destination);
  joinNames(named, telling, destination);
  Finder finder(named, telling, columns, destination);
  if (firstIsCode) finder.takeFirstAsCode(destination.column(columns.value(0)));
  return finder.find(from);
}

}  // namespace lists
