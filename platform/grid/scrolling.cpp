#include <QEvent>
#include <QScrollBar>

#include "grid/private.h"

// What is seen of the list, and when it is drawn anew.

namespace grid {

void Grid::Private::measureFont() {
  view.setFont(q->font());
  askArrange(true);
}

void Grid::Private::repaint() {
  if (silent() || repaintAsked) return;
  repaintAsked = true;
  q->viewport()->update();
}

void Grid::Private::askArrange(bool columnsToo) {
  view.outdate(columnsToo);
  if (silent()) return;
  repaint();
  if (arrangeAsked) return;
  arrangeAsked = true;
  QCoreApplication::postEvent(q, new QEvent(QEvent::LayoutRequest));
}

void Grid::Private::arrange() {
  const auto before = std::pair(view.down.frozen, view.across.frozen);
  if (!view.arrange(q->viewport()->size())) return;
  q->updateMicroFocus(Qt::ImEnabled);  // the current cell may be of another kind now
  const auto update = [](QScrollBar* bar, Axis& axis, int viewLength, int step) {
    bar->setRange(0, axis.scrollLimit(viewLength));
    bar->setPageStep(std::max(1, viewLength - axis.origin - axis.frozenLength()));
    bar->setSingleStep(step);
    axis.scroll = bar->value();
  };
  update(q->verticalScrollBar(), view.down, q->viewport()->height(), view.plainRowHeight());
  update(q->horizontalScrollBar(), view.across, q->viewport()->width(), view.scaled(30));
  // What had scrolled along and now stays in place may lie over the current cell.
  if (before != std::pair(view.down.frozen, view.across.frozen)) ensureVisible(selection.current);
}

void Grid::Private::ensureVisible(CellAt cell) {
  showsCurrentLater = silent();
  if (silent() || !table.isCell(cell.row, cell.column)) return;
  arrange();
  // A bar that is just being moved is ahead of its axis.
  const auto show = [](QScrollBar* bar, const Axis& axis, int item, int viewLength) {
    if (const auto scroll = axis.scrollFor(item, viewLength)) bar->setValue(*scroll);
  };
  show(q->verticalScrollBar(), view.down, cell.row, q->viewport()->height());
  show(q->horizontalScrollBar(), view.across, table.column(cell.column).place, q->viewport()->width());
}

QRect Grid::cellRect(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->table.isCell(row, number)) return {};
  d->arrange();
  return d->view.cellRect(row, number);
}

QRect Grid::headerRect(Col column) const {
  const int number = d->columnNumber(column);
  if (number == 0) return {};
  d->arrange();
  return d->view.captionRect(number);
}

int Grid::headerHeight() const {
  d->arrange();
  return d->view.unscaled(d->view.down.origin - d->view.titleBottom());
}

void Grid::setHeaderHeight(int pixels) {
  d->view.headerHeight = std::max(0, pixels);
  d->askArrange(true);
}

void Grid::setVerticalLines(bool drawn) {
  d->view.verticalLines = drawn;
  d->repaint();
}
bool Grid::hasVerticalLines() const { return d->view.verticalLines; }

void Grid::setHeaderColour(const QColor& colour) {
  d->view.headerColour = colour;
  d->repaint();
}

QString Grid::title() const { return d->view.title; }

void Grid::setTitle(const QString& title) {
  d->view.title = title;
  d->askArrange(true);
}

void Grid::setFrozen(int rows, int lastColumn) {
  d->view.frozenRows = std::max(0, rows);
  d->view.frozenColumns = std::max(0, lastColumn);
  d->askArrange(true);
}

// --- Widths and heights ---------------------------------------------------------------------------------

void Grid::Private::setWidth(int column, int width) {
  table.changeColumn(column, [width](ColumnData& changed) {
    changed.width = std::clamp(width, 4, 2000);
    changed.sized = true;
  });
  askArrange(true);
  if (!silent()) emit q->columnResized(column);
}

void Grid::fitColumn(Col column) {
  if (const int number = d->columnNumber(column))
    d->setWidth(number, d->view.unscaled(d->view.widthForAll(number)) + 1);
}

void Grid::showWhole(const QStringList& keys) {
  d->view.wholeColumns = keys;
  d->askArrange(true);
  // The columns stay where they are under typing hands, unless a longer name has come.
  connect(this, &Grid::changesFinished, this, [this] {
    if (!d->view.hasStaleColumns() && d->view.isWholeCut()) d->askArrange(true);
  });
}

int Grid::shownWidth(Col column) const { return d->view.unscaled(headerRect(column).width()); }

void Grid::fitWords(int row, Col column) {
  const QFontMetrics metrics(cellFont(row, column));
  const int longest =
      metrics.boundingRect(QRect(0, 0, 1, 100000), Qt::TextWordWrap, text(row, column)).width();
  if (const int needed = d->view.unscaled(longest) + 2 * View::kTextPadding + 2;
      needed > columnAt(column).width)
    changeColumn(column, [needed](Column& wider) { wider.width = needed; });
}

int Grid::rowHeight(int row) const { return d->view.unscaled(d->view.rowHeight(row)); }

void Grid::setRowHeight(int row, int pixels) {
  if (Row* changed = d->table.writable(row)) changed->height = std::max(0, pixels);
  d->askArrange(false);
}

void Grid::fitRow(int row) {
  if (!d->table.isRow(row)) return;
  if (d->view.hasStaleColumns())
    d->arrange();  // where the rows stand doesn't matter: many are fitted in turn
  setRowHeight(row, d->view.unscaled(d->view.heightFor(row)));
}

// --- Events ---------------------------------------------------------------------------------------------

void Grid::changeEvent(QEvent* event) {
  QAbstractScrollArea::changeEvent(event);
  if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange) d->measureFont();
  if (event->type() == QEvent::PaletteChange || event->type() == QEvent::EnabledChange) d->repaint();
}

void Grid::resizeEvent(QResizeEvent*) {
  d->view.outdate(true);
  d->arrange();
  if (!d->seen) d->showBegin();
}

void Grid::showEvent(QShowEvent* event) {
  QAbstractScrollArea::showEvent(event);
  if (!d->seen) d->showBegin();
}

/// What was scrolled before the list had its room stands anywhere.
void Grid::Private::showBegin() {
  q->verticalScrollBar()->setValue(0);
  q->horizontalScrollBar()->setValue(0);
  ensureVisible(selection.current);
}

void Grid::scrollContentsBy(int, int) {
  if (!d->halt.isOn()) d->closeEditor(Private::Close::TakeOrStay);
  d->view.down.scroll = verticalScrollBar()->value();
  d->view.across.scroll = horizontalScrollBar()->value();
  if (d->editor.widget) d->layEditor();
  d->repaint();
}

QSize Grid::sizeHint() const { return {d->view.scaled(600), d->view.scaled(300)}; }

}  // namespace grid
