#include "program/upgrade/shape.h"

#include <QRegularExpression>

#include "program/upgrade/schema.h"

namespace upgrade {
namespace {

constexpr struct {
  const char* table;
  const char* before;
} kFormerTables[] = {
    {"udePhongHoc", "udePhong"}, {"udeTKB", "udeKeHoach_CT"}, {"udeTKB_GV", "udeKeHoach_GV"}};

constexpr struct {
  const char* table;
  const char* column;
  const char* before;
} kFormerColumns[] = {{"udePhongHoc", "maPhong", "Phong"},
                      {"udePhongHoc", "sochohoc", "SoGhe"},
                      {"udeTKB_GV", "LT", "SoGioLT"},
                      {"udeTKB_GV", "TH", "SoGioTH"}};

bool same(const QString& a, const char* b) { return a.compare(QLatin1String(b), Qt::CaseInsensitive) == 0; }

bool isText(const QString& type) { return type.contains("char"); }

const sql::ColumnInfo* find(const QList<sql::ColumnInfo>& columns, const QString& name) {
  for (const sql::ColumnInfo& column : columns)
    if (column.name.compare(name, Qt::CaseInsensitive) == 0) return &column;
  return nullptr;
}

/// Errors that say that an index or a key is there already, or gone.
bool saysAlreadyDone(const sql::Error& error) {
  constexpr int kNumbers[] = {1902 /* a clustered index */, 1913 /* the index */, 3728 /* no such key */};
  return std::ranges::find(kNumbers, error.number()) != std::end(kNumbers) ||
         error.message().contains("already exists");
}

void runUnlessDone(sql::Connection& connection, const QString& statement) {
  try {
    connection.exec(statement);
  } catch (const sql::Error& error) {
    if (!saysAlreadyDone(error)) throw;
  }
}

void renameFormerColumns(sql::Connection& connection, const QString& table) {
  for (const auto& column : kFormerColumns)
    if (same(table, column.table) && hasColumn(connection, table, column.before) &&
        !hasColumn(connection, table, column.column))
      connection.exec(
          QString("exec sp_rename '%1.%2', '%3', 'COLUMN'").arg(table, column.before, column.column));
}

}  // namespace

bool hasColumn(sql::Connection& connection, const QString& table, const QString& column) {
  return find(connection.columns(table), column);
}

void ensureTable(sql::Connection& connection, const QString& table) {
  if (!connection.tableExists(table)) {
    for (const auto& former : kFormerTables)
      if (same(table, former.table) && connection.tableExists(former.before)) {
        connection.exec(QString("exec sp_rename '%1', '%2'").arg(former.before, former.table));
        renameFormerColumns(connection, table);
        return;
      }
    schema::create(connection, schema::table(table));
  }
}

void ensureColumns(sql::Connection& connection, const QString& table, const QStringList& columns) {
  static const QRegularExpression primaryKey(" (constraint \\w+ )?primary key( nonclustered)?");
  ensureTable(connection, table);
  renameFormerColumns(connection, table);
  const schema::Table wanted = schema::table(table);
  const QList<sql::ColumnInfo> present = connection.columns(table);
  for (const QString& name : columns) {
    const schema::Column& column = wanted.column(name);
    if (find(present, name)) continue;
    QString definition = column.definition;
    definition.remove(primaryKey);  // an old table may have another one
    connection.exec(QString("alter table %1 add [%2] %3").arg(wanted.name, column.name, definition));
    if (column.definition.contains("default 0"))
      connection.exec(QString("update %1 set [%2] = 0 where [%2] is null").arg(wanted.name, column.name));
  }
}

void widenColumn(sql::Connection& connection, const QString& table, const QString& column) {
  ensureColumns(connection, table, {column});
  static const QRegularExpression shape("^(\\w+)(?:\\((\\w+)\\))?");
  const QString definition = schema::table(table).column(column).definition;
  const QRegularExpressionMatch today = shape.match(definition);
  const int length = today.captured(2) == "max" ? -1 : today.captured(2).toInt();
  const QList<sql::ColumnInfo> columns = connection.columns(table);
  const sql::ColumnInfo* present = find(columns, column);
  const bool holdsAll = present->length == -1 || (length != -1 && present->length >= length);
  QString type = today.captured(1), wanted = today.captured(0);
  if (isText(type) && isText(present->type)) {
    if (present->type.startsWith('n') && !type.startsWith('n')) type = "nvarchar";
    const int kept = holdsAll ? present->length : length;
    wanted = type + (kept == -1 || kept > 4000 ? QString("(max)") : QString("(%1)").arg(kept));
  }
  if (present->type == type && holdsAll) return;
  connection.exec(QString("alter table %1 alter column [%2] %3").arg(table, column, wanted));
}

void ensureIndexes(sql::Connection& connection, const QString& table) {
  const schema::Table wanted = schema::table(table);
  for (const QString& index : wanted.indexes) {
    if (index.startsWith("create clustered") && !wanted.create.contains("primary key") &&
        !connection.isEmbedded())
      runUnlessDone(connection, QString("alter table %1 drop constraint PK_%1").arg(table));
    runUnlessDone(connection, index);
  }
}

void completeTable(sql::Connection& connection, const QString& table) {
  QStringList columns, texts;
  for (const schema::Column& column : schema::table(table).columns) {
    columns += column.name;
    if (isText(column.definition.section(' ', 0, 0))) texts += column.name;
  }
  const bool isNew = !connection.tableExists(table);
  ensureColumns(connection, table, columns);
  if (isNew) return;
  for (const sql::ColumnInfo& column : connection.columns(table))
    if (isText(column.type) && texts.contains(column.name, Qt::CaseInsensitive))
      widenColumn(connection, table, column.name);
}

void dropColumns(sql::Connection& connection, const QString& table, const QStringList& columns) {
  for (const QString& column : columns)
    if (hasColumn(connection, table, column))
      connection.exec("alter table " + table + " drop column " + connection.column(table, column));
}

void recreateViews(sql::Connection& connection) {
  constexpr char kGone[] = "V_TKB_Lop";  // of earlier releases; nothing reads it any more
  if (connection.tableExists(kGone)) connection.exec(QString("drop view ") + kGone);
  const QList<schema::Object>& views = schema::views();
  for (auto view = views.rbegin(); view != views.rend(); ++view)
    if (connection.tableExists(view->name)) connection.exec("drop view " + view->name);
  for (const schema::Object& view : views) connection.exec(view.create);
}

void recreateRoutines(sql::Connection& connection) {
  QStringList present;
  for (const sql::Row object : connection.query("select name from sysobjects where type in ('FN', 'P')"))
    present += object.text(0).toLower();
  for (const schema::Object& routine : schema::routines()) {
    if (present.contains(routine.name.toLower()))
      connection.exec("drop " + routine.kind + " " + routine.name);
    connection.exec(routine.create);
  }
}

}  // namespace upgrade
