#include "grid/grid.h"

#include "grid/private.h"
#include "widgets/progress.h"

namespace grid {
namespace {

/// The same for "MaHs", "MAHS" and "mahs".
size_t keyHash(QStringView key) {
  size_t hash = 17;
  for (const QChar letter : key) hash = hash * 31 + letter.toCaseFolded().unicode();
  return hash;
}

}  // namespace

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
        const CellAt cell = current.row == 0 ? besideLost(0) : current;
        ensureVisible(cell.row, cell.column);
        if (editor.widget) return editor.widget->geometry();
        return cell.row ? placeRect(cell.row, columns[cell.column - 1].place) : QRect();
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
  if (d.showsCurrentLater) d.ensureVisible(d.current.row, d.current.column);
  d.leaveHidden();
}

// --- Columns --------------------------------------------------------------------------------------------

int Grid::Private::columnNumber(const Col& column) const {
  if (!column.key_.isEmpty()) return q->column(column.key_);
  return column.number_ >= 1 && column.number_ <= columnCount() ? column.number_ : 0;
}

void Grid::Private::indexColumns() {
  for (int place = 1; place <= columnCount(); ++place) columns[order[place - 1] - 1].place = place;
  for (ColumnData& column : columns) column.keyHash = keyHash(column.key);
  askArrange(true);
}

void Grid::setColumns(std::span<const Column> columns) {
  clear();
  d->columns.clear();
  d->order.clear();
  for (const Column& column : columns) {
    d->columns.emplace_back(column);
    d->order.push_back(columnCount());
  }
  d->indexColumns();
}

int Grid::addColumn(const Column& column) {
  insertColumn(columnCount() + 1, column);
  return columnCount();
}

void Grid::insertColumn(int before, const Column& column) {
  before = std::clamp(before, 1, columnCount() + 1);
  closeEditor();
  const int place = before <= columnCount() ? d->columns[before - 1].place : columnCount() + 1;
  for (int& number : d->order) number += number >= before;
  d->order.insert(d->order.begin() + place - 1, before);
  d->columns.emplace(d->columns.begin() + before - 1, column);
  for (const auto& row : d->rows) row->insertColumn(before);
  d->history.forget();
  d->indexColumns();
  if (d->current.column >= before) d->moveTo(d->current.row, d->current.column + 1);
}

void Grid::removeColumn(Col column) {
  const int number = d->columnNumber(column);
  if (number == 0) return;
  closeEditor();
  std::erase(d->order, number);
  for (int& other : d->order) other -= other > number;
  d->columns.erase(d->columns.begin() + number - 1);
  for (const auto& row : d->rows) row->removeColumn(number);
  d->history.forget();
  d->indexColumns();
  if (d->current.column >= number)
    d->moveTo(d->current.row, std::min(std::max(d->current.column - 1, 1), columnCount()));
}

int Grid::columnCount() const { return d->columnCount(); }

int Grid::column(const QString& key) const {
  if (key.isEmpty()) return 0;
  const size_t hash = keyHash(key);
  for (const ColumnData& column : d->columns)
    if (column.keyHash == hash && column.key.compare(key, Qt::CaseInsensitive) == 0)
      return int(&column - d->columns.data()) + 1;
  return 0;
}

const Column& Grid::columnAt(Col column) const {
  static const Column none;
  const int number = d->columnNumber(column);
  return number ? d->columns[number - 1] : none;
}

void Grid::changeColumn(Col column, const std::function<void(Column&)>& change) {
  const int number = d->columnNumber(column);
  if (number == 0) return;
  const int width = d->columns[number - 1].width;
  change(d->columns[number - 1]);
  if (d->columns[number - 1].width != width) d->columns[number - 1].sized = true;
  d->indexColumns();
  if (!d->silent()) d->leaveHidden();
}

void Grid::setColumnVisible(Col column, bool visible) {
  changeColumn(column, [visible](Column& changed) { changed.hidden = !visible; });
}

int Grid::visualColumn(Col column) const {
  const int number = d->columnNumber(column);
  if (number == 0 || d->columns[number - 1].hidden) return 0;
  int shown = 0;
  for (int place = 1; place <= d->columns[number - 1].place; ++place)
    shown += !d->columnAtPlace(place).hidden;
  return shown;
}

void Grid::moveColumn(Col column, Col before) {
  const int number = d->columnNumber(column);
  const int next = d->columnNumber(before);
  if (number == 0 || number == next) return;
  closeEditor();
  std::erase(d->order, number);
  d->order.insert(next ? std::ranges::find(d->order, next) : d->order.end(), number);
  d->indexColumns();
}

