#pragma once
#include "grid/grid.h"

enum class Move : bool { Down, Up };
/// Moves the current row one place, around the ends; with `inGroup` only among rows of its level.
void MoveGridRow(grid::Grid& grid, Move direction, bool inGroup = false);
