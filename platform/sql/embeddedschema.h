#pragma once
#include <QHash>
#include <vector>

#include "sql/tsqltree.h"

struct sqlite3;

// How the embedded file keeps tables. SQLite knows fewer changes to a table than the server, so a table can
// be read from the file, changed here and built again with its rows.
//
// An identity column is SQLite's own row number ("INTEGER PRIMARY KEY AUTOINCREMENT"). Indexes are named
// "table.index", since names count for the whole file there, and the one behind a primary key "table!key".
// A view has the types of its columns in a comment after AS. Functions and procedures stand in a table of
// their own, which no list of tables shows.

namespace sql::tsql {

/// Whether a Vietnamese server takes both for the name of one table or column. Letter case doesn't matter,
/// but "ph", "th", "ng" and their like are letters of their own there, and "pH" is none of them.
bool sameName(const QString& a, const QString& b);

struct StoredColumn {
  QString name;
  Type type;
  bool notNull = false;
  bool identity = false;
  QString initial;      ///< the default as SQLite reads it
  QString initialName;  ///< of its constraint
  QString keyName;      ///< of the primary key, where that is this identity column
};

struct StoredTable {
  QString name;
  std::vector<StoredColumn> columns;
  std::vector<Key> keys;
};

/// Adds a primary key, unique constraint or index; a key over the identity column needs no index of its own.
/// Throws when there is a primary key already.
void addKey(StoredTable& table, const Key& key);
QString createTable(const StoredTable& table);
QString createIndex(const QString& table, const Key& key);
QString indexName(const QString& table, const QString& index, bool primary = false);
/// The comment in which a view keeps the types of its columns.
QString viewTypes(const QList<ColumnInfo>& columns);

/// Functions and procedures are kept as their T-SQL texts, which take part in the translation of each call.
QStringList keepRoutine(const QString& name, const QString& text);
/// Throws when there is no such function or procedure, unless `ifExists`.
void dropRoutine(sqlite3* database, const QString& name, bool ifExists = false);
/// What functions and procedures add to the query of `sysobjects`.
QString routineObjects();

/// What a text can refer to: the tables, views and routines of the file, and what the text itself made
/// before.
class Schema {
 public:
  explicit Schema(sqlite3* database) : database_(database) {}
  /// Empty when there is no such table or view.
  QList<ColumnInfo> columns(const QString& table) const;
  bool hasRoutines() const;
  /// The text from FUNCTION or PROCEDURE on; empty when there is none.
  QString routine(const QString& name) const;
  void made(const QString& table, const QList<ColumnInfo>& columns) {
    made_.insert(table.toLower(), columns);
  }

 private:
  sqlite3* database_;
  QHash<QString, QList<ColumnInfo>> made_;
};

/// What an ALTER TABLE or sp_rename asks for, ready to be carried out any number of times.
struct TableChange {
  struct Default {
    QString column, name, value;
  };
  QString table;
  std::vector<StoredColumn> add;
  std::vector<StoredColumn> change;  ///< new type and nullability
  std::vector<Key> addKeys;
  std::vector<Default> defaults;
  QStringList dropColumns;
  QStringList dropConstraints;
  QString renamedColumn, newName;  ///< without a column the table gets the name
};
void alterTable(sqlite3* database, const TableChange& change);

}  // namespace sql::tsql
