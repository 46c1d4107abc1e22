#pragma once
#include "grid/grid.h"
#include "rules/common/joining.h"

/// Stores what the user changed in some rows of a list, and shows each of them as it stands then, also when a
/// colleague was faster:
///
///     storeRows(*grid_, changedRows(*grid_), [&](int row) { return Edited<Exam>{seenIn(row), examIn(row)};
///     },
///               [](QList<Edited<Exam>>& edits) { exams::reschedule(edits); },
///               [&](int row, const Edited<Exam>& edit) { showExam(row, edit); });
template <class EditOf, class Store, class Show>
void storeRows(grid::Grid& grid, const QList<int>& rows, const EditOf& editOf, const Store& store,
               const Show& show) {
  QList<std::invoke_result_t<EditOf, int>> edits;
  for (const int row : rows) edits += editOf(row);
  storeAndShow(
      edits, [&] { store(edits); }, [&](qsizetype i) { show(rows[i], edits[i]); });
  for (const int row : rows) grid.setRowChanged(row, false);
}
