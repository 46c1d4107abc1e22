#include <QKeyEvent>

#include "grid/private.h"

// Moving the current cell, and telling those who have to hear of it.

namespace grid {
namespace {

using About = ui::Halt::About;

QString newsWord() { return Grid::tr("Các dòng ở đây vừa thay đổi, hãy so lại tên"); }

}  // namespace

void Grid::Private::moveTo(CellAt cell, bool extend) {
  if (!editor.widget && !std::exchange(remarked, false)) halt.end();
  if (selection.moveTo(cell, extend) && !silent()) tellCurrent();
  q->updateMicroFocus(Qt::ImEnabled);
  repaint();
}

void Grid::Private::goTo(CellAt cell, bool extend) {
  moveTo(cell, extend);
  ensureVisible(extend ? selection.corner : selection.current);
}

/// While something is being taken, what goes wrong at the new cell is no answer to it.
void Grid::Private::tellCurrent() {
  const auto [row, column] = selection.current;
  Answer there{.grid = q, .row = table.writable(row)};
  const auto tell = [&] { emit q->currentChanged(row, column); };
  Answer::isAwaited() ? there.hear(tell) : tell();
  if (!there.word || Answer::say(*there.word, false)) return;
  halt.tell(*there.word);
  halt.freeOtherKeys();
}

void Grid::Private::keepSelected(const QList<int>& rows) {
  if (!selection.keep(rows)) return;
  ensureVisible(selection.current);
  if (!silent()) tellCurrent();
}

void Grid::Private::followRows(int from, int steps) {
  const bool moved = selection.follow(from, steps);
  askArrange(false);
  if (moved && !silent()) tellCurrent();
}

void Grid::Private::leaveHidden() {
  const CellAt cell = selection.current;
  if (cell.row == 0) return;
  // A filter that works again by itself takes the row away from whoever has chosen it.
  const bool isLost = leavesByItself() && table.row(cell.row).hidden;
  const ui::Halt::Told told = halt.told();
  if (!table.isShown(cell.row) || !table.isShown(selection.corner.row)) {
    const QList<int> others = selection.rows();
    if (!others.isEmpty())
      keepSelected(others);
    else if (isLost)
      lose(cell);
  }
  if (const CellAt shown = selection.shownBeside(selection.current); shown != selection.current) goTo(shown);
  if (isLost) tellLost(told);
}

void Grid::Private::lose(CellAt below) {
  moveTo({});
  selection.lost = below;
}

int Grid::currentRow() const { return d->selection.current.row; }
int Grid::currentColumn() const { return d->selection.current.column; }
bool Grid::isLedOn() const { return d->selection.ledOn; }

void Grid::setCurrentCell(int row, Col column) {
  d->closeEditor(Private::Close::Take);
  d->selection.dropPicked();
  d->selection.tabColumn = 0;
  d->goTo(d->selection.shownBeside({std::clamp(row, 0, rowCount()), d->columnNumber(column)}));
}

Grid::Range Grid::selection() const {
  const Selection::Block block = d->selection.block();
  if (block.top == 0) return {};
  return {block.top, d->table.columnAt(block.firstPlace), block.bottom, d->table.columnAt(block.lastPlace)};
}

void Grid::select(const Range& range) {
  setCurrentCell(range.top, range.left);
  if (currentRow() > 0) d->moveTo({range.bottom, range.right}, true);
}

QList<int> Grid::selectedRows() const { return d->selection.rows(); }
bool Grid::isRowSelected(int row) const { return d->selection.isSelected(row); }

void Grid::setRowSelected(int row, bool selected) {
  if (!d->table.isRow(row)) return;
  d->selection.pickBeside(row, selected);
  d->repaint();
}

// --- Told to those who type from paper ------------------------------------------------------------------

void Grid::Private::tellLost(ui::Halt::Told told) {
  told.word = tr("Dòng vừa nhập không còn trong danh sách");
  told.help = ui::Halt::elsewhere();
  told.about = About::RowGone;
  halt.tellAgain(told);
}

/// Whoever types on would replace what stands in the last row.
void Grid::Private::endList(int step) {
  const QString word = tr("Đã hết danh sách");
  const About end = step > 0 ? About::ListEnd : About::ListBegin;
  halt.isOn() ? halt.tell(halt.word() + u'\n' + word, ui::Halt::elsewhere(), end)
              : halt.tellWhoTypes(word, ui::Halt::elsewhere(), end);
}

int Grid::Private::endReached() const {
  if (selection.current.row == 0 || !halt.isHidden()) return 0;
  const About about = halt.told().about;
  return about == About::ListEnd ? 1 : about == About::ListBegin ? -1 : 0;
}

/// The first arrow back leads to the row in which the list has ended.
bool Grid::Private::waitAtEnd(const QKeyEvent& event) {
  const int end = endReached(), key = event.key();
  const int step = key == Qt::Key_Down || key == Qt::Key_PageDown ? 1
                   : key == Qt::Key_Up || key == Qt::Key_PageUp   ? -1
                                                                  : 0;
  if (end == 0 || step == 0 || event.modifiers() & ~Qt::KeypadModifier) return false;
  if (step == end)
    halt.repeat();
  else if (key == Qt::Key_Up || key == Qt::Key_Down)
    halt.end();
  else
    return false;
  return true;
}

bool Grid::Private::stopsAtNews(const QEvent& event) {
  const auto [row, column] = selection.current;
  if (row == 0 || table.isLocked(row, column) || !ui::Halt::isTyping(event) || !selection.meetsNews())
    return false;
  halt.tellWhoTypes(newsWord(), ui::Halt::onward(), About::RowsChanged);
  return halt.stops(event);
}

/// When a chosen row has left the list, clearing and pasting still reach those who were selected with it.
bool Grid::Private::isForOthers(const QKeyEvent& event) const {
  return selection.current.row > 0 && halt.isHidden() && halt.told().about == About::RowGone &&
         (event.key() == Qt::Key_Delete || event.matches(QKeySequence::Cut) ||
          event.matches(QKeySequence::Paste));
}

/// A column from paper reaches over a place where others have come or gone: he is told once.
bool Grid::Private::holdsAtNews(int last) {
  if (!selection.pastesOverNews(last)) return false;
  halt.tell(tr("%1, nên chưa dán ô nào").arg(newsWord()), ui::Halt::onward(), About::RowsChanged);
  halt.freeOtherKeys();
  return true;
}

}  // namespace grid
