#include "grid/private.h"

// Ctrl+Z takes back an action of the user. Every row that changes while it runs is kept as it was, whether
// the user typed there or the window filled something in, and is put back without asking the window or
// telling it of single cells: what it would work out from the old text needn't be what stood there.

namespace grid {

void Grid::Private::keep(Row& row) {
  if (!inAction() || forgotten || undoing || row.keptAt == stepNumber) return;
  row.keptAt = stepNumber;
  running.rows.emplace_back(&row, row.copy());
}

void Grid::Private::forgetSteps() {
  steps.clear();
  running = {};
  forgotten = inAction();
}

void Grid::Private::finishAction() {
  const bool changed = std::exchange(anyChange, false);
  // What the window writes when it hears of the end belongs to the action, and so do its own edits there.
  const bool outermost = !std::exchange(finishing, true);
  const auto end = qScopeGuard([this, changed, outermost, alive = QPointer<Grid>(q)] {
    if (alive && outermost) endStep(changed && !(answer && answer->row && answer->refusal != Refusal::None));
  });
  if (changed && !silent()) emit q->changesFinished();
}

void Grid::Private::endStep(bool changed) {
  constexpr size_t kMost = 50;
  finishing = forgotten = false;
  ++stepNumber;
  if (running.rows.empty()) return;
  if (!changed) return forgetSteps();  // the user was refused, and the window wrote something else
  steps.push_back(std::exchange(running, {}));
  if (steps.size() > kMost) steps.erase(steps.begin());
}

void Grid::Private::undo() {
  if (!editable) return;
  if (steps.empty()) {
    emit q->undoPressed();
    return;
  }
  Step last = std::exchange(steps.back(), {});
  steps.pop_back();
  const Row* first = last.rows.front().first;
  for (auto& [row, was] : last.rows) static_cast<RowContent&>(*row) = std::move(was);
  rowsByKey.clear();
  rowsIndexed = 0;
  askArrange(false);
  moveToShown({numberOf(first), last.column});
  ensureVisible(current.row, current.column);
  const QScopedValueRollback back(undoing, true);
  if (!silent()) keepPlaces([this] { emit q->changesFinished(); });
}

}  // namespace grid
