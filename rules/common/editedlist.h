#pragma once
#include <QList>

#include "sql/recordset.h"

/// A list as the user edited it: for each line its record in the recordset, -1 for a line left empty. The
/// rules that store it name lines by their number on the screen, from 1, and store nothing when they refuse.
struct Lines : QList<int> {
  using QList<int>::QList;
  /// Whether they stand as they are to be kept, and not as the user sorted them to look at.
  bool inOrder = true;
};

/// Records of the lines that are new or differ from what was read.
QList<int> changedRecords(const sql::Recordset& seen, const sql::Recordset& now, const Lines& lines);

/// The text that was read in a line, whatever colleagues have made of it since; empty for a new line.
QString textAsRead(const sql::Recordset& seen, int record, const char* column);

/// Whether the stored lines stand in the order that their records keep.
bool standAsStored(const sql::Recordset& records, const Lines& lines);
/// Keeps the order of the lines in the records. Where they are not in order, stored ones keep their places
/// and new ones come last.
void numberLines(sql::Recordset& records, const Lines& lines);

/// Refuses a second line with the same code, whatever its letter case. `message` has a "%1" for the code.
void refuseDoubles(const sql::Recordset& records, const Lines& lines, const char* column,
                   const QString& message);

/// Refuses a new code that has other signs than digits, A to Z and `more`: a code begins others, and is
/// looked for in lists and in the names of tables.
void refuseOddSigns(const QString& code, QStringView more = {});

/// Refuses when the row that a list belongs to, such as the major of the classes, was deleted meanwhile:
/// nobody would find there what is saved.
void refuseWithout(const QString& table, const char* column, const QString& code);

/// Refuses new lines with a code that the table has already, also in rows that this list doesn't show.
void refuseTaken(const sql::Recordset& records, const Lines& lines, const QString& table, const char* column,
                 const QString& message);
