#pragma once
#include "grid/grid.h"

/// What many windows offer as their tool "excel": the clipboard's cells, or a file's, to fill the window's
/// grid with. The window stays open for work, and its grid takes every value as if it were typed; it is saved
/// by its owner. Whose rows they are is told by the columns that have a `grid::Names`.
///
///     {"excel", "Cập nhật dữ liệu từ Windows Clipboard", "paste", Right::Edit, &TKB_Phong::importCells},
///     void TKB_Phong::importCells() { openClipImport(*grid_); }
void openClipImport(grid::Grid& destination);

/// Set while values are written: a window whose `changed` handler does more for imported values asks here.
extern bool gClipImportActive;

namespace lists {

/// Which column of the destination each imported column feeds; "" feeds none.
using ColumnChoice = QStringList;

/// Texts that name the same have the same form.
inline QString nameForm(const QString& text) { return text.simplified().toLower(); }
/// Whether a column has a text of its own for each row.
inline bool isCode(const grid::Column& column) { return column.names > grid::RowName::Title; }
inline bool isRunningNumber(const grid::Column& column) {
  return column.kind == grid::Cell::RowNumber || column.key.startsWith('~');
}

/// People's names, which other programs keep in two columns.
inline bool isNameOfPerson(const grid::Column& column) {
  return column.names == grid::RowName::Title && column.key.compare("hoten", Qt::CaseInsensitive) == 0;
}

/// What the first rows say over the others, as in a list that this program wrote; they are taken away.
ColumnChoice takeCaptions(QList<QStringList>& rows, const grid::Grid& destination);

/// Makes one column of the two halves of people's names. Refuses a second source for any other column.
void joinNames(QList<QStringList>& rows, ColumnChoice& columns, const grid::Grid& destination);

/// The rows of the destination that imported ones go to, by their numbers, or one of these.
enum Target : int {
  kNewRow = 0,
  kNowhere = -1,  ///< it holds nothing, or is no record: a sum, who printed the list
  kUnknown = -2,  ///< nobody here has its code or name, or several have
};
using Targets = QList<int>;

/// Whether people are entered in a list, so that an import can bring new ones.
bool takesPersons(const grid::Grid& destination);

/// Whether the imported rows say by a code whose they are.
bool haveCodes(const ColumnChoice& columns, const grid::Grid& destination);

/// Finds each row by its code, wherever that stands among the columns. Without one it goes by its place in
/// the list, unless the name there is another, and who comes without a code to a list of people is new. Of
/// several with one name the columns that nobody types in tell whose it is, such as birth dates; where they
/// don't, the place does so only when everybody in the file stands in his and none of them is missing.
/// `firstIsCode` makes one of the first column, if no other is. With `from`, rows without codes fill those
/// from there on, whoever that is.
Targets findTargets(const QList<QStringList>& rows, const ColumnChoice& columns,
                    const grid::Grid& destination, bool firstIsCode, int from);

struct ImportedCell {
  int row, column;  ///< among the imported ones, from 0
};
struct ImportResult {
  int cells = 0;                ///< that took another value than they had
  QList<ImportedCell> refused;  ///< where the destination is locked or its column has no such value
  QList<int> unknownRows;       ///< whom the destination doesn't have
};
ImportResult importRows(const QList<QStringList>& rows, const ColumnChoice& columns, grid::Grid& destination,
                        const Targets& targets);

}  // namespace lists
