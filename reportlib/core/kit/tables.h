#pragma once
#include "reportlib/core/kit/sheet.h"

// Ruled tables. They have as many rows and pages as their content asks for, repeat their headings, and make a
// row higher when a text needs it.

namespace kit {

struct Column {
  QString caption;
  int width;
  report::Align align = report::Align::Centre;
  QString group = {};  ///< a heading over all neighbours that name the same; "outer|inner" for two
  double size = 0;     ///< of its cells' letters, when not the table's
  bool continues =
      false;  ///< the column before it: no line parts them, and that one's caption stands over both
};
/// The same proportions at another width.
QList<Column> fitted(QList<Column> columns, int width);
int widthOf(const QList<Column>& columns);

struct Cell {
  Cell(QString text = {}, int span = 1, std::optional<report::Align> align = {})
      : text(std::move(text)), span(span), align(align) {}
  Cell(const char* text) : text(text) {}

  QString text;
  int span = 1;  ///< columns that it covers
  std::optional<report::Align> align;
};

struct Row {
  enum Look : quint8 {
    Plain,
    Bold,
    Heading,  ///< of the rows below it: bold, between solid lines
    Total,    ///< bold, between thick lines
  };
  QList<Cell> cells;  ///< those that are missing at the end are empty
  Look look = Plain;
  QColor back = {};
  int height = 0;  ///< at least, where that is more than the table's
};
using Rows = QList<Row>;

struct Table {
  QList<Column> columns;
  int left = 90;
  int secondLeft = 5310;  ///< of the right one of two
  int headingHeight = 450;
  int rowHeight = 250;  ///< at least
  double size = 10;
  report::Line between = report::Line::Dotted;
  bool shaded = true;                ///< the column headings
  QColor headingColour = Qt::black;  ///< of rows that are headings
  bool rowsGrow = true;              ///< else their texts are set smaller
  /// A form has this many plain rows: empty ones are added, as far as the page has room. Not for halves.
  int formRows = 0;
  Row emptyRow = {};
};

// Each begins at the sheet's `top` and leaves it at the table's foot. `kept` is the height of what follows:
// the table's end goes to a new page with it, since signatures alone on a page could belong to any paper.

void addTable(Sheet& sheet, const Table& table, const Rows& rows, int kept = 0);

/// A short table as a block, to stand beside something else.
Block tableBlock(const Table& table, const Rows& rows);

/// Half of all rows down the left, the others down the right, both ending on one line. `last` stay together
/// at the end of the right half.
void addHalves(Sheet& sheet, const Table& table, Rows rows, const Rows& last = {}, int kept = 0);

struct Side {
  QString title;  ///< above its headings
  Rows rows;
};
/// Two tables with rows of their own. The shorter one gets empty rows, before those that end it in another
/// look than the plain one.
void addSideBySide(Sheet& sheet, const Table& table, Side left, Side right, int kept = 0);

}  // namespace kit