QList<int> Grid::columnOrder() const { return {d->order.begin(), d->order.end()}; }

void Grid::setColumnOrder(const QList<int>& columns) {
  closeEditor();
  std::vector<int> places;
  for (const int column : columns) places.push_back(d->columns.at(column - 1).place);
  std::ranges::sort(places);
  for (size_t i = 0; i < places.size(); ++i) d->order[places[i] - 1] = columns[qsizetype(i)];
  d->indexColumns();
}

void Grid::setFrozen(int rows, int lastColumn) {
  d->frozenRows = std::max(0, rows);
  d->frozenColumns = std::max(0, lastColumn);
  d->askArrange(true);
}

// --- Rows -----------------------------------------------------------------------------------------------

int Grid::rowCount() const { return d->rowCount(); }

void Grid::setRowCount(int rows) {
  rows = std::max(0, rows);
  if (rows < rowCount()) {
    closeEditor();
    for (int row = rowCount(); row > rows; --row) d->forgetRow(*d->rows[row - 1]);
    d->rows.resize(rows);
    d->rowsMoved();
    if (d->current.row > rows) d->moveToShown({rows, d->current.column});
    return;
  }
  d->rows.reserve(rows);
  while (rowCount() < rows) d->rows.push_back(std::make_unique<Row>());
  d->askArrange(false);
}

int Grid::addRow(const QString& key, qint64 id) {
  ui::stillWorking();
  if (!d->history.inAction()) d->history.forget();
  auto row = std::make_unique<Row>();
  row->key = key;
  row->id = id;
  row->place = std::numeric_limits<int>::max();
  d->rows.push_back(std::move(row));
  d->foldsStale = d->foldsStale || d->foldedRows > 0;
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
  auto row = std::make_unique<Row>();
  row->key = key;
  row->id = id;
  row->place = before > 1 ? d->rows[before - 2]->place : 0;
  row->isNews = d->leavesByItself() && !d->history.inAction();
  d->keepSure();
  d->rows.insert(d->rows.begin() + before - 1, std::move(row));
  d->stretchSpans(before);
  d->followRows(before, 1);
}

void Grid::removeRow(int row) {
  if (!d->row(row)) return;
  closeEditor();
  const QList<int> others = d->selectedBeside(row);
  const ui::Halt::Told told = d->halt.told();
  const int column = d->current.column;
  const bool isLost = d->current.row == row && d->leavesByItself() && !(d->filled && d->isEmpty(row));
  const bool goes = isRowSelected(row) || d->current.row == row, isLast = goes && others.isEmpty();
  if (goes && !isLast) d->keepSelected(others);
  d->keepSure();
  d->shrinkSpans(row);
  d->forgetRow(*d->rows[row - 1]);
  d->rows.erase(d->rows.begin() + row - 1);
  if (d->leavesByItself() && !d->history.inAction()) d->tellBelow(row);
  if (isLast) d->current = {};  // another row stands here now
  if (d->lost && d->lost->row == row) --d->lost->row;
  d->followRows(row + 1, -1);
  if (isLast) isLost ? d->lose({row - 1, column}) : d->moveToShown({std::min(row, rowCount()), column});
  if (isLost) d->tellLost(told);
}

void Grid::swapRows(int a, int b) {
  if (a == b || !d->row(a) || !d->row(b)) return;
  closeEditor();
  std::swap(d->rows[a - 1], d->rows[b - 1]);
  d->sorted = false;
  d->dropTornSpans();
  d->rowsMoved();
}

void Grid::clear() {
  closeEditor();
  d->leaveRows();
  d->rows.clear();
  d->history.forget();
  d->levelledRows = d->foldedRows = d->selectedSingly = 0;
  d->anyTallSpan = d->sorted = false;
  d->rowsMoved();
  d->moveTo(0, 0);
}

void Grid::Private::forgetRow(const Row& row) {
  levelledRows -= row.level != 0;
  foldedRows -= row.folded;
  selectedSingly -= row.selected;
  Answer::rowGoes(row);
  history.forget();
}

void Grid::Private::followRows(int from, int steps) {
  const int before = current.row;
  for (int* row : rowNumbers())
    if (*row >= from) *row += steps;
  rowsMoved();
  if (current.row != before && !silent()) tellCurrent();
}

