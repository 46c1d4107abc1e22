#include "windows/admissions/countsheet.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "windows/base/listfonts.h"

using grid::Cell;

namespace admissions {
namespace {

using Shows = CountSheet::Column::Shows;

constexpr qint64 kTotalRow = -1;
constexpr grid::Trait kFigure = grid::Back(255, 224, 192);
const QColor kTotal(128, 255, 128);

constexpr struct {
  const char *key, *caption;
  bool (*reached)(const Counted&);
} kSteps[] = {
    {"nopHS", "Nộp hồ sơ ", [](const Counted& one) { return one.handedIn; }},
    {"NopLephi", "Nộp lệ phí", [](const Counted& one) { return one.paidFee; }},
    {"NopHP", "Nộp học phí ", [](const Counted& one) { return one.paidTuition; }},
    {"daxeplop", "Đã xếp lớp ", [](const Counted& one) { return !isApplicant(one.code); }},
};

bool isLater(const Counted& one) { return !one.isEarlier; }

QList<grid::Column> namesOf(const QString& code, const QString& name) {
  return {{"~tt", "TT", 32, Cell::Text, grid::Centred, grid::Back(188, 207, 249)},
          {"ma", code, 50},
          {"ten", name, 130}};
}

CountSheet::Column counting(const QString& key, const QString& caption, Measure measure) {
  return {{key, caption, caption.size() > 12 ? 85 : 60, Cell::Number}, std::move(measure)};
}

}  // namespace

QList<grid::Column> CountSheet::gridColumns() const {
  QList<grid::Column> all = names;
  for (const Column& column : columns) all += column.look;
  return all;
}

CountRow CountSheet::total() const {
  CountRow total{.group = {.name = "Tổng cộng"}};
  for (const CountRow& row : rows) total.members += row.members;
  return total;
}

void CountSheet::show(grid::Grid& grid) const {
  QList<std::pair<qsizetype, qsizetype>> order;  // less the count, and the row
  for (qsizetype index = 0; index < rows.size(); ++index)
    if (!rows[index].members.isEmpty() || (index == 0 ? keepsRest : keepsEmpty))
      order.emplaceBack(-rows[index].count(isLater), index);
  std::ranges::sort(order);

  const grid::Grid::Loading loading(grid);
  grid.clear();
  for (const auto& [count, index] : std::as_const(order)) {
    const int row = grid.addRow(rows[index].group.key, index);
    grid.setText(row, "~tt", QString::number(row));
    showRow(grid, row, rowAt(grid, row), false);
  }
  const int row = grid.addRow({}, kTotalRow);
  grid.setRowAside(row, grid::Aside::Last);
  showRow(grid, row, total(), true);
  grid.setRowColours(row, kTotal);
  grid.setRowFont(row, listFont(ListFont::Heading));
}

void CountSheet::showRow(grid::Grid& grid, int row, const CountRow& counted, bool isTotal) const {
  grid.setText(row, "ma", counted.group.code);
  grid.setText(row, "ten", counted.group.name);
  QList<qsizetype> counts;
  for (const Column& column : columns) {
    const qsizetype count = counted.count(column.measure), before = counts.size();
    std::optional<double> figure;
    if (column.shows == Shows::Growth && !isTotal)
      figure = growth(counts[before - 2], counts[before - 1]);
    else if (column.shows != Shows::Growth && count > 0)
      figure = column.shows == Shows::Count ? double(count)
                                            : 100.0 * double(count) / double(counted.members.size());
    if (figure) grid.setNumber(row, column.look.key, *figure);
    counts += count;
  }
}

CountRow CountSheet::rowAt(const grid::Grid& grid, int row) const {
  if (grid.rowId(row) == kTotalRow) return total();
  CountRow counted = rows.value(grid.rowId(row));
  if (counted.group.key.isEmpty()) counted.group.name = restName;
  return counted;
}

QList<Counted> CountSheet::behind(const grid::Grid& grid, int row, int column) const {
  const qsizetype index = column - 1 - names.size();
  return rowAt(grid, row).behind(index >= 0 && index < columns.size() ? columns[index].measure : isLater);
}

CountSheet comparison(const QString& name, const QString& earlier, const QString& later) {
  return {.names = namesOf("Mã", name),
          .columns = {
              counting("T", earlier, &Counted::isEarlier),
              counting("S", later, isLater),
              {{"TL", "Tỷ lệ %", 60, Cell::Number, grid::Format("00.0"), kFigure}, isLater, Shows::Growth}}};
}

CountSheet bySources() {
  CountSheet sheet{.names = namesOf("Mã", "Thông tin"), .keepsRest = true};
  QSet<QString> known;
  for (const CountGroup& source : countGroups(CountBy::Source)) {
    const QString key = lookupKey(source.key);
    known += key;
    sheet.columns +=
        counting(source.key, source.name, [key](const Counted& one) { return lookupKey(one.source) == key; });
  }
  sheet.columns.prepend(counting("chuaxd", "Chưa xác định", [known](const Counted& one) {
    return !known.contains(lookupKey(one.source));
  }));
  sheet.columns.append({{"tong", "Tổng", 60, Cell::Number, kFigure}, isLater});
  return sheet;
}

CountSheet funnel(const QString& code, const QString& name) {
  CountSheet sheet{.names = namesOf(code, name), .columns = {counting("sl", "Đăng ký ", isLater)}};
  for (const auto& step : kSteps) {
    sheet.columns += counting(step.key, step.caption, step.reached);
    sheet.columns.append({{QString("T") + step.key, "%", 48, Cell::Number, grid::Format("00.0"), kFigure},
                          step.reached,
                          Shows::Share});
  }
  return sheet;
}

}  // namespace admissions
