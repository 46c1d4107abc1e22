#pragma once
#include <QByteArray>
#include <QDateTime>
#include <QList>
#include <QString>
#include <functional>
#include <memory>

#include "sql/connection.h"

struct sqlite3;

// How the embedded file understands T-SQL: a statement is parsed into a tree and written again for SQLite.
//
// Dates are kept as texts of one form, which sorts as it should and has one text for each moment:
// "2024-03-05", followed by " 08:30:00" when there is a time and by ".125" when there are milliseconds.

namespace sql {

/// One SQLite statement of a translation.
struct EmbeddedStatement {
  QByteArray text;
  QList<int> params;  ///< for each parameter of `text`, the index of the caller's
  bool returnsRows = false;
  /// What the rows consist of, with the types that the server would give. A column of a date type
  /// ("datetime", "smalldatetime", "date") holds texts of `toStoredDate`, also where SQLite knows no
  /// declared type.
  QList<ColumnInfo> columns;
  /// Above 0 for the condition of an IF: when its one value is 0, as many statements after it are passed
  /// over.
  int passOver = 0;
  /// Set in place of `text` where the file's schema has to be read to change it (ALTER TABLE). Throws
  /// `Error`.
  std::function<void(sqlite3*)> action;
};

/// What a T-SQL text comes to. One text may need several statements (SELECT INTO, IF); they happen whole or
/// not at all. Good for any number of runs until the schema changes.
struct Translation {
  QList<EmbeddedStatement> statements;
  bool changesSchema = false;
  QString backupPath;    ///< of BACKUP DATABASE, which the driver carries out itself
  int backupParam = -1;  ///< the caller's parameter that holds that path, where the text has a "?"
};

/// Throws `Error::Untranslatable` with the line and the words around the spot, and `Error::Failed` in the
/// same form for what a server refuses as well (an unknown table or column).
Translation translate(const QString& tsql, sqlite3* database);

/// Gives a new SQLite connection the collation and the functions that translations rely on.
void prepareEmbedded(sqlite3* database);

/// The columns of a table or view with the types they were declared with; empty when there is none.
QList<ColumnInfo> embeddedColumns(sqlite3* database, const QString& table);

/// How a date is kept in the file.
QByteArray toStoredDate(const QDateTime& moment);

}  // namespace sql
