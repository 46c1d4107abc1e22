#pragma once
#include "grid/grid.h"
#include "rules/online/portal/rounds.h"

// Lists of questions, each a heading with its answers under it. The key of all their rows is the question's
// number.

namespace surveys {

QList<grid::Column> questionColumns();
/// With those for the counts.
QList<grid::Column> resultColumns();

void showQuestions(grid::Grid& grid, const QList<Question>& questions, const QString& title);
/// The questions of a group of the bank.
void showBank(grid::Grid& grid, const ui::ComboItem& group);
/// The number of the question whose heading is the current row; 0 for any other row.
int currentQuestion(const grid::Grid& grid);

/// An empty teacher or section stands for all.
void ShowKetQuaKhaoSat(grid::Grid& grid, int round, const QString& teacher, const QString& section = {});

}  // namespace surveys
