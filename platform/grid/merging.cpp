#include "grid/table.h"

// Each row holds its own piece of every merged cell that crosses it, so that rows can be moved with what
// belongs to them and painting looks only at the rows it shows.

namespace grid {

const Span* Table::spanAt(int row, int place) const {
  for (const Span& span : this->row(row).spans) {
    const int first = column(span.left).place;
    if (place >= first && place < first + span.columns) return &span;
  }
  return nullptr;
}

CellAt Table::anchorOf(CellAt cell) const {
  const Span* span = spanAt(cell.row, column(cell.column).place);
  return span ? CellAt{cell.row - span->above, span->left} : cell;
}

void Table::setSpan(int top, int rows, const Span& shape) {
  for (int above = 0; above < rows; ++above) {
    std::vector<Span>& spans = rows_[top + above - 1]->spans;
    std::erase_if(spans, [&](const Span& span) { return span.left == shape.left; });
    if (rows * shape.columns > 1) spans.push_back({shape.left, shape.columns, rows, above});
  }
}

void Table::merge(int row, int column, int rows, int columns) {
  const int place = this->column(column).place;
  rows = std::clamp(rows, 1, rowCount() - row + 1);
  columns = std::clamp(columns, 1, columnCount() - place + 1);
  for (int r = row; r < row + rows; ++r)
    for (int p = place; p < place + columns; ++p)
      if (const Span* old = spanAt(r, p)) {
        const Span gone = *old;
        setSpan(r - gone.above, gone.rows, {gone.left, 0});
      }
  setSpan(row, rows, {column, columns});
  anyTallSpan_ = anyTallSpan_ || rows > 1;
}

void Table::stretchSpans(int newRow) {
  if (!anyTallSpan_ || newRow >= rowCount()) return;
  for (const Span& span : std::vector(rows_[newRow]->spans))  // of the row that stood here before
    if (span.above > 0) setSpan(newRow - span.above, span.rows + 1, span);
}

void Table::shrinkSpans(int goingRow) {
  if (!anyTallSpan_) return;
  for (const Span& span : std::vector(rows_[goingRow - 1]->spans)) {
    if (span.rows == 1) continue;
    const int top = goingRow - span.above;
    // The rows below move up: what is left is written where it stands now, without the one that goes.
    for (int above = 0, kept = 0; above < span.rows; ++above) {
      if (top + above == goingRow) continue;
      for (Span& piece : rows_[top + above - 1]->spans)
        if (piece.left == span.left) piece = {span.left, span.columns, span.rows - 1, kept};
      ++kept;
    }
  }
}

void Table::dropTornSpans() {
  if (!anyTallSpan_) return;
  const auto fits = [this](int row, const Span& span) {
    const int top = row - span.above;
    if (top < 1 || top + span.rows - 1 > rowCount()) return false;
    for (int above = 0; above < span.rows; ++above) {
      const bool found = std::ranges::any_of(rows_[top + above - 1]->spans, [&](const Span& piece) {
        return piece.left == span.left && piece.columns == span.columns && piece.rows == span.rows &&
               piece.above == above;
      });
      if (!found) return false;
    }
    return true;
  };
  std::vector<std::pair<int, int>> torn;  // row, left column
  for (int row = 1; row <= rowCount(); ++row)
    for (const Span& span : rows_[row - 1]->spans)
      if (span.rows > 1 && !fits(row, span)) torn.emplace_back(row, span.left);
  for (const auto& [row, left] : torn)
    std::erase_if(rows_[row - 1]->spans, [left = left](const Span& span) { return span.left == left; });
}

}  // namespace grid
