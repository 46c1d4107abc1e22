#include "grid/selection.h"

// Whoever types down a column has it from paper, on which the same lines follow. Where others have come or
// gone meanwhile, his next value would be somebody else's.

namespace grid {

int Selection::newsBelow(int row, int last) const {
  for (int below = row + 1; below <= last; ++below)
    if (const Row& here = table_.row(below);
        (here.isNews || here.isMoved) && here.isRecord() && table_.isShown(below) && !cameBetween(below))
      return below;
  return 0;
}

void Selection::markBelow(int row) {
  for (bool isSeen = false; row <= table_.rowCount() && !isSeen; ++row) {
    table_.writable(row)->isNews = true;
    table_.writable(row)->isTold = false;
    isSeen = table_.isShown(row);
  }
}

void Selection::keepSure() {
  if (newsBelow(sureRow, current.row) == 0) sureRow = current.row;
}

/// He is stopped there once more on each way down, until he has typed there or left it blank and typed on
/// below.
bool Selection::meetsNews() {
  const int row = current.row, news = newsBelow(sureRow, row);
  if (news == 0) {
    for (const int told : {std::min(sureRow, row), row})
      if (told > 0 && std::exchange(table_.writable(told)->isTold, false))
        table_.writable(told)->isNews = false;
    sureRow = row;
    return false;
  }
  sureRow = news;
  table_.writable(news)->isTold = true;
  for (Row& moved : table_.rows()) moved.isMoved = false;
  for (int other = news + 1; other <= table_.rowCount() && (other <= row || table_.row(other).isNews);
       ++other)
    table_.writable(other)->isNews = false;
  return true;
}

bool Selection::pastesOverNews(int last) {
  const int news = newsBelow(std::min(sureRow, block().top), last);
  if (news == 0) return false;
  for (int row = news; row <= last; ++row)
    table_.writable(row)->isNews = table_.writable(row)->isMoved = false;
  return true;
}

// --- After the list was read anew -----------------------------------------------------------------------

/// The rows that don't stand below the line below which they stood: `lines` are those of before, one below
/// the other, and `now` what stands for each row of before.
std::vector<Row*> Selection::newsSince(const Table& before, const QList<int>& lines,
                                       const std::vector<const Row*>& now) {
  QHash<const Row*, std::pair<int, int>> known;  // its line, and the one above
  for (int above = 0; const int line : lines)
    if (const int last = std::exchange(above, line); now[line]) known.insert(now[line], {line, last});

  std::vector<Row*> news;
  bool reachesNext = false;  // where the next line is hidden, the change shows at the one below it
  int last = 0;
  for (Row& row : table_.rows()) {
    const auto found = known.constFind(&row);
    if (found == known.cend()) {
      if (row.isLine() && !row.hidden) news.push_back(&row);
      continue;
    }
    const auto [line, above] = *found;
    const bool isNew = reachesNext || above != last;
    row.isTold = !isNew && before.row(line).isTold;
    row.isMoved = row.isMoved || before.row(line).isMoved;
    if (isNew || before.row(line).isNews) news.push_back(&row);
    reachesNext = isNew && row.hidden;
    last = line;
  }
  return news;
}

/// Marks where the lines of a list on paper don't follow one another any more.
void Selection::markNews(const Table& before, const std::vector<const Row*>& now, bool isSame) {
  QList<int> lines, shown;
  for (int line = 1; line < int(now.size()); ++line) {
    const Row& was = before.row(line);
    if (was.locked || was.aside != Aside::No) continue;
    if (!was.isRecord() && !(now[line] && now[line]->isRecord())) continue;
    lines += line;
    if (!was.hidden) shown += line;
  }
  // Who has chosen another class, or a larger group, sees that it is another list.
  const auto known = std::ranges::count_if(lines, [&](int line) { return now[line] != nullptr; });
  if (!isSame && 2 * known < std::ranges::count_if(table_.rows(), &Row::isLine)) return;
  if (!isSame && (before.isReordered() || shown != lines)) {
    for (Row* row : newsSince(before, shown, now)) row->isMoved = true;
    if (before.isReordered())
      std::ranges::stable_sort(lines, {}, [&](int line) { return before.row(line).place; });
  }
  for (Row* row : newsSince(before, lines, now)) row->isNews = true;
}

}  // namespace grid
