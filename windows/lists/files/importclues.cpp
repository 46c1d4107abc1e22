#include "windows/lists/files/importclues.h"

#include "rules/common/codes.h"
#include "windows/lists/files/tablenumbers.h"

namespace lists {

namespace {

constexpr qsizetype kSample = 1000;  ///< lines by which a column is judged

/// From all over a long file, which may be sorted by class.
QList<QStringList> sampleOf(const QList<QStringList>& rows) {
  const qsizetype step = rows.size() / kSample + 1;
  QList<QStringList> sample;
  for (qsizetype row = 0; row < rows.size(); row += step) sample += rows[row];
  return sample;
}

class ClueFinder {
 public:
  /// `feeds` are those of the whole table, whose headings tell which halves of names are the given ones.
  ClueFinder(const QList<QStringList>& records, const ColumnChoice& chosen, const grid::Grid& list,
             const QList<Feed>& feeds)
      : sample_(sampleOf(records)),
        share_(double(sample_.size()) / double(std::max<qsizetype>(1, records.size()))),
        list_(list),
        chosen_(chosen),
        feeds_(feeds) {
    for (const QStringList& row : sample_) chosen_.resize(std::max(chosen_.size(), row.size()));
    for (qsizetype i = 0; i < chosen_.size(); ++i) texts_ += textsOf(sample_, {i, 0});
  }

  /// The imported column that has most of the index's texts, if any tells.
  std::optional<Clue> findByTexts(const RowIndex& index) const;
  std::optional<Clue> chosenFor(const RowIndex& index) const {
    for (const Feed& feed : feeds_)
      if (feed.to == index.columnNumber()) return Clue{feed, index, false};
    return {};
  }
  bool knowsAny(const Clue& clue) const {
    return std::ranges::any_of(textsOf(sample_, clue.feed),
                               [&](const QString& text) { return !clue.index.rows(text).isEmpty(); });
  }
  qsizetype findNumbers() const;

 private:
  bool counts(qsizetype column) const;
  /// What is chosen for a mark or a remark is one.
  bool mayTell(qsizetype column) const {
    const int to = list_.column(chosen_[column]);
    return !counts(column) &&
           (to == 0 || tellsOwner(list_.columnAt(to)) || isStudentNumber(list_.columnAt(to)));
  }
  qsizetype knownIn(const QStringList& texts, const RowIndex& index) const;

