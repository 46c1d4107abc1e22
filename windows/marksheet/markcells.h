#pragma once
#include "grid/grid.h"
#include "rules/grades/book/markbook.h"

// What the grids of this subsystem have in common.

namespace marksheet {

namespace colour {
inline const QColor kLow(255, 128, 128), kBelowPass(255, 0, 255), kNeutral(224, 224, 224);
inline const QColor kComputed(255, 224, 192), kFinal(128, 255, 128), kRetake(216, 171, 224);
inline const QColor kRestudy(188, 207, 249), kPink(240, 158, 159);
inline const QColor kUnsavedLock(128, 255, 128);
/// Of a student's state in the register; none for the normal course.
QColor of(grades::Process state);
}  // namespace colour

/// Shows a mark, or empties the cell. `low` is its background when it lies below `pass`.
void putMark(grid::Grid& grid, int row, grid::Grid::Col column, std::optional<double> mark, double pass = 5,
             QColor low = colour::kLow);

struct EditedCell {
  int row;
  QString column;
  QString text;
};
/// Makes the number columns of a grid take marks only, 75 for 7.5 too, and hands over the cells that one
/// action of the user changed.
void takeMarks(grid::Grid& grid, const std::function<void(const QList<EditedCell>&)>& store);

}  // namespace marksheet
