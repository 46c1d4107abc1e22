#pragma once
#include <QSet>
#include <functional>

#include "grid/grid.h"

/// What many windows offer as their tool "excel": the clipboard's cells, or a file's, to fill the window's
/// grid with. The window stays open for work, and its grid takes every value as if it were typed; it is saved
/// by its owner. Whose rows they are is told by the columns that have a `grid::Names`. Where another course
/// unit may be chosen in it meanwhile, `openUnit` gives the code of the one that is.
///
///     {"excel", "Cập nhật dữ liệu từ Windows Clipboard", "paste", Right::Edit, &TKB_Phong::importCells},
///     void TKB_Phong::importCells() { openClipImport(*grid_); }
void openClipImport(grid::Grid& destination, const QString& listedClass = {},
                    const std::function<QString()>& openUnit = {});

// Which file does what, in the order of their work:
//
//     gridfiles       reads a file's cells
//     importpreview   the window, which shows what follows and asks
//     importcaptions  what the columns are, by their headings
//     importclues     which columns tell whose the lines are, by what the list has
//     importtable     which lines are records, and whom they name
//     importtargets   where each record goes, or why it doesn't
//     importrows      puts dates and sexes in the list's form, and writes what differs
//
// `tablenumbers` knows where a table has numbers, `rowindex` whose a name or code is in the list.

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

/// The caption of given names alone.
constexpr char kGivenName[] = "tên";

/// People's names, which other programs keep in two columns.
inline bool isNameOfPerson(const grid::Column& column) {
  return column.names == grid::RowName::Title && column.key.compare("hoten", Qt::CaseInsensitive) == 0;
}

/// A column of the destination and the imported one that it gets, or the parts of people's names in their
/// order. Running numbers feed none.
struct Feed {
  qsizetype from;
  int to;
  QList<qsizetype> more = {};
  bool takes(qsizetype column) const { return column == from || more.contains(column); }
};
/// Refuses a second source for any other column than people's names.
QList<Feed> feedsOf(const QList<QStringList>& rows, const ColumnChoice& columns,
                    const grid::Grid& destination);
/// As people know a row: by its name, its code, or its place.
QString rowName(const grid::Grid& list, int row);
/// What a line gives to that column.
QString fedText(const QStringList& line, const Feed& feed);

/// Official lists have days, months and years in three columns, or men's birth dates beside those of women:
/// they become one column under the caption over them, and the sexes another.
void joinDates(QList<QStringList>& rows);
/// Dates as the school writes them, in a column that can only have the month first, and without the midnight
/// that other programs put behind them.
void turnDates(QList<QStringList>& rows);
/// An exam gives people numbers and anonymisation codes, which look alike. Empties the columns of those that
/// the list doesn't show, and gives what to say where nothing else names anybody.
QString leaveOtherNumbers(QList<QStringList>& rows, const grid::Grid& destination);

/// The lines that say what stands in the columns of a table.
struct Headings {
  QSet<qsizetype> lines;      ///< also those on its further pages
  ColumnChoice columns;       ///< that they choose
  QStringList words;          ///< over each column
  qsizetype otherTable = -1;  ///< the line from which on other columns stand there
  qsizetype classes = -1;     ///< the column of people's classes, also where the destination has none
  qsizetype women = -1;       ///< the column that ticks them, where none ticks the men
};
Headings findHeadings(const QList<QStringList>& rows, const grid::Grid& destination);

/// With the columns that tell whose the lines are, where nothing was chosen for them.
ColumnChoice withOwners(const QList<QStringList>& rows, const ColumnChoice& columns,
                        const grid::Grid& destination);

/// Where an imported line goes.
struct Target {
  enum Kind : quint8 { Blank, Row, New, LeftOut, Remark } kind = Blank;
  int row = 0;          ///< of the destination
  bool byName = false;  ///< his name tells it, and stays as it is there
  QString why = {};     ///< it goes nowhere, or what it is
};

/// What an import does, line by line. It is decided once: the window shows it, and `importRows` does it.
struct Targets {
  QList<Target> lines;
  bool byPlace = false;         ///< nothing names anybody
  QSet<qsizetype> unused = {};  ///< columns that feed nothing, though the records have something there
  QStringList doubts = {};      ///< what the user has to know before he says yes
  int count(Target::Kind kind) const { return int(std::ranges::count(lines, kind, &Target::kind)); }
};

/// Whether people are entered in a list, so that an import can bring new ones.
bool takesPersons(const grid::Grid& destination);

/// A line goes to whoever it names: by his code or number, else by his name and birth date, in whatever
/// column and order, also where these columns are hidden. Its place counts only when no column names anybody,
/// from the row `from` on where that isn't 0; refuses what can't be meant so. `firstIsCode` makes a code of
/// the first column, if there is none. Newcomers of another class than `listedClass` are left out.
Targets findTargets(const QList<QStringList>& rows, const ColumnChoice& columns,
                    const grid::Grid& destination, bool firstIsCode, int from,
                    const QString& listedClass = {});

/// Writes everybody's sex where only the women are ticked, and gives what the question says of any.
QString tellSexes(QList<QStringList>& rows, const ColumnChoice& columns, const grid::Grid& destination,
                  qsizetype ticked, const Targets& targets);

/// What an import would take from the rows that are there.
struct Losses {
  QStringList emptied;      ///< what stands in cells that get nothing, and whose it is
  QSet<qsizetype> locked;   ///< imported columns with other values than the locked ones that they feed
  QStringList turnedDates;  ///< of birth, whose day and month change places: whose, the old and the new one
  QStringList numbers;      ///< of students who get others: the same
};
Losses lossesOf(const QList<QStringList>& rows, const ColumnChoice& columns, const grid::Grid& destination,
                const Targets& targets);

struct ImportedCell {
  int row, column;  ///< among the imported ones, from 0
};
struct ImportResult {
  int cells = 0;                ///< that differ now
  int emptied = 0;              ///< those of them that took none
  QList<ImportedCell> refused;  ///< where the destination is locked or its column has no such value
  QList<int> unknownRows;       ///< whom the destination doesn't have
};
ImportResult importRows(const QList<QStringList>& rows, const ColumnChoice& columns, grid::Grid& destination,
                        const Targets& targets);

}  // namespace lists
