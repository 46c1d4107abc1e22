#pragma once
#include <functional>

#include "grid/grid.h"
#include "widgets/commandbar.h"

/// A right click on a grid, and what its window adds to the menu.
struct GridMenuCall {
  grid::Grid& grid;
  int column = 0;  ///< the clicked one
  int rights = 0;  ///< of the user in this window
  QString window;  ///< class name; saved captions are known by it
  QPoint at;       ///< on the screen
  QList<ui::Tool> tools = {};
  std::function<void(const QString& key)> runTool = {};
};

/// Pops up the menu that all grids share, with the window's own tools under it. Set by the grid services;
/// before that, the window's tools pop up alone.
extern std::function<void(const GridMenuCall& call)> openGridMenu;
/// Carries out one command of that menu, such as "g_find", as if it were chosen there.
extern std::function<void(const GridMenuCall& call, const QString& key)> runGridMenu;
