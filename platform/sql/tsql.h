#pragma once
#include <QByteArray>
#include <QList>
#include <QString>
#include <functional>
#include <memory>

#include "sql/connection.h"

struct sqlite3;

// How the embedded file understands T-SQL: a statement is parsed into a tree and written again for SQLite.

namespace sql {

/// One SQLite statement of a translation.
struct EmbeddedStatement {
  QByteArray text;
  QList<int> params;  ///< for each "?" of `text`, the index of the caller's parameter
  bool returnsRows = false;
};

/// What a T-SQL text comes to. One text may need several statements (ALTER TABLE rebuilds, SELECT INTO).
struct Translation {
  QList<EmbeddedStatement> statements;
  bool changesSchema = false;
  QString backupPath;  ///< of BACKUP DATABASE, which the driver carries out itself
};

/// What the translator asks the driver: the columns of a table or view, empty when there is none.
using SchemaReader = std::function<QList<ColumnInfo>(const QString& table)>;

/// Throws `Error::Untranslatable` with the line and the words around the spot.
Translation translate(const QString& tsql, const SchemaReader& schema);

/// Gives a new SQLite connection the collation and the functions that translations rely on, and the school's
/// own server functions under their names.
void prepareEmbedded(sqlite3* database);

}  // namespace sql
