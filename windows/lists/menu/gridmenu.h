#pragma once
#include "windows/base/menucall.h"

/// Remembers the grid, column and window for the commands, and pops up the menu "grdmenu" with what the user
/// may do there.
void CheckGridMenu(const GridMenuCall& call);
/// The same for one of its commands, which is carried out at once.
void RunGridMenu(const GridMenuCall& call, const QString& key);
/// For a grid that stands in no `ChildWindow`: the menu at the mouse.
void CheckGridMenu(grid::Grid& grid, int column, int rights, const QString& window);

/// Carries out a command of the menu ("g_loccot", "g_excel" ...) on the grid of the last right click, as far
/// as the rights given there go, and leaves an audit row. A failure is shown. Without such a grid, and for
/// unknown keys, nothing happens.
void DoGridMenu(const QString& key);

namespace lists {
/// The menu for a grid, without its window's tools.
QList<ui::Tool> gridMenuTools(const GridMenuCall& call);
}  // namespace lists
