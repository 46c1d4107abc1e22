#pragma once
#include <QList>
#include <QString>
#include <QStringList>

#include "sql/connection.h"

/// The school's schema and first rows as the folder data/ holds them. New schools are made from it, and the
/// upgrade brings old tables to it, so a table or column is described in one place only.
namespace schema {

struct Column {
  QString name;
  QString definition;  ///< "nvarchar(50)", "bit constraint DF_udeLop_vWeb default 0"
};

struct Table {
  QString name;
  QString create;
  QList<Column> columns;
  QStringList indexes;  ///< statements

  const Column& column(QAnyStringView name) const;  ///< throws when there is none
};

/// A view, function or procedure.
struct Object {
  QString kind;  ///< "view", "function", "procedure"
  QString name;
  QString create;
};

/// Every table of the school but the mark tables, by subject.
const QList<Table>& tables();
/// Throws when the school has no such table. Mark tables ("udediem10201") are found too.
Table table(const QString& name);
/// In an order in which they can be created.
const QList<Object>& views();
/// Functions and procedures.
const QList<Object>& routines();
/// The tables of an outside database: "admissions", "portal", "moodle".
QList<Table> outsideTables(const QString& database);

void create(sql::Connection& connection, const Table& table);

/// First rows of a table: categories, the field dictionary, criteria, settings. Empty cells are Null.
struct Rows {
  QString table;
  QStringList columns;
  QList<QStringList> rows;

  int column(const QString& name) const;
};
Rows seed(const QString& table);
/// Reads a file of tab-separated values whose first line names the table's columns.
Rows readRows(const QString& path, const QString& table);
void insert(sql::Connection& connection, const Rows& rows);

}  // namespace schema
