#include <QCollator>

#include "grid/private.h"
#include "system/numberformat.h"
#include "system/search.h"

namespace grid {
namespace {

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
    if (order || d->table.column(column).kind != Cell::Text) return false;
    qsizetype filled = 0, dates = 0;
    for (const Row& row : d->table.rows()) {
      const QString text = row.text(column).trimmed();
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
      const Cell kind = d->table.column(column).kind;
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
  keysOfRows.reserve(rowCount());
  for (const Row& row : d->table.rows()) keysOfRows.push_back(keysOf(row));

  const Row* current = d->table.writable(currentRow());
  d->table.reorder(d->view.frozenRows, [&](int row, int other) {
    const Keys &a = keysOfRows[row - 1], &b = keysOfRows[other - 1];
    if (a.nameless || b.nameless) return b.nameless && !a.nameless;
    for (size_t i = 0; i < columns.size(); ++i) {
      if (a.values[i] < b.values[i]) return !columns[i].second;
      if (b.values[i] < a.values[i]) return columns[i].second;
    }
    return false;
  });
  d->askArrange(false);
  if (current) d->moveTo({d->table.numberOf(current), currentColumn()});
}

}  // namespace grid
