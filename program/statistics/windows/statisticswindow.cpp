#include "program/statistics/windows/statisticswindow.h"

#include "program/common/lookups/choices.h"
#include "program/common/session.h"
#include "program/common/windows/listfonts.h"
#include "program/grid/showreport.h"
#include "system/clock.h"

using namespace statistics;
using enum TableColumn::Kind;

namespace {

/// Figures have to be readable on every tint.
QColor pale(QColor tint, float strength) {
  if (!tint.isValid()) return {};
  const auto mix = [&](float part) { return 1 - (1 - part) * strength; };
  return QColor::fromRgbF(mix(tint.redF()), mix(tint.greenF()), mix(tint.blueF()));
}

grid::Column gridColumn(const TableColumn& from) {
  const bool isFigure = from.kind == Count || from.kind == Share;
  grid::Column column(from.key, from.caption, from.width, isFigure ? grid::Cell::Number : grid::Cell::Text);
  column.format = from.format;
  column.back = pale(from.tint, 0.15F);
  if (from.kind == Serial) column.align = grid::Align::Centre;
  return column;
}

void showRow(grid::Grid& list, const QList<TableColumn>& columns, const TableRow& from) {
  const int row = list.addRow(from.key, list.rowCount());
  list.setRowLevel(row, from.level);
  if (from.tint.isValid() || from.ink.isValid()) list.setRowColours(row, pale(from.tint, 0.4F), from.ink);
  if (from.bold) list.setRowFont(row, listFont(ListFont::Heading));
  for (int column = 1; column <= columns.size(); ++column) {
    const TableColumn& shown = columns[column - 1];
    if (const auto text = from.texts.constFind(shown.key); text != from.texts.cend()) {
      list.setText(row, column, *text);
      if (text->contains('\n')) list.fitRow(row);
    } else if (const std::optional<double> figure = from.figure(shown)) {
      list.setNumber(row, column, *figure);
    }
    if (from.marked.contains(shown.key))
      list.setCellColours(row, column, pale(from.marked[shown.key], 0.45F));
  }
}

}  // namespace

StatisticsWindow::StatisticsWindow(const QString& caption, const QString& command)
    : ChildWindow(caption, GetRight(command)) {}

grid::Grid* StatisticsWindow::addList(const QString& layoutName) {
  grid::Grid* list = addGrid(layoutName, {});
  list->setEditable(false);
  return list;
}

void StatisticsWindow::showTable(grid::Grid& list, const Table& table) const {
  const grid::Grid::Loading loading(list);
  QList<grid::Column> columns;
  for (const TableColumn& column : table.columns) columns += gridColumn(column);
  setColumns(list, columns);
  list.setTitle(table.title);
  list.setFrozen(0, table.namingColumns);
  for (const TableRow& row : table.rows) showRow(list, table.columns, row);
  for (int row = 1; row <= table.rows.size(); ++row)
    if (table.rows[row - 1].folded) list.setFolded(row, true);
}

void StatisticsWindow::print(const grid::Grid& list) { ShowReport(list, {.rptHeaderCenter = list.title()}); }

ui::ComboList* StatisticsWindow::makeList(const char* name, const ui::ComboItems& items,
                                          std::function<void()> chosen) {
  auto* list = new ui::ComboList;
  list->setObjectName(name);
  list->setItems(items);
  if (chosen) connect(list, &ui::ComboList::chosen, this, [this, chosen] { safely(chosen); });
  return list;
}

ui::ComboList* StatisticsWindow::makeWeightList(const char* name, const QString& group, bool withAll) {
  ui::ComboList* list = makeList(name, withAll ? ::withAll(categoryItems(group)) : categoryItems(group));
  if (withAll) list->selectNumber(0);
  return list;
}

ui::ComboItems StatisticsWindow::years() {
  ui::ComboItems items{allItem()};
  for (int year = sys::today().year() + 2; year >= 2005; --year)
    items.append({.text = QString::number(year), .key = QString::number(year).right(2), .number = year});
  return items;
}

TreeChoice StatisticsWindow::chosenNode() {
  const TreeChoice choice = currentChoice ? currentChoice() : TreeChoice();
  if (choice.code.isEmpty() || choice.kind == "nh") return {"ro", "1", gDonVi};
  return choice;
}
