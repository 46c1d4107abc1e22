#include "rules/upgrade/shape.h"

#include <QRegularExpression>

#include "rules/upgrade/schema.h"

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

/// The names of a table's indexes and keys. They are asked for, since a statement that fails because its work
/// is done already takes the whole transaction with it on a server.
struct Indexes {
  QStringList names;
  QString clustered;
};

Indexes indexesOf(sql::Connection& connection, const QString& table) {
  Indexes found;
  for (const sql::Row index : connection.query(
           "select i.name, i.indid from sysindexes i inner join sysobjects o on o.id = i.id where o.name = ?",
           {table})) {
    found.names += index.text("name");
    if (index.integer("indid") == 1) found.clustered = index.text("name");
  }
  return found;
}

/// Of all indexes and keys of a table.
QStringList indexedColumns(sql::Connection& connection, const QString& table) {
  QStringList columns;
  for (const sql::Row column : connection.query(
           "select distinct c.name from sysindexkeys k inner join sysobjects o on o.id = k.id inner join "
           "syscolumns c on c.id = k.id and c.colid = k.colid where o.name = ?",
           {table}))
    columns += column.text(0);
  return columns;
}

/// Of a statement that makes it.
QString nameOfIndex(const QString& index) { return index.section(" index ", 1).section(' ', 0, 0); }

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
  if (isText(type) && isText(present->type) && present->type.startsWith('n') && !type.startsWith('n'))
    type = "nvarchar";
  if (present->type == type && holdsAll) return;
  // A server lets only the length of an indexed column grow, where its texts have any length, and not without
  // end.
  if (indexedColumns(connection, table).contains(present->name, Qt::CaseInsensitive)) {
    if (holdsAll || length == -1 || !present->type.contains("var")) return;
    type = present->type;
  }
  if (isText(type) && isText(present->type)) {
    const int kept = holdsAll ? present->length : length;
    wanted = type + (kept == -1 || kept > 4000 ? QString("(max)") : QString("(%1)").arg(kept));
  }
  connection.exec(QString("alter table %1 alter column [%2] %3 %4")
                      .arg(table, present->name, wanted, present->nullable ? "null" : "not null"));
}

void makeUnicode(sql::Connection& connection, const QString& table, const QString& column) {
  const QList<sql::ColumnInfo> columns = connection.columns(table);
  const sql::ColumnInfo* present = find(columns, column);
  if (!present || present->type.startsWith('n')) return;
  const schema::Table wanted = schema::table(table);
  const Indexes indexes = indexesOf(connection, table);
  for (const QString& index : wanted.indexes)
    if (const QString name = nameOfIndex(index);
        index.contains(column, Qt::CaseInsensitive) && indexes.names.contains(name, Qt::CaseInsensitive))
      connection.exec("drop index " + name + " on " + wanted.name);
  const QString type = wanted.column(column).definition.section(' ', 0, 0);
  connection.exec(QString("alter table %1 alter column [%2] %3 %4")
                      .arg(wanted.name, present->name, type, present->nullable ? "null" : "not null"));
  ensureIndexes(connection, table);
}

void ensureIndexes(sql::Connection& connection, const QString& table) {
  const schema::Table wanted = schema::table(table);
  const Indexes present = indexesOf(connection, table);
  for (const QString& index : wanted.indexes) {
    if (present.names.contains(nameOfIndex(index), Qt::CaseInsensitive)) continue;
    if (index.startsWith("create clustered") && !present.clustered.isEmpty()) {
      // A table has one clustered index; one that the school made stays.
      const bool isKey = present.clustered.compare("PK_" + table, Qt::CaseInsensitive) == 0;
      if (!isKey || wanted.create.contains("primary key")) continue;
      connection.exec(QString("alter table %1 drop constraint PK_%1").arg(table));
    }
    connection.exec(index);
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
  QList<schema::Object> views = schema::views();
  // The school's web portal says what was entered there; ours only stands in where there is none.
  views.removeIf([&](const schema::Object& view) {
    return view.name == "v_nhaponline" && connection.tableExists(view.name);
  });
  for (auto view = views.rbegin(); view != views.rend(); ++view)
    if (connection.tableExists(view->name)) connection.exec("drop view " + view->name);
  for (const schema::Object& view : std::as_const(views)) connection.exec(view.create);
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