  const QList<QStringList> sample_;
  const double share_;  ///< of the lines that are in the sample
  const grid::Grid& list_;
  ColumnChoice chosen_;
  const QList<Feed> feeds_;
  QList<QStringList> texts_;
};

/// Whether it was chosen for running numbers, or has 1, 2, 3. Some may be missing, and groups begin anew.
bool ClueFinder::counts(qsizetype column) const {
  if (const int to = list_.column(chosen_[column]); to > 0) return isRunningNumber(list_.columnAt(to));
  qsizetype count = 0;
  int last = 0;
  for (const QString& text : texts_[column]) {
    const int number = text.toInt();
    if (number == 0) continue;
    if (number != 1 && (last == 0 || number <= last)) return false;
    last = number;
    ++count;
  }
  return count > 2 && 2 * count >= texts_[column].size() && share_ * last <= 2 * double(count);
}

/// How many of the texts the list has; none unless they are half of either. Short numbers are codes only if
/// they are exactly those of the list.
qsizetype ClueFinder::knownIn(const QStringList& texts, const RowIndex& index) const {
  QStringList numbers;
  std::ranges::copy_if(texts, std::back_inserter(numbers), isShortNumber);
  const bool areCodes = index.hasExactly(numbers);
  qsizetype known = 0;
  QSet<int> found;
  for (const QString& text : texts) {
    if (!areCodes && isShortNumber(text)) continue;
    const QList<int> rows = index.rows(text);
    known += !rows.isEmpty();
    found += QSet(rows.begin(), rows.end());
  }
  return 2 * known >= texts.size() || 2 * double(found.size()) > share_ * index.size() ? known : 0;
}

/// Names, and codes that are typed, may all be new. No other column takes the place of the one chosen for
/// them, though friends, partners and the units that come first are in the list.
std::optional<Clue> ClueFinder::findByTexts(const RowIndex& index) const {
  std::optional<Clue> best;
  qsizetype most = 0;
  const bool mayBeNew =
      index.column().names == grid::RowName::Title || index.column().names == grid::RowName::Typed;
  const std::optional<Clue> chosen = mayBeNew ? chosenFor(index) : std::nullopt;
  const auto take = [&](const Feed& feed, const QStringList& texts) {
    if (chosen && !feed.takes(chosen->feed.from)) return;
    if (const qsizetype known = knownIn(texts, index); known > most) {
      best = {feed, index, true};
      most = known;
    }
  };
  for (qsizetype i = 0; i < chosen_.size(); ++i)
    if (mayTell(i)) take({i, index.columnNumber()}, texts_[i]);
  for (qsizetype i = 1; i < chosen_.size() && isNameOfPerson(index.column()); ++i)
    if (mayTell(i - 1) && mayTell(i)) {
      for (const Feed& halves :
           {Feed{i - 1, index.columnNumber(), {i}}, Feed{i, index.columnNumber(), {i - 1}}})
        take(halves, textsOf(sample_, halves));
      if (const Feed parts{i - 2, index.columnNumber(), {i - 1, i}}; i > 1 && mayTell(i - 2))
        take(parts, textsOf(sample_, parts));
    }
  return best;
}

qsizetype ClueFinder::findNumbers() const {
  for (const bool isChosen : {true, false})
    for (qsizetype i = 0; i < chosen_.size(); ++i)
      if (isChosen != chosen_[i].isEmpty() && counts(i)) return i;
  return -1;
}

/// Exams and other schools number people, too.
bool mayBeOwnCodes(const QStringList& texts, const RowIndex& index) {
  return std::ranges::any_of(texts, [&](const QString& text) {
    return text.size() == kStudentCode || text.size() == kStaffCode || !index.rows(text).isEmpty();
  });
}

}  // namespace

QStringList textsOf(const QList<QStringList>& rows, const Feed& feed) {
  QStringList texts;
  for (const QStringList& row : rows)
    if (const QString text = fedText(row, feed).simplified(); !text.isEmpty()) texts += text;
  return texts;
}

Clues::Clues(const QList<QStringList>& rows, const ColumnChoice& chosen, const grid::Grid& list) {
  const ClueFinder finder(recordsIn(rows), chosen, list, feedsOf(rows, chosen, list));
  const QList<RowIndex> indexes = rowIndexes(list);
  const auto cluesOf = [&](const RowIndex& index) -> QList<Clue>& {
    return isBirthDate(index.column()) ? births : isCode(index.column()) ? codes : names;
  };
  for (const RowIndex& index : indexes)
    if (const std::optional<Clue> clue = finder.findByTexts(index)) cluesOf(index) += *clue;
  for (const char* key : {"masv", "CMND"}) {
    const int number = list.column(key);
    if (number == 0 || !studentNumbers.isEmpty()) continue;
    const RowIndex index(list, number, linesAside(list));
    std::optional<Clue> clue = finder.findByTexts(index);
    if (!clue) clue = finder.chosenFor(index);
    if (clue && finder.knowsAny(*clue)) studentNumbers += *clue;
  }
  const bool codesTell = !codes.isEmpty(), namesTell = !names.isEmpty();
  for (const RowIndex& index : indexes) {
    const std::optional<Clue> clue = finder.chosenFor(index);
    if (!clue) continue;
    if (isBirthDate(index.column()))
      births = {*clue};
    else if (isCode(index.column()) ? !codesTell && (!namesTell || finder.knowsAny(*clue)) : !namesTell)
      cluesOf(index) += *clue;
  }
  numbers = finder.findNumbers();
}

ColumnChoice withOwners(const QList<QStringList>& rows, const ColumnChoice& columns,
                        const grid::Grid& destination) {
  ColumnChoice chosen = columns;
  for (const QStringList& row : rows) chosen.resize(std::max(chosen.size(), row.size()));
  for (const RowIndex& index : rowIndexes(destination))
    if (const qsizetype from = chosen.indexOf(index.column().key);
        from >= 0 && index.column().names == grid::RowName::Given &&
        !mayBeOwnCodes(textsOf(recordsIn(rows), {from, 0}), index))
      chosen[from].clear();
  // Codes stand under "Mã SV", too, and running numbers.
  const auto isNumber = [&](const QString& key) {
    return isStudentNumber(destination.columnAt(destination.column(key)));
  };
  for (qsizetype i = 0; i < chosen.size(); ++i)
    if (!chosen[i].isEmpty() && isNumber(chosen[i]) &&
        std::ranges::all_of(textsOf(recordsIn(rows), {i, 0}), isShortNumber))
      chosen[i].clear();
  const Clues clues(rows, chosen, destination);
  for (const Clue& clue : clues.codes + clues.studentNumbers + clues.names) {
    const grid::Column& column = clue.index.column();
    // The last half, too: what somebody is called is often his given name, and stands beside the first.
    const qsizetype before = chosen.lastIndexOf(column.key);
    if (column.hidden || (before >= 0 && !clue.feed.takes(before))) continue;
    for (const qsizetype from : QList{clue.feed.from} + clue.feed.more)
      if (chosen[from].isEmpty() || isNumber(chosen[from])) chosen[from] = column.key;
  }
  const QList<Feed> feeds = feedsOf(rows, chosen, destination);
  const auto isFed = [&](qsizetype from) {
    return std::ranges::any_of(feeds, [&](auto& feed) { return feed.takes(from); });
  };
  for (qsizetype i = 0; i < chosen.size(); ++i)
    if (const int to = destination.column(chosen[i]); to > 0)
      if (isNameOfPerson(destination.columnAt(to)) && !isFed(i)) chosen[i].clear();
  return chosen;
}

}  // namespace lists
