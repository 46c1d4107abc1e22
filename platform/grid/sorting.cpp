#include <QCollator>

#include "grid/private.h"
#include "system/numberformat.h"

namespace grid {
namespace {

/// A row with what it is compared by, and its rows of lower levels, which move with it.
struct Entry {
  int row = 0;
  std::vector<std::variant<double, QString, QCollatorSortKey>> keys;
  bool nameless = false;
  std::vector<Entry> below;
  std::vector<int> beside;  ///< rows that go with it
};

double dateOrder(const QString& text) { return double(QDate::fromString(text, u"dd/MM/yyyy").toJulianDay()); }

/// The place of a date that was typed as a text, day first; a missing day or month counts as the first.
std::optional<double> typedDateOrder(const QString& text) {
  static const QRegularExpression form(R"(^\s*(?:(?:(\d{1,2})[/.-])?(\d{1,2})[/.-])?(\d{4})\s*$)");
  const QRegularExpressionMatch date = form.match(text);
  const auto part = [&](int number) { return std::max(date.captured(number).toInt(), 1); };
  const QDate day(part(3), part(2), part(1));
  return date.hasMatch() && day.isValid() ? std::optional(double(day.toJulianDay())) : std::nullopt;
}

}  // namespace

void Grid::sort(const QList<SortKey>& keys, const TextOrder& order) {
  std::vector<std::pair<int, bool>> columns;  // number, descending
  for (const SortKey& key : keys)
    if (const int number = d->columnNumber(key.column)) columns.emplace_back(number, key.descending);
  if (columns.empty() || rowCount() < 2) return;
  closeEditor();

  // Texts that are dates for the most part, such as dates of birth, follow the calendar.
  const auto holdsDates = [&](int column) {
    if (order || d->columns[column - 1].kind != Cell::Text) return false;
    qsizetype filled = 0, dates = 0;
    for (const auto& row : d->rows) {
      const QString text = row->text(column).trimmed();
      filled += !text.isEmpty();
      dates += text.size() > 4 && typedDateOrder(text);  // a year alone may be any number
    }
    return dates * 2 > filled;
  };
  QSet<int> dated;
  for (const auto& [column, descending] : columns)
    if (holdsDates(column)) dated += column;

  QCollator collator(QLocale(QLocale::Vietnamese));
  collator.setCaseSensitivity(Qt::CaseInsensitive);
  collator.setNumericMode(true);
  const auto entryOf = [&](int row) {
    const Row& here = *d->rows[row - 1];
    Entry entry{.row = row, .nameless = here.isEmpty(columns.front().first)};
    for (const auto& [column, descending] : columns) {
      const QString text = here.text(column);
      const Cell kind = d->columns[column - 1].kind;
      if (kind == Cell::Number || kind == Cell::RowNumber)
        entry.keys.emplace_back(sys::parseNumber(text).value_or(-std::numeric_limits<double>::infinity()));
      else if (kind == Cell::Date)
        entry.keys.emplace_back(dateOrder(text));
      else if (dated.contains(column))
        entry.keys.emplace_back(typedDateOrder(text).value_or(
            descending ? -std::numeric_limits<double>::infinity() : std::numeric_limits<double>::infinity()));
      else if (order)
        entry.keys.emplace_back(order(text));
      else
        entry.keys.emplace_back(collator.sortKey(text));
    }
    return entry;
  };

  // An outline is sorted group by group: every row takes the rows below it along.
  const int frozen = std::min(d->frozenRows, rowCount());
  int next = frozen + 1;
  std::vector<int> last;
  const std::function<std::vector<Entry>(int)> readBelow = [&](int level) {
    std::vector<Entry> entries;
    while (next <= rowCount() && d->rows[next - 1]->level >= level) {
      if (const Aside aside = d->rows[next - 1]->aside;
          aside == Aside::Last || (aside == Aside::WithRowAbove && !entries.empty())) {
        (aside == Aside::Last ? last : entries.back().beside).push_back(next++);
        continue;
      }
      const int own = d->rows[next - 1]->level;
      entries.push_back(entryOf(next++));
      entries.back().below = readBelow(own + 1);
    }
    return entries;
  };
  const auto before = [&](const Entry& a, const Entry& b) {
    if (a.nameless || b.nameless) return b.nameless && !a.nameless;
    for (size_t i = 0; i < columns.size(); ++i) {
      if (a.keys[i] < b.keys[i]) return !columns[i].second;
      if (b.keys[i] < a.keys[i]) return columns[i].second;
    }
    return false;
  };

  std::vector<std::unique_ptr<Row>> sorted;
  sorted.reserve(d->rows.size());
  const Row* current = d->row(d->current.row);
  std::move(d->rows.begin(), d->rows.begin() + frozen, std::back_inserter(sorted));
  const std::function<void(std::vector<Entry>&)> place = [&](std::vector<Entry>& entries) {
    std::stable_sort(entries.begin(), entries.end(), before);
    for (Entry& entry : entries) {
      sorted.push_back(std::move(d->rows[entry.row - 1]));
      for (const int row : entry.beside) sorted.push_back(std::move(d->rows[row - 1]));
      place(entry.below);
    }
  };
  std::vector<Entry> all = readBelow(std::numeric_limits<int>::min());
  place(all);
  for (const int row : last) sorted.push_back(std::move(d->rows[row - 1]));
  d->rows = std::move(sorted);
  d->dropTornSpans();
  d->rowsMoved();
  if (!current) return;
  const auto at = std::ranges::find(d->rows, current, [](const auto& row) { return row.get(); });
  d->moveTo(int(at - d->rows.begin()) + 1, d->current.column);
}

}  // namespace grid