void Grid::Private::rowsMoved() {
  corner.row = std::min(corner.row, rowCount());
  rowsByKey.clear();
  rowsIndexed = 0;
  foldsStale = foldedRows > 0;
  askArrange(false);
}

QString Grid::rowKey(int row) const { return d->row(row) ? d->row(row)->key : QString(); }

void Grid::setRowKey(int row, const QString& key) {
  Row* changed = d->row(row);
  if (!changed || changed->key == key) return;
  d->history.keep(*changed);
  changed->key = key;
  if (row <= d->rowsIndexed) {
    d->rowsByKey.clear();
    d->rowsIndexed = 0;
  }
}

int Grid::findRow(const QString& key, int from) const {
  if (key.isEmpty()) return 0;
  // The index grows with the rows, so that finding while filling stays quick.
  for (; d->rowsIndexed < rowCount(); ++d->rowsIndexed) {
    const QString& next = d->rows[d->rowsIndexed]->key;
    if (!d->rowsByKey.contains(next)) d->rowsByKey.insert(next, d->rowsIndexed + 1);
  }
  const int first = d->rowsByKey.value(key);
  if (first == 0 || first >= from) return first;
  for (int row = from; row <= rowCount(); ++row)
    if (d->rows[row - 1]->key == key) return row;
  return 0;
}

qint64 Grid::rowId(int row) const { return d->row(row) ? d->row(row)->id : 0; }

void Grid::setRowId(int row, qint64 id) {
  Row* changed = d->row(row);
  if (!changed) return;
  d->history.keep(*changed);
  changed->id = id;
}

bool Grid::isRowVisible(int row) const { return d->isShown(row); }

bool Grid::isRowHidden(int row) const { return d->row(row) && d->row(row)->hidden; }

void Grid::setRowVisible(int row, bool visible) {
  Row* changed = d->row(row);
  if (!changed || changed->hidden == !visible) return;
  if (!d->history.inAction()) d->history.forget();  // nothing is taken back where nobody sees it
  changed->hidden = !visible;
  d->askArrange(false);
  if (!d->silent()) d->leaveHidden();
}

bool Grid::isRowLocked(int row) const { return d->row(row) && d->row(row)->locked; }

int Grid::rowHeight(int row) const { return d->row(row) ? d->unscaled(d->heightOf(*d->row(row))) : 0; }

void Grid::setRowHeight(int row, int pixels) {
  if (Row* changed = d->row(row)) changed->height = std::max(0, pixels);
  d->askArrange(false);
}

void Grid::setRowLocked(int row) {
  if (Row* changed = d->row(row)) changed->locked = true;
  d->repaint();
}

void Grid::setRowColours(int row, QColor back, QColor fore) {
  Row* changed = d->row(row);
  if (!changed) return;
  d->history.keep(*changed);
  changed->lookFor().setColours(back, fore);
  d->repaint();
}

void Grid::setRowFont(int row, const QFont& font) {
  Row* changed = d->row(row);
  if (!changed) return;
  d->history.keep(*changed);
  changed->lookFor().font = font;
  d->askArrange(false);
}

void Grid::forgetChanges() {
  for (const auto& row : d->rows) row->overwritten.clear();
  d->history.forget();
}

bool Grid::isRowChanged(int row) const { return d->row(row) && d->row(row)->changed; }

void Grid::setRowChanged(int row, bool changed) {
  Row* marked = d->row(row);
  if (!marked) return;
  d->history.keep(*marked);
  marked->changed = changed;
  if (!changed) marked->overwritten.clear();
}

void Grid::numberRows() {
  const auto column =
      std::ranges::find(d->columns, Cell::RowNumber, [](const Column& candidate) { return candidate.kind; });
  if (column == d->columns.end()) return;
  const int number = int(column - d->columns.begin()) + 1;
  int count = 0;
  for (const auto& row : d->rows)
    row->setText(number, row->hidden ? QString() : QString::number(++count), columnCount());
  d->repaint();
}

// --- The whole grid -------------------------------------------------------------------------------------

QString Grid::layoutName() const { return d->layoutName; }
void Grid::setLayoutName(const QString& name) { d->layoutName = name; }
QString Grid::printInfo() const { return d->printInfo; }
void Grid::setPrintInfo(const QString& info) { d->printInfo = info; }
QString Grid::title() const { return d->title; }

void Grid::setTitle(const QString& title) {
  d->title = title;
  d->askArrange(true);
}

}  // namespace grid
