#include <QCollator>
#include <numeric>

#include "grid/private.h"
#include "system/numberformat.h"
#include "system/search.h"

namespace grid {
namespace {

/// A row with those of lower levels, which move with it.
struct Entry {
  int row = 0;
  std::vector<Entry> below;
  std::vector<int> beside;  ///< rows that go with it
};

/// What a row is compared by.
struct Keys {
  std::vector<std::variant<double, QString, QCollatorSortKey>> values;
  bool nameless = false;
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
  const auto keysOf = [&](const Row& here) {
    Keys keys{.nameless = here.isEmpty(columns.front().first)};
    for (const auto& [column, descending] : columns) {
      const QString text = here.text(column);
      const Cell kind = d->columns[column - 1].kind;
      if (kind == Cell::Number || kind == Cell::RowNumber)
        keys.values.emplace_back(sys::parseNumber(text).value_or(-std::numeric_limits<double>::infinity()));
      else if (kind == Cell::Date)
        keys.values.emplace_back(dateOrder(text));
      else if (dated.contains(column))
        keys.values.emplace_back(typedDateOrder(text).value_or(
            descending ? -std::numeric_limits<double>::infinity() : std::numeric_limits<double>::infinity()));
      else if (order)
        keys.values.emplace_back(order(text));
      else
        keys.values.emplace_back(collator.sortKey(sys::withVietnameseD(text)));
    }
    return keys;
  };
  std::vector<Keys> keysOfRows;
  keysOfRows.reserve(d->rows.size());
  for (const auto& row : d->rows) keysOfRows.push_back(keysOf(*row));

  const Row* current = d->row(d->current.row);
  d->reorder([&](int row, int other) {
    const Keys &a = keysOfRows[row - 1], &b = keysOfRows[other - 1];
    if (a.nameless || b.nameless) return b.nameless && !a.nameless;
    for (size_t i = 0; i < columns.size(); ++i) {
      if (a.values[i] < b.values[i]) return !columns[i].second;
      if (b.values[i] < a.values[i]) return columns[i].second;
    }
    return false;
  });
  if (current) d->moveTo(d->numberOf(current), d->current.column);
}

int Grid::Private::numberOf(const Row* row) const {
  return int(std::ranges::find(rows, row, &std::unique_ptr<Row>::get) - rows.begin()) + 1;
}

QList<int> Grid::rowsInOrder() const {
  QList<int> numbers(rowCount());
  std::iota(numbers.begin(), numbers.end(), 1);
  if (d->sorted) std::ranges::stable_sort(numbers, {}, [this](int row) { return d->rows[row - 1]->place; });
  return numbers;
}

void Grid::Private::reorder(const std::function<bool(int row, int other)>& before) {
  if (!std::exchange(sorted, true))
    for (int place = 0; const auto& row : rows) row->place = ++place;
  const int frozen = std::min(frozenRows, rowCount());
  int next = frozen + 1;
  std::vector<int> last;
  const std::function<std::vector<Entry>(int)> readBelow = [&](int level) {
    std::vector<Entry> entries;
    while (next <= rowCount() && rows[next - 1]->level >= level) {
      if (const Aside aside = rows[next - 1]->aside;
          aside == Aside::Last || (aside == Aside::WithRowAbove && !entries.empty())) {
        (aside == Aside::Last ? last : entries.back().beside).push_back(next++);
        continue;
      }
      const int own = rows[next - 1]->level;
      entries.push_back({.row = next++});
      entries.back().below = readBelow(own + 1);
    }
    return entries;
  };

  std::vector<std::unique_ptr<Row>> ordered;
  ordered.reserve(rows.size());
  std::move(rows.begin(), rows.begin() + frozen, std::back_inserter(ordered));
  const std::function<void(std::vector<Entry>&)> place = [&](std::vector<Entry>& entries) {
    std::ranges::stable_sort(entries, before, &Entry::row);
    for (Entry& entry : entries) {
      ordered.push_back(std::move(rows[entry.row - 1]));
      for (const int row : entry.beside) ordered.push_back(std::move(rows[row - 1]));
      place(entry.below);
    }
  };
  std::vector<Entry> all = readBelow(std::numeric_limits<int>::min());
  place(all);
  for (const int row : last) ordered.push_back(std::move(rows[row - 1]));
  rows = std::move(ordered);
  dropTornSpans();
  rowsMoved();
}

}  // namespace grid
