#include "windows/statistics/statisticswindow.h"

#include "grid/unfolding.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/session.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/texts.h"
#include "rules/records/staff.h"
#include "windows/base/listfonts.h"
#include "windows/printing/showreport.h"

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

void showRow(grid::Grid& list, int row, const QList<TableColumn>& columns, const TableRow& from,
             const QFont& bold) {
  list.setRowLevel(row, from.level);
  if (from.tint.isValid()) list.setRowLocked(row);  // a heading or sum
  if (from.tint.isValid() || from.ink.isValid()) list.setRowColours(row, pale(from.tint, 0.4F), from.ink);
  if (from.bold) list.setRowFont(row, bold);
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

/// Puts a heading's details in the place of their stand-in when it is first unfolded.
class Details : public QObject {
 public:
  static constexpr qint64 kStandIn = -1, kDetail = -2;  // as ids of rows

  Details(grid::Grid& list, const Table& table) : QObject(&list), list_(list), table_(table) {
    setObjectName("details");
    list.installEventFilter(this);
  }

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != grid::Unfolded::kType) return false;
    const int heading = static_cast<grid::Unfolded*>(event)->row;
    if (list_.rowId(heading + 1) != kStandIn) return false;
    const QFont bold = listFont(ListFont::Heading);
    int row = heading + 1;
    const bool visible = list_.isRowVisible(row);  // a filter may have hidden it
    for (const TableRow& detail : table_.rows[list_.rowId(heading)].details()) {
      list_.insertRow(row, detail.key, kDetail);
      list_.setRowVisible(row, visible);
      showRow(list_, row++, table_.columns, detail, bold);
    }
    list_.removeRow(row);
    return false;
  }

  grid::Grid& list_;
  const Table table_;
};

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
  const QFont bold = listFont(ListFont::Heading);
  for (qsizetype place = 0; place < table.rows.size(); ++place) {
    const TableRow& from = table.rows[place];
    const int row = list.addRow(from.key, place);
    showRow(list, row, table.columns, from, bold);
    if (from.details) list.setRowLevel(list.addRow({}, Details::kStandIn), from.level + 1);
    list.setFolded(row, from.folded);
  }
  delete list.findChild<QObject*>("details");
  new Details(list, table);
}

void StatisticsWindow::follow(const std::function<void()>& show) {
  followResults(show);
  show();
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
  for (ui::ComboItem& year : yearItems()) {
    year.key = year.key.right(2);
    items.insert(1, year);  // the latest first
  }
  return items;
}

TreeChoice StatisticsWindow::chosenNode() {
  const TreeChoice choice = currentChoice ? currentChoice() : TreeChoice();
  if (choice.code.isEmpty() || choice.kind == "nh") return {"ro", "1", JoinLines(gDonVi)};
  return choice;
}

QString StatisticsWindow::withCohort(const QString& title) {
  const TreeChoice node = chosenNode();
  return joinFilled({title, node.classes.isEmpty() ? QString() : node.name}, " - ");
}

QString StatisticsWindow::chosenStaff() {
  const TreeChoice node = chosenNode();
  if (node.code.size() < kUnitCode || isApplicant(node.code)) return {};
  return records::staffUnit(node.kind, node.code);
}
