#pragma once
#include <QSet>

#include "grid/listing.h"
#include "rules/common/joining.h"

/// For lists with something for people, whom their rows' keys name. `store` may refuse some of them
/// (`NotMeant`): then it is called again, and told to leave them out. They are named when the others are
/// stored, and what was typed for them stays as it is; false tells of it. Refuses when nobody is left.
bool storeWhereMeant(QStringList people, const std::function<void(const QSet<QString>& leftOut)>& store);

/// Stores what the user changed in some rows of a list, and shows each of them as it stands then, also when a
/// colleague was faster:
///
///     storeRows(*grid_, changedRows(*grid_), [&](int row) { return Edited<Exam>{seenIn(row), examIn(row)};
///     },
///               [](QList<Edited<Exam>>& edits) { exams::reschedule(edits); },
///               [&](int row, const Edited<Exam>& edit) { showExam(row, edit); });
template <class EditOf, class Store, class Show>
bool storeRows(grid::Grid& grid, const QList<int>& rows, const EditOf& editOf, const Store& store,
               const Show& show) {
  return storeWhereMeant(rowKeys(grid, rows), [&](const QSet<QString>& leftOut) {
    QList<int> stored = rows;
    stored.removeIf([&](int row) { return leftOut.contains(grid.rowKey(row)); });
    QList<std::invoke_result_t<EditOf, int>> edits;
    for (const int row : std::as_const(stored)) edits += editOf(row);
    storeAndShow(
        edits, [&] { store(edits); }, [&](qsizetype i) { show(stored[i], edits[i]); });
    for (const int row : std::as_const(stored)) grid.setRowChanged(row, false);
  });
}
