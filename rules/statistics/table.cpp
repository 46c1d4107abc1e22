#include "rules/statistics/table.h"

namespace statistics {

using enum TableColumn::Kind;

TableColumn textColumn(const QString& key, const QString& caption, int width) {
  return {key, caption, width, Text};
}

TableColumn serialColumn(const QString& key, const QString& caption) { return {key, caption, 40, Serial}; }

TableColumn countColumn(const QString& key, const QString& caption, QColor tint, int width) {
  return {key, caption, width, Count, tint};
}

TableColumn shareColumn(const QString& key, const QString& caption, const QString& part, const QString& whole,
                        const QString& format, QColor tint) {
  return {key, caption, 55, Share, tint, part, whole, format};
}

TableColumn divider(const QString& key) { return {key, {}, 2, Divider}; }

void add(Counts& to, const Counts& more) {
  for (auto count = more.begin(); count != more.end(); ++count) to[count.key()] += count.value();
}

std::optional<double> TableRow::figure(const TableColumn& column) const {
  const auto count = counts.constFind(column.kind == Share ? column.part : column.key);
  if (count == counts.cend()) return {};
  if (column.kind != Share) return *count;
  const int whole = counts.value(column.whole);
  return whole > 0 ? std::optional(100.0 * *count / whole) : std::nullopt;
}

Counts Table::sumIntoHeadings() {
  Counts total;
  QList<TableRow*> headings;
  for (TableRow& row : rows) {
    while (!headings.isEmpty() && headings.last()->level >= row.level) headings.removeLast();
    for (TableRow* heading : std::as_const(headings)) add(heading->counts, row.counts);
    add(total, row.counts);
    headings += &row;
  }
  return total;
}

void Table::addTotal(const QString& column, const Counts& counts, QColor tint) {
  rows.append({.texts = {{column, "Tổng cộng"}}, .counts = counts, .tint = tint, .bold = true});
}

}  // namespace statistics
