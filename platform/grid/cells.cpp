#include "grid/private.h"
#include "system/numberformat.h"

namespace grid {

/// Runs `change` on the row and column number of an existing cell and has it painted. Where a window writes
/// something else outside of an action, what the user did before can't be taken back any more. Running
/// numbers may change: a list that was only sorted gets new ones.
template <class Change>
void Grid::Private::changeCell(int row, const Col& column, Change change) {
  const int number = columnNumber(column);
  Row* changed = table.writable(row);
  if (!changed || number == 0) return;
  history.keep(*changed);
  const auto content = [&] {
    return std::tuple(changed->text(number), changed->code(number), q->number(row, number));
  };
  const bool isCount = table.column(number).kind == Cell::RowNumber;
  const auto before = history.endsByWriting() && !isCount ? std::optional(content()) : std::nullopt;
  change(*changed, number);
  if (before && *before != content()) history.forget();
  repaint();
}

// --- Texts, and what lies behind them -------------------------------------------------------------------

QString Grid::text(int row, Col column) const { return d->table.row(row).text(d->columnNumber(column)); }

/// What the window writes.
void Grid::Private::show(Row& row, int column, const QString& text) {
  Answer::windowWrites(row, column);
  if (!history.inAction())
    std::erase_if(row.overwritten, [column](const Overwritten& cell) { return cell.column == column; });
  row.setText(column, text, table.columnCount());
}

void Grid::setText(int row, Col column, const QString& text) {
  d->changeCell(row, column, [&](Row& changed, int number) { d->show(changed, number, text); });
}

std::optional<QString> Grid::textBefore(int row, Col column) const {
  const Overwritten* before = d->table.row(row).before(d->columnNumber(column));
  return before ? std::optional(before->text.toString()) : std::nullopt;
}

quint64 Grid::actionAt(int row, Col column) const {
  const Overwritten* before = d->table.row(row).before(d->columnNumber(column));
  return before ? before->action : 0;
}

QList<int> Grid::retypedColumns(int row) const {
  QList<int> columns;
  const Row& here = d->table.row(row);
  for (const auto& [column, text, code, action] : here.overwritten)
    if (d->table.column(column).kind != Cell::Check && hasValue(row, column, text.toString()) &&
        code.toString() == here.code(column))
      columns += column;
  return columns;
}

QString Grid::shownText(int row, Col column) const {
  return d->table.shownText(row, d->columnNumber(column));
}

QString Grid::code(int row, Col column) const { return d->table.row(row).code(d->columnNumber(column)); }

void Grid::setCode(int row, Col column, const QString& code) {
  d->changeCell(row, column, [&](Row& changed, int number) {
    if (!code.isEmpty() || changed.extra(number)) changed.extraFor(number).code = CellText(code);
  });
}

double Grid::number(int row, Col column) const {
  const CellExtra* extra = d->table.row(row).extra(d->columnNumber(column));
  if (extra && extra->hasNumber) return extra->number;
  return sys::parseNumber(text(row, column)).value_or(0);
}

void Grid::setNumber(int row, Col column, double number) {
  d->changeCell(row, column, [&](Row& changed, int at) {
    if (d->table.column(at).kind == Cell::Number) {
      d->show(changed, at, sys::formatNumber(number, {}));
    } else {
      CellExtra& extra = changed.extraFor(at);
      extra.number = number;
      extra.hasNumber = true;
    }
  });
}

void Grid::setCell(int row, Col column, const QString& text, const QString& code) {
  const int number = d->columnNumber(column);
  setText(row, number, text);
  setCode(row, number, code);
}

// --- Looks ----------------------------------------------------------------------------------------------

QString Grid::note(int row, Col column) const {
  const CellLook* look = d->table.row(row).cellLook(d->columnNumber(column));
  return look ? look->note : QString();
}

void Grid::setNote(int row, Col column, const QString& note) {
  d->changeCell(row, column, [&](Row& changed, int number) {
    if (!note.isEmpty() || changed.cellLook(number)) changed.cellLookFor(number).note = note;
  });
}

void Grid::setCellBar(int row, Col column, double share, QColor colour) {
  d->changeCell(row, column, [&](Row& changed, int number) {
    CellLook& look = changed.cellLookFor(number);
    look.bar = float(std::clamp(share, 0.0, 1.0));
    look.barColour = colour.rgb();
  });
}

QString Grid::secondLine(int row, Col column) const {
  const CellLook* look = d->table.row(row).cellLook(d->columnNumber(column));
  return look ? look->secondLine : QString();
}

void Grid::setSecondLine(int row, Col column, const QString& text) {
  d->changeCell(row, column, [&](Row& changed, int number) {
    if (text.isEmpty() && !changed.cellLook(number)) return;
    changed.cellLookFor(number).secondLine = text;
    if (text.isEmpty() || changed.twoLines) return;
    changed.twoLines = true;
    d->askArrange(false);
  });
}

void Grid::setCellColours(int row, Col column, QColor back, QColor fore) {
  d->changeCell(row, column,
                [&](Row& changed, int number) { changed.cellLookFor(number).setColours(back, fore); });
}

QColor Grid::cellBack(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->table.isCell(row, number)) return {};
  return d->table.colour(row, number, &Look::back, &Column::back).value_or(palette().color(QPalette::Base));
}

