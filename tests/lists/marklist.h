#pragma once
#include "grid/grid.h"

/// Two classes with their students, as a list that is edited.
void fillMarkList(grid::Grid& grid);
/// Texts of a column in the visible rows.
QStringList shownTexts(const grid::Grid& grid, const char* column);
