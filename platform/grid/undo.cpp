#include "grid/private.h"

namespace grid {

void Grid::Private::finishAction() {
  const bool changed = history.beginEnd();
  const auto end = qScopeGuard([this, changed, alive = QPointer<Grid>(q)] {
    if (alive) history.end(changed && !Answer::isRefusal());
  });
  if (changed && !silent()) emit q->changesFinished();
}

void Grid::Private::undo() {
  if (!table.editable) return;
  if (history.isEmpty()) {
    emit q->undoPressed();
    return;
  }
  const auto [row, column] = history.takeBack();
  table.keysChanged();
  askArrange(false);
  moveTo(selection.shownBeside({table.numberOf(row), column}));
  ensureVisible(selection.current);
  history.follow([this] {
    if (!silent()) keepPlaces([this] { emit q->changesFinished(); });
  });
}

}  // namespace grid