QColor Grid::cellFore(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->table.isCell(row, number)) return {};
  return d->table.colour(row, number, &Look::fore, &Column::fore).value_or(palette().color(QPalette::Text));
}

void Grid::setCellFont(int row, Col column, const QFont& font) {
  d->changeCell(row, column, [&](Row& changed, int number) { changed.cellLookFor(number).font = font; });
}

QFont Grid::cellFont(int row, Col column) const { return d->view.font(row, d->columnNumber(column)); }

void Grid::setCellAlign(int row, Col column, Align align) {
  d->changeCell(row, column, [&](Row& changed, int number) { changed.cellLookFor(number).align = align; });
}

Align Grid::cellAlign(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->table.isCell(row, number)) return Align::Left;
  const Qt::Alignment shown = d->table.alignment(row, number);
  return shown == Qt::AlignRight ? Align::Right : shown == Qt::AlignHCenter ? Align::Centre : Align::Left;
}

void Grid::setCellLocked(int row, Col column, bool locked) {
  d->changeCell(row, column, [&](Row& changed, int number) { changed.cellLookFor(number).locked = locked; });
}

bool Grid::isCellLocked(int row, Col column) const {
  return d->table.isCellLocked(row, d->columnNumber(column));
}

Border Grid::border(int row, Col column, Qt::Edge edge) const {
  const CellLook* look = d->table.row(row).cellLook(d->columnNumber(column));
  return look ? look->borders[edgeIndex(edge)] : Border::None;
}

void Grid::setBorder(int row, Col column, Qt::Edges edges, Border border) {
  d->changeCell(row, column, [&](Row& changed, int number) {
    CellLook& look = changed.cellLookFor(number);
    for (const Qt::Edge edge : kEdges)
      if (edges & edge) look.borders[edgeIndex(edge)] = border;
  });
}

// --- Merged ---------------------------------------------------------------------------------------------

void Grid::merge(int row, Col column, int rows, int columns) {
  const int number = d->columnNumber(column);
  if (!d->table.isCell(row, number)) return;
  d->table.merge(row, number, rows, columns);
  d->repaint();
}

QSize Grid::spanAt(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->table.isCell(row, number)) return {};
  const Span* span = d->table.spanAt(row, d->table.column(number).place);
  if (!span) return {1, 1};
  return span->above == 0 && span->left == number ? QSize(span->columns, span->rows) : QSize(0, 0);
}

}  // namespace grid
