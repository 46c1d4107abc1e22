#include <QCoreApplication>

#include "grid/private.h"
#include "grid/unfolding.h"
#include "system/numberformat.h"

namespace grid {

int Grid::rowLevel(int row) const { return d->row(row) ? d->row(row)->level : 0; }

void Grid::setRowAside(int row, Aside aside) {
  if (Row* found = d->row(row)) found->aside = aside;
  d->repaint();
}

bool Grid::isRowAside(int row) const { return d->row(row) && d->row(row)->aside != Aside::No; }

void Grid::setRowLevel(int row, int level) {
  Row* changed = d->row(row);
  if (!changed || changed->level == level) return;
  d->levelledRows += int(level != 0) - int(changed->level != 0);
  changed->level = level;
  d->foldsStale = d->foldedRows > 0;
  d->repaint();
}

bool Grid::isFolded(int row) const { return d->row(row) && d->row(row)->folded; }

void Grid::setFolded(int row, bool folded) {
  Row* heading = d->row(row);
  if (!heading || heading->folded == folded) return;
  heading->folded = folded;
  d->foldedRows += folded ? 1 : -1;
  d->foldsStale = true;
  d->askArrange(false);
  if (!d->silent()) d->leaveHidden();
  if (folded) return;
  Unfolded event(row);
  QCoreApplication::sendEvent(this, &event);
}

bool Grid::Private::isHeading(int row) const {
  return row < rowCount() && rows[row]->level > rows[row - 1]->level;
}

void Grid::Private::updateFolds() const {
  if (!std::exchange(foldsStale, false)) return;
  int foldedLevel = std::numeric_limits<int>::max();  // of the outermost folded heading above
  for (const auto& row : rows) {
    row->underFold = row->level > foldedLevel;
    if (!row->underFold) foldedLevel = row->folded ? row->level : std::numeric_limits<int>::max();
  }
}

int Grid::Private::outlinePlace() const {
  for (int place = 1; place <= columnCount(); ++place) {
    const Column& column = columnAtPlace(place);
    if (!column.hidden && column.kind != Cell::RowNumber && column.kind != Cell::Check) return place;
  }
  return 0;
}

QRect Grid::Private::foldMark(int row, const QRect& cell) const {
  const int depth = std::clamp(rows[row - 1]->level / Level::Group1, 0, 8);
  return {cell.left() + scaled(2) + depth * scaled(12), cell.top(), scaled(14), cell.height()};
}

void Grid::sumIntoHeadings(Col column, int level) {
  const int number = d->columnNumber(column);
  if (number == 0) return;
  double sum = 0;
  for (int row = rowCount(); row >= 1; --row) {
    Row& here = *d->rows[row - 1];
    if (here.level == level) {
      sum += sys::parseNumber(here.text(number)).value_or(0);
    } else if (here.level < level) {
      if (sum != 0) setText(row, number, sys::formatNumber(sum, {}));
      sum = 0;
    }
  }
  d->repaint();
}

}  // namespace grid
