#include "grid/grid.h"

#include "grid/private.h"
#include "grid/unfolding.h"
#include "system/numberformat.h"
#include "widgets/progress.h"

namespace grid {

Grid::Grid(QWidget* parent) : QAbstractScrollArea(parent), d(std::make_unique<Private>(this)) {
  setFocusPolicy(Qt::StrongFocus);
  setAttribute(Qt::WA_InputMethodEnabled);
  viewport()->setMouseTracking(true);
  viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
  setFrameShape(QFrame::StyledPanel);
  connect(qApp, &QApplication::focusChanged, &d->alive,
          [this](QWidget*, QWidget* now) { d->focusMoved(now); });
  d->measureFont();
}

Grid::~Grid() = default;

Grid::Private::Private(Grid* grid)
    : q(grid), halt(grid->viewport(), [this] {
        const CellAt cell = selection.current.row == 0 ? selection.besideLost(0) : selection.current;
        ensureVisible(cell);
        if (editor.widget) return editor.widget->geometry();
        return cell.row ? view.cellRect(cell.row, cell.column) : QRect();
      }) {}

Grid::Loading::Loading(Grid& grid) : grid_(grid) {
  if (grid_.d->loading++ == 0) grid_.d->failures = std::uncaught_exceptions();
}

Grid::Loading::~Loading() noexcept(false) {
  Private& d = *grid_.d;
  // When the loading fails the window isn't told: a second failure on the way would end the program.
  if (d.loading == 1 && std::uncaught_exceptions() > d.failures) d.leaveHidden();
  if (--d.loading > 0) return;
  d.askArrange(true);
  if (d.showsCurrentLater) d.ensureVisible(d.selection.current);
  d.leaveHidden();
}

// --- Columns --------------------------------------------------------------------------------------------

int Grid::Private::columnNumber(const Col& column) const {
  if (!column.key_.isEmpty()) return table.findColumn(column.key_);
  return column.number_ >= 1 && column.number_ <= table.columnCount() ? column.number_ : 0;
}

void Grid::setColumns(std::span<const Column> columns) {
  clear();
  d->table.setColumns(columns);
  d->askArrange(true);
}

int Grid::addColumn(const Column& column) {
  insertColumn(columnCount() + 1, column);
  return columnCount();
}

void Grid::insertColumn(int before, const Column& column) {
  before = std::clamp(before, 1, columnCount() + 1);
  closeEditor();
  d->table.insertColumn(before, column);
  d->history.forget();
  d->askArrange(true);
  if (currentColumn() >= before) d->moveTo({currentRow(), currentColumn() + 1});
}

void Grid::removeColumn(Col column) {
  const int number = d->columnNumber(column);
  if (number == 0) return;
  closeEditor();
  d->table.removeColumn(number);
  d->history.forget();
  d->askArrange(true);
  d->selection.stayInside();
  if (currentColumn() >= number)
    d->moveTo({currentRow(), std::min(std::max(currentColumn() - 1, 1), columnCount())});
}

int Grid::columnCount() const { return d->table.columnCount(); }
int Grid::column(const QString& key) const { return d->table.findColumn(key); }
const Column& Grid::columnAt(Col column) const { return d->table.column(d->columnNumber(column)); }

void Grid::changeColumn(Col column, const std::function<void(Column&)>& change) {
  const int number = d->columnNumber(column);
  if (number == 0) return;
  d->table.changeColumn(number, [&](ColumnData& changed) {
    const int width = changed.width;
    change(changed);
    changed.sized = changed.sized || changed.width != width;
  });
  d->askArrange(true);
  if (!d->silent()) d->leaveHidden();
}

void Grid::setColumnVisible(Col column, bool visible) {
  changeColumn(column, [visible](Column& changed) { changed.hidden = !visible; });
}

int Grid::visualColumn(Col column) const {
  const ColumnData& about = d->table.column(d->columnNumber(column));
  if (about.hidden) return 0;
  int shown = 0;
  for (int place = 1; place <= about.place; ++place) shown += d->table.isShownPlace(place);
  return shown;
}

void Grid::moveColumn(Col column, Col before) {
  const int number = d->columnNumber(column), next = d->columnNumber(before);
  if (number == 0 || number == next) return;
  closeEditor();
  d->table.moveColumn(number, next);
  d->askArrange(true);
}

QList<int> Grid::columnOrder() const { return {d->table.order().begin(), d->table.order().end()}; }

void Grid::setColumnOrder(const QList<int>& columns) {
  closeEditor();
  d->table.setOrder(columns);
  d->askArrange(true);
}

// --- Rows -----------------------------------------------------------------------------------------------

int Grid::rowCount() const { return d->table.rowCount(); }

void Grid::setRowCount(int rows) {
  rows = std::max(0, rows);
  if (rows < rowCount()) {
    closeEditor();
    while (rowCount() > rows) {
      d->forgetRow(rowCount());
      d->table.removeRow(rowCount());
    }
    d->askArrange(false);
    d->selection.stayInside();
    if (currentRow() > rows) d->moveTo(d->selection.shownBeside({rows, currentColumn()}));
    return;
  }
  while (rowCount() < rows) d->table.addRow();
  d->askArrange(false);
}

int Grid::addRow(const QString& key, qint64 id) {
  ui::stillWorking();
  if (!d->history.inAction()) d->history.forget();
  d->table.addRow(key, id);
  d->askArrange(false);
  return rowCount();
}

void Grid::insertRow(int before, const QString& key, qint64 id) {
  if (before > rowCount()) {
    addRow(key, id);
    return;
  }
  before = std::max(1, before);
  closeEditor();
  if (!d->history.inAction()) d->history.forget();
  d->selection.keepSure();
  d->table.insertRow(before, key, id);
  d->table.writable(before)->isNews = d->leavesByItself() && !d->history.inAction();
  d->followRows(before, 1);
}

void Grid::removeRow(int row) {
  if (!d->table.isRow(row)) return;
  closeEditor();
  const QList<int> others = d->selection.selectedBeside(row);
  const ui::Halt::Told told = d->halt.told();
  const int column = currentColumn();
  const bool isLost =
      currentRow() == row && d->leavesByItself() && !(d->selection.filled && d->table.isEmpty(row));
  const bool goes = isRowSelected(row) || currentRow() == row, isLast = goes && others.isEmpty();
  if (goes && !isLast) d->keepSelected(others);
  d->selection.keepSure();
  d->forgetRow(row);
  d->table.removeRow(row);
  if (d->leavesByItself() && !d->history.inAction()) d->selection.markBelow(row);
  if (isLast) d->selection.current = {};  // another row stands here now
  if (d->selection.lost && d->selection.lost->row == row) --d->selection.lost->row;
  d->followRows(row + 1, -1);
  if (isLast)
    isLost ? d->lose({row - 1, column})
           : d->moveTo(d->selection.shownBeside({std::min(row, rowCount()), column}));
  if (isLost) d->tellLost(told);
}

void Grid::swapRows(int a, int b) {
  if (a == b || !d->table.isRow(a) || !d->table.isRow(b)) return;
  closeEditor();
  d->table.swapRows(a, b);
  d->askArrange(false);
}

void Grid::clear() {
  closeEditor();
  d->leaveRows();
  d->table.takeRows();
  d->history.forget();
  d->selection.countPicked();
  d->askArrange(false);
  d->moveTo({});
}

void Grid::Private::forgetRow(int row) {
  selection.pick(row, false);
  Answer::rowGoes(table.row(row));
  history.forget();
}

Row* Grid::Private::rowToChange(int row) {
  Row* found = table.writable(row);
  if (found) history.keep(*found);
  return found;
}

QString Grid::rowKey(int row) const { return d->table.row(row).key; }

void Grid::setRowKey(int row, const QString& key) {
  if (rowKey(row) != key && d->rowToChange(row)) d->table.setKey(row, key);
}

int Grid::findRow(const QString& key, int from) const { return d->table.findRow(key, from); }

qint64 Grid::rowId(int row) const { return d->table.row(row).id; }

void Grid::setRowId(int row, qint64 id) {
  if (Row* changed = d->rowToChange(row)) changed->id = id;
}

bool Grid::isRowVisible(int row) const { return d->table.isShown(row); }
bool Grid::isRowHidden(int row) const { return d->table.row(row).hidden; }

void Grid::setRowVisible(int row, bool visible) {
  Row* changed = d->table.writable(row);
  if (!changed || changed->hidden == !visible) return;
  if (!d->history.inAction()) d->history.forget();  // nothing is taken back where nobody sees it
  changed->hidden = !visible;
  d->askArrange(false);
  if (!d->silent()) d->leaveHidden();
}

bool Grid::isRowLocked(int row) const { return d->table.row(row).locked; }

void Grid::setRowLocked(int row) {
  if (Row* changed = d->table.writable(row)) changed->locked = true;
  d->repaint();
}

void Grid::setRowColours(int row, QColor back, QColor fore) {
  if (Row* changed = d->rowToChange(row)) changed->lookFor().setColours(back, fore);
  d->repaint();
}

void Grid::setRowFont(int row, const QFont& font) {
  if (Row* changed = d->rowToChange(row)) changed->lookFor().font = font;
  d->askArrange(false);
}

void Grid::forgetChanges() {
  for (Row& row : d->table.rows()) row.overwritten.clear();
  d->history.forget();
}

bool Grid::isRowChanged(int row) const { return d->table.row(row).changed; }

void Grid::setRowChanged(int row, bool changed) {
  Row* marked = d->rowToChange(row);
  if (!marked) return;
  marked->changed = changed;
  if (!changed) marked->overwritten.clear();
}

void Grid::numberRows() {
  d->table.numberRows();
  d->repaint();
}

QList<int> Grid::rowsInOrder() const { return d->table.rowsInOrder(); }

// --- Outline --------------------------------------------------------------------------------------------

bool Grid::isRowAside(int row) const { return d->table.row(row).aside != Aside::No; }

void Grid::setRowAside(int row, Aside aside) {
  if (Row* found = d->table.writable(row)) found->aside = aside;
  d->repaint();
}

int Grid::rowLevel(int row) const { return d->table.row(row).level; }

void Grid::setRowLevel(int row, int level) {
  if (d->table.isRow(row)) d->table.setLevel(row, level);
  d->repaint();
}

bool Grid::isFolded(int row) const { return d->table.row(row).folded; }

void Grid::setFolded(int row, bool folded) {
  if (!d->table.isRow(row) || isFolded(row) == folded) return;
  d->table.setFolded(row, folded);
  d->askArrange(false);
  if (!d->silent()) d->leaveHidden();
  if (folded) return;
  Unfolded event(row);
  QCoreApplication::sendEvent(this, &event);
}

void Grid::sumIntoHeadings(Col column, int level) {
  const int number = d->columnNumber(column);
  if (number == 0) return;
  double sum = 0;
  for (int row = rowCount(); row >= 1; --row) {
    if (rowLevel(row) == level) {
      sum += sys::parseNumber(text(row, number)).value_or(0);
    } else if (rowLevel(row) < level) {
      if (sum != 0) setText(row, number, sys::formatNumber(sum, {}));
      sum = 0;
    }
  }
  d->repaint();
}

// --- The whole grid -------------------------------------------------------------------------------------

QString Grid::layoutName() const { return d->layoutName; }
void Grid::setLayoutName(const QString& name) { d->layoutName = name; }
QString Grid::printInfo() const { return d->printInfo; }
void Grid::setPrintInfo(const QString& info) { d->printInfo = info; }

}  // namespace grid
