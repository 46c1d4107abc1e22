#include "grid/private.h"

// Each row holds its own piece of every merged cell that crosses it, so that rows can be moved with what
// belongs to them and painting looks only at the rows it shows.

namespace grid {

const Span* Grid::Private::spanAt(const Row& row, int place) const {
  for (const Span& span : row.spans) {
    const int first = columns[span.left - 1].place;
    if (place >= first && place < first + span.columns) return &span;
  }
  return nullptr;
}

Grid::Private::CellAt Grid::Private::anchorOf(int row, int column) const {
  const Row* found = this->row(row);
  if (!found || column == 0 || found->spans.empty()) return {row, column};
  const Span* span = spanAt(*found, columns[column - 1].place);
  return span ? CellAt{row - span->above, span->left} : CellAt{row, column};
}

void Grid::Private::setSpan(int top, int rows, const Span& shape) {
  for (int above = 0; above < rows; ++above) {
    std::vector<Span>& spans = this->rows[top + above - 1]->spans;
    std::erase_if(spans, [&](const Span& span) { return span.left == shape.left; });
    if (rows * shape.columns > 1) spans.push_back({shape.left, shape.columns, rows, above});
  }
}

void Grid::merge(int row, Col column, int rows, int columns) {
  const int number = d->columnNumber(column);
  if (!d->row(row) || number == 0) return;
  const int place = d->columns[number - 1].place;
  rows = std::clamp(rows, 1, rowCount() - row + 1);
  columns = std::clamp(columns, 1, columnCount() - place + 1);
  for (int r = row; r < row + rows; ++r)
    for (int p = place; p < place + columns; ++p)
      if (const Span* old = d->spanAt(*d->rows[r - 1], p)) {
        const Span gone = *old;
        d->setSpan(r - gone.above, gone.rows, {gone.left, 0});
      }
  d->setSpan(row, rows, {number, columns});
  d->anyTallSpan = d->anyTallSpan || rows > 1;
  d->repaint();
}

QSize Grid::spanAt(int row, Col column) const {
  const int number = d->columnNumber(column);
  const Row* found = d->row(row);
  if (!found || number == 0) return {};
  const Span* span = d->spanAt(*found, d->columns[number - 1].place);
  if (!span) return {1, 1};
  return span->above == 0 && span->left == number ? QSize(span->columns, span->rows) : QSize(0, 0);
}

void Grid::Private::stretchSpans(int newRow) {
  if (!anyTallSpan || newRow >= rowCount()) return;
  for (const Span& span : std::vector(rows[newRow]->spans))  // of the row that stood here before
    if (span.above > 0) setSpan(newRow - span.above, span.rows + 1, span);
}

void Grid::Private::shrinkSpans(int goingRow) {
  if (!anyTallSpan) return;
  for (const Span& span : std::vector(rows[goingRow - 1]->spans)) {
    if (span.rows == 1) continue;
    const int top = goingRow - span.above;
    // The rows below move up: what is left is written where it stands now, without the one that goes.
    for (int above = 0, kept = 0; above < span.rows; ++above) {
      if (top + above == goingRow) continue;
      for (Span& piece : rows[top + above - 1]->spans)
        if (piece.left == span.left) piece = {span.left, span.columns, span.rows - 1, kept};
      ++kept;
    }
  }
}

void Grid::Private::dropTornSpans() {
  if (!anyTallSpan) return;
  const auto fits = [this](int row, const Span& span) {
    const int top = row - span.above;
    if (top < 1 || top + span.rows - 1 > rowCount()) return false;
    for (int above = 0; above < span.rows; ++above) {
      const bool found = std::ranges::any_of(rows[top + above - 1]->spans, [&](const Span& piece) {
        return piece.left == span.left && piece.columns == span.columns && piece.rows == span.rows &&
               piece.above == above;
      });
      if (!found) return false;
    }
    return true;
  };
  std::vector<std::pair<int, int>> torn;  // row, left column
  for (int row = 1; row <= rowCount(); ++row)
    for (const Span& span : rows[row - 1]->spans)
      if (span.rows > 1 && !fits(row, span)) torn.emplace_back(row, span.left);
  for (const auto& [row, left] : torn)
    std::erase_if(rows[row - 1]->spans, [left = left](const Span& span) { return span.left == left; });
}

}  // namespace grid
