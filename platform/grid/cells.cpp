#include "grid/forms.h"
#include "grid/private.h"
#include "system/numberformat.h"

namespace grid {

/// Runs `change` on the row and column number of an existing cell and has it painted. Where a window writes
/// something else outside of an action, what the user did before can't be taken back any more.
template <class Change>
void Grid::Private::changeCell(int row, const Col& column, Change change) {
  const int number = columnNumber(column);
  Row* changed = this->row(row);
  if (!changed || number == 0) return;
  history.keep(*changed);
  const auto content = [&] {
    return std::tuple(changed->text(number), q->code(row, number), q->number(row, number));
  };
  const auto before = history.endsByWriting() ? std::optional(content()) : std::nullopt;
  change(*changed, number);
  if (before && *before != content()) history.forget();
  repaint();
}

const CellExtra* Grid::Private::extra(int row, const Col& column) const {
  const Row* found = this->row(row);
  if (!found || found->extras.empty()) return nullptr;
  return found->extra(columnNumber(column));
}

const CellLook* Grid::Private::look(int row, const Col& column) const {
  const CellExtra* found = extra(row, column);
  return found ? found->look.get() : nullptr;
}

QString Grid::text(int row, Col column) const {
  const Row* found = d->row(row);
  const int number = d->columnNumber(column);
  return found && number ? found->text(number) : QString();
}

/// What the window writes.
void Grid::Private::show(Row& row, int column, const QString& text) {
  Answer::windowWrites(row, column);
  if (!history.inAction())
    std::erase_if(row.overwritten, [column](const Overwritten& cell) { return cell.column == column; });
  row.setText(column, text, columnCount());
}

void Grid::setText(int row, Col column, const QString& text) {
  d->changeCell(row, column, [&](Row& changed, int number) { d->show(changed, number, text); });
}

std::optional<QString> Grid::textBefore(int row, Col column) const {
  const Row* found = d->row(row);
  const Overwritten* before = found ? found->before(d->columnNumber(column)) : nullptr;
  return before ? std::optional(before->text.toString()) : std::nullopt;
}

quint64 Grid::actionAt(int row, Col column) const {
  const Row* found = d->row(row);
  const Overwritten* before = found ? found->before(d->columnNumber(column)) : nullptr;
  return before ? before->action : 0;
}

QList<int> Grid::retypedColumns(int row) const {
  QList<int> columns;
  if (const Row* found = d->row(row))
    for (const auto& [column, text, code, action] : found->overwritten)
      if (d->columns[column - 1].kind != Cell::Check && hasValue(row, column, text.toString()) &&
          code.toString() == found->code(column))
        columns += column;
  return columns;
}

QString Grid::shownText(int row, Col column) const {
  const int number = d->columnNumber(column);
  return d->row(row) && number ? d->shownText(*d->row(row), number) : QString();
}

QString Grid::Private::shownText(const Row& row, int column) const {
  return asShown(columns[column - 1], row.text(column));
}

QString Grid::code(int row, Col column) const {
  const CellExtra* extra = d->extra(row, column);
  return extra ? extra->code.toString() : QString();
}

void Grid::setCode(int row, Col column, const QString& code) {
  d->changeCell(row, column, [&](Row& changed, int number) {
    if (!code.isEmpty() || changed.extra(number)) changed.extraFor(number).code = CellText(code);
  });
}

double Grid::number(int row, Col column) const {
  const CellExtra* extra = d->extra(row, column);
  if (extra && extra->hasNumber) return extra->number;
  return sys::parseNumber(text(row, column)).value_or(0);
}

void Grid::setNumber(int row, Col column, double number) {
  d->changeCell(row, column, [&](Row& changed, int at) {
    if (d->columns[at - 1].kind == Cell::Number) {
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

QString Grid::note(int row, Col column) const {
  const CellLook* look = d->look(row, column);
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
  const CellLook* look = d->look(row, column);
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
  if (!d->row(row) || number == 0) return {};
  return d->ownColour(*d->row(row), number, &Look::back, &Column::back)
      .value_or(palette().color(QPalette::Base));
}

QColor Grid::cellFore(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->row(row) || number == 0) return {};
  return d->ownColour(*d->row(row), number, &Look::fore, &Column::fore)
      .value_or(palette().color(QPalette::Text));
}

std::optional<QColor> Grid::Private::ownColour(const Row& row, int column, std::optional<QRgb> Look::*part,
                                               QColor Column::*ofColumn) const {
  const CellLook* look = row.cellLook(column);
  if (look && look->*part) return QColor::fromRgb(*(look->*part));
  if (row.look && (*row.look).*part) return QColor::fromRgb(*((*row.look).*part));
  const QColor& colour = columns[column - 1].*ofColumn;
  return colour.isValid() ? std::optional(colour) : std::nullopt;
}

void Grid::setCellFont(int row, Col column, const QFont& font) {
  d->changeCell(row, column, [&](Row& changed, int number) { changed.cellLookFor(number).font = font; });
}

QFont Grid::cellFont(int row, Col column) const {
  const int number = d->columnNumber(column);
  return d->row(row) && number ? d->fontOf(*d->row(row), number) : font();
}

const QFont& Grid::Private::fontOf(const Row& row, int column) const {
  const CellLook* look = row.cellLook(column);
  if (look && look->font) return *look->font;
  if (row.look && row.look->font) return *row.look->font;
  return q->font();
}

void Grid::setCellAlign(int row, Col column, Align align) {
  d->changeCell(row, column, [&](Row& changed, int number) { changed.cellLookFor(number).align = align; });
}

Align Grid::cellAlign(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->row(row) || number == 0) return Align::Left;
  const Qt::Alignment shown = d->alignmentOf(*d->row(row), number);
  return shown == Qt::AlignRight ? Align::Right : shown == Qt::AlignHCenter ? Align::Centre : Align::Left;
}

void Grid::setCellLocked(int row, Col column, bool locked) {
  d->changeCell(row, column, [&](Row& changed, int number) { changed.cellLookFor(number).locked = locked; });
}

bool Grid::isCellLocked(int row, Col column) const {
  const int number = d->columnNumber(column);
  if (!d->isCell(row, number) || d->rows[row - 1]->aside != Aside::No) return true;
  const CellLook* look = d->rows[row - 1]->cellLook(number);
  return look && look->locked ? *look->locked : d->rows[row - 1]->locked || d->columns[number - 1].locked;
}

Border Grid::border(int row, Col column, Qt::Edge edge) const {
  const int number = d->columnNumber(column);
  const CellLook* look = d->isCell(row, number) ? d->rows[row - 1]->cellLook(number) : nullptr;
  return look ? look->borders[edgeIndex(edge)] : Border::None;
}

void Grid::setBorder(int row, Col column, Qt::Edges edges, Border border) {
  d->changeCell(row, column, [&](Row& changed, int number) {
    CellLook& look = changed.cellLookFor(number);
    for (const Qt::Edge edge : kEdges)
      if (edges & edge) look.borders[edgeIndex(edge)] = border;
  });
}

}  // namespace grid
