#pragma once
#include <QStringList>

#include "sql/connection.h"

// Brings the tables of an old database to the shape that the school's schema gives them today. What is there
// already is left alone, so everything here may run again; nothing here loses a row.

namespace upgrade {

/// Makes the table when it is missing. One that lives under a former name is renamed.
void ensureTable(sql::Connection& connection, const QString& table);
/// Makes the columns that are missing, and the table if need be.
void ensureColumns(sql::Connection& connection, const QString& table, const QStringList& columns);
/// Gives a column today's type when that holds more than its own; a column is never made narrower.
void widenColumn(sql::Connection& connection, const QString& table, const QString& column);
/// Gives a column today's type where the old one has only the letters of the server's collation. The table's
/// own indexes make room for that, and come back.
void makeUnicode(sql::Connection& connection, const QString& table, const QString& column);
/// Makes the table's indexes. A primary key that stands in the way of a clustered index makes room for it.
void ensureIndexes(sql::Connection& connection, const QString& table);
/// The table with all columns, its texts as long as they are today.
void completeTable(sql::Connection& connection, const QString& table);

void dropColumns(sql::Connection& connection, const QString& table, const QStringList& columns);

/// Makes the views anew, but for those that the school has of its own. With a failure the old ones stay: call
/// it inside a transaction.
void recreateViews(sql::Connection& connection);
/// The same for functions and procedures.
void recreateRoutines(sql::Connection& connection);

bool hasColumn(sql::Connection& connection, const QString& table, const QString& column);

}  // namespace upgrade
