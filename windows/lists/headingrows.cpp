#include "windows/lists/headingrows.h"

#include "grid/listing.h"
#include "windows/lists/menu/gridactions.h"

void fillUnder(grid::Grid& grid, int heading, grid::Grid::Col column) {
  lists::Edits edits;
  for (const int row : rowsUnder(grid, heading))
    edits.append({row, column, grid.text(heading, column), grid.code(heading, column)});
  if (edits.isEmpty()) return;
  edits = lists::decideEdits(grid, edits);
  if (edits.isEmpty()) grid::Grid::refuse({});  // each keeps what it has, and so does the heading
  const grid::Grid::Loading loading(grid);
  for (const grid::Grid::Edit& edit : std::as_const(edits)) {
    grid.setText(edit.row, column, edit.text);
    if (grid.columnAt(column).kind == grid::Cell::List) grid.setCode(edit.row, column, edit.code);
    grid.setRowChanged(edit.row, true);
  }
}
