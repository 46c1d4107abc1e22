#include "sql/embeddedschema.h"

#include <sqlite3.h>

#include "sql/tsql.h"
#include "sql/tsqlwritten.h"

using namespace Qt::StringLiterals;

namespace sql::tsql {
namespace {

[[noreturn]] void refuse(const QString& why) { throw Error(Error::Kind::Failed, why); }

/// Runs a statement and gives its rows as texts, Null as a null string.
QList<QStringList> run(sqlite3* database, const QString& sql, const QStringList& params = {}) {
  sqlite3_stmt* handle = nullptr;
  const QByteArray text = sql.toUtf8();
  int code = sqlite3_prepare_v2(database, text.data(), int(text.size()), &handle, nullptr);
  const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> statement(handle, sqlite3_finalize);
  for (int i = 0; i < params.size(); ++i) {
    const QByteArray param = params[i].toUtf8();
    sqlite3_bind_text(handle, i + 1, param.data(), int(param.size()), SQLITE_TRANSIENT);
  }
  QList<QStringList> rows;
  while (code == SQLITE_OK && (code = sqlite3_step(handle)) == SQLITE_ROW) {
    QStringList& row = rows.emplace_back();
    for (int i = 0; i < sqlite3_column_count(handle); ++i)
      row << QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(handle, i)));
    code = SQLITE_OK;
  }
  if (code != SQLITE_OK && code != SQLITE_DONE)
    throw Error(Error::Kind::Failed, QString::fromUtf8(sqlite3_errmsg(database)),
                sqlite3_extended_errcode(database));
  return rows;
}

const QString kRoutines = u"~routines"_s;

/// In the order of `createTable`.
QString columnText(const StoredColumn& column) {
  const QString name = quotedName(column.name);
  if (column.identity) {
    const QString key =
        column.keyName.isEmpty() ? QString() : u"CONSTRAINT "_s + quotedName(column.keyName) + u' ';
    return name + u" INTEGER "_s + key + u"PRIMARY KEY AUTOINCREMENT"_s;
  }
  QString text = name + u' ' + declarationOf(column.type);
  if (column.type.isText()) text += u" COLLATE vietnamese";
  if (column.notNull) text += u" NOT NULL";
  if (column.initial.isEmpty()) return text;
  if (!column.initialName.isEmpty()) text += u" CONSTRAINT "_s + quotedName(column.initialName);
  return text + u" DEFAULT ("_s + column.initial + u')';
}

StoredTable readTable(sqlite3* database, const QString& name) {
  StoredTable table;
  const auto known =
      run(database, u"SELECT name, sql FROM sqlite_schema WHERE type = 'table' AND name = ? COLLATE NOCASE"_s,
          {name});
  if (known.isEmpty() || !sameName(known[0][0], name)) refuse(u"Không có bảng \"%1\""_s.arg(name));
  table.name = known[0][0];
  const QString text = known[0][1];
  for (const QStringList& row :
       run(database, u"SELECT name, type, \"notnull\", dflt_value, pk FROM pragma_table_xinfo(?)"_s,
           {table.name})) {
    StoredColumn column{row[0], typeDeclared(row[1]), row[2] == u"1", row[4] != u"0", row[3]};
    if (column.identity) column.type = kInt;
    static const QRegularExpression constraint(u" CONSTRAINT \"([^\"]+)\" (DEFAULT|PRIMARY)"_s);
    const qsizetype line = text.indexOf(u"\n  "_s + quotedName(column.name) + u' ');
    if (line >= 0) {
      const QString named = constraint.match(text.mid(line + 1).section(u'\n', 0, 0)).captured(1);
      (column.identity ? column.keyName : column.initialName) = named;
    }
    table.columns.push_back(column);
  }
  for (const QStringList& row :
       run(database, u"SELECT name, \"unique\" FROM pragma_index_list(?)"_s, {table.name})) {
    Key key;
    key.primary = row[0].startsWith(table.name + u'!', Qt::CaseInsensitive);
    key.unique = row[1] == u"1";
    key.name = row[0].mid(table.name.size() + 1);
    for (const QStringList& part :
         run(database, u"SELECT name, \"desc\" FROM pragma_index_xinfo(?) WHERE key = 1"_s, {row[0]}))
      key.columns.push_back({part[0], part[1] == u"1"});
    table.keys.push_back(key);
  }
  return table;
}

StoredColumn& columnNamed(StoredTable& table, const QString& name) {
  for (StoredColumn& column : table.columns)
    if (sameName(column.name, name)) return column;
  refuse(u"Bảng \"%1\" không có cột \"%2\""_s.arg(table.name, name));
}

/// Puts `changed` in the place of `old` with its rows. `sources` holds for each new column what it is filled
/// with; an empty text leaves the default.
void rebuild(sqlite3* database, const StoredTable& old, const StoredTable& changed,
             const QStringList& sources) {
  StoredTable built = changed;
  built.name = changed.name + u"~"_s;
  run(database, createTable(built));
  QStringList targets, values;
  for (qsizetype i = 0; i < sources.size(); ++i) {
    if (sources[i].isEmpty()) continue;
    targets << quotedName(changed.columns[size_t(i)].name);
    values << sources[i];
  }
  run(database, u"INSERT INTO "_s + quotedName(built.name) + u" ("_s + targets.join(u", ") + u") SELECT "_s +
                    values.join(u", ") + u" FROM "_s + quotedName(old.name));
  const bool numbered = std::any_of(changed.columns.begin(), changed.columns.end(),
                                    [](const StoredColumn& column) { return column.identity; });
  if (numbered) {
    // Numbers of deleted rows don't come back.
    run(database, u"DELETE FROM sqlite_sequence WHERE name = ?"_s, {built.name});
    run(database, u"INSERT INTO sqlite_sequence SELECT ?, seq FROM sqlite_sequence WHERE name = ?"_s,
        {built.name, old.name});
  }
  run(database, u"DROP TABLE "_s + quotedName(old.name));
  // Views stay as they are: one that reads a lost column fails when it is used, as on a server.
  run(database, u"PRAGMA legacy_alter_table = ON"_s);
  run(database, u"ALTER TABLE %1 RENAME TO %2"_s.arg(quotedName(built.name), quotedName(changed.name)));
  run(database, u"PRAGMA legacy_alter_table = OFF"_s);
  for (const Key& key : changed.keys) run(database, createIndex(changed.name, key));
}

void dropConstraint(StoredTable& table, const QString& name) {
  for (auto key = table.keys.begin(); key != table.keys.end(); ++key) {
    if (!sameName(key->name, name)) continue;
    table.keys.erase(key);
    return;
  }
  for (StoredColumn& column : table.columns) {
    if (sameName(column.keyName, name)) return column.keyName.clear();
    if (!sameName(column.initialName, name)) continue;
    column.initial.clear();
    column.initialName.clear();
    return;
  }
  refuse(u"Bảng \"%1\" không có ràng buộc \"%2\""_s.arg(table.name, name));
}

/// What a server refuses for a column that an index or key relies on: all but more room for its texts, and
/// Null in a primary key.
void requireChangeable(const StoredTable& table, const StoredColumn& column, const StoredColumn& wanted) {
  bool isIndexed = !column.keyName.isEmpty(), isPrimary = isIndexed;
  for (const Key& key : table.keys)
    for (const KeyColumn& part : key.columns)
      if (sameName(part.name, column.name)) {
        isIndexed = true;
        isPrimary = isPrimary || key.primary;
      }
  const bool isSame = wanted.type == column.type && wanted.notNull == column.notNull;
  const bool grows = wanted.type.kind == column.type.kind && column.type.isText() &&
                     !column.type.isPadded() && wanted.type.length >= column.type.length;
  if ((isIndexed && !isSame && !grows) || (isPrimary && !wanted.notNull))
    refuse(u"Khóa hoặc chỉ mục còn dùng cột \"%1\" của bảng \"%2\""_s.arg(column.name, table.name));
}

}  // namespace

void addKey(StoredTable& table, const Key& key) {
  if (!key.primary) return table.keys.push_back(key);
  const auto isPrimary = [](const Key& other) { return other.primary; };
  const auto hasKey = [](const StoredColumn& column) { return !column.keyName.isEmpty(); };
  if (std::any_of(table.keys.begin(), table.keys.end(), isPrimary) ||
      std::any_of(table.columns.begin(), table.columns.end(), hasKey))
    refuse(u"Bảng \"%1\" đã có khóa chính"_s.arg(table.name));
  StoredColumn& first = columnNamed(table, key.columns.front().name);
  if (first.identity && key.columns.size() == 1)
    first.keyName = key.name;
  else
    table.keys.push_back(key);
}

QString indexName(const QString& table, const QString& index, bool primary) {
  return table + (primary ? u'!' : u'.') + index;
}

QString createTable(const StoredTable& table) {
  QStringList lines;
  for (const StoredColumn& column : table.columns) lines << u"\n  "_s + columnText(column);
  return u"CREATE TABLE "_s + quotedName(table.name) + u" ("_s + lines.join(u',') + u"\n)"_s;
}

QString createIndex(const QString& table, const Key& key) {
  QStringList columns;
  for (const KeyColumn& column : key.columns)
    columns << quotedName(column.name) + (column.descending ? u" DESC"_s : QString());
  return (key.unique ? u"CREATE UNIQUE INDEX "_s : u"CREATE INDEX "_s) +
         quotedName(indexName(table, key.name, key.primary)) + u" ON "_s + quotedName(table) + u" ("_s +
         columns.join(u", ") + u')';
}

QStringList keepRoutine(const QString& name, const QString& text) {
  const QString table = quotedName(kRoutines);
  return {u"CREATE TABLE IF NOT EXISTS "_s + table +
              u" (name nvarchar(128) PRIMARY KEY COLLATE vietnamese, text ntext)"_s,
          u"INSERT INTO "_s + table + u" VALUES ("_s + quoted(name) + u", "_s + quoted(text) + u')'};
}

void dropRoutine(sqlite3* database, const QString& name, bool ifExists) {
  if (Schema(database).routine(name).isEmpty()) {
    if (!ifExists) refuse(u"Không có hàm \"%1\""_s.arg(name));
    return;
  }
  run(database, u"DELETE FROM "_s + quotedName(kRoutines) + u" WHERE name = ?"_s, {name});
}

QString routineObjects() {
  const QString mark = u"CASE WHEN text LIKE 'func%' THEN 'FN' ELSE 'P ' END"_s;
  return u" UNION ALL SELECT name, -rowid, "_s + mark + u", "_s + mark + u" FROM "_s + quotedName(kRoutines);
}

bool sameName(const QString& a, const QString& b) {
  if (a.compare(b, Qt::CaseInsensitive) != 0) return false;
  static const QSet<QString> letters{"ch", "gi", "kh", "ng", "nh", "ph", "qu", "th", "tr"};
  for (qsizetype i = 0; i + 1 < a.size(); ++i) {
    const auto isSplit = [i](const QString& name) { return name[i].isLower() && name[i + 1].isUpper(); };
    if (isSplit(a) != isSplit(b) && letters.contains(a.sliced(i, 2).toLower())) return false;
  }
  return true;
}

QList<ColumnInfo> Schema::columns(const QString& table) const {
  const auto made = made_.constFind(table.toLower());
  return made == made_.cend() ? embeddedColumns(database_, table) : *made;
}

bool Schema::hasRoutines() const { return !embeddedColumns(database_, kRoutines).isEmpty(); }

QString Schema::routine(const QString& name) const {
  if (!hasRoutines()) return {};
  const auto found =
      run(database_, u"SELECT text FROM "_s + quotedName(kRoutines) + u" WHERE name = ?"_s, {name});
  return found.isEmpty() ? QString() : found[0][0];
}

QString viewTypes(const QList<ColumnInfo>& columns) {
  QStringList types;
  for (const ColumnInfo& column : columns) types << declarationOf(typeOf(column));
  return u"/* "_s + types.join(u", ") + u" */"_s;
}

void alterTable(sqlite3* database, const TableChange& change) {
  const StoredTable old = readTable(database, change.table);
  StoredTable table = old;
  QStringList sources;
  for (const StoredColumn& column : old.columns) sources << quotedName(column.name);
  bool rebuilds = false;

  if (!change.newName.isEmpty()) {
    rebuilds = true;
    if (change.renamedColumn.isEmpty())
      table.name = change.newName;
    else
      columnNamed(table, change.renamedColumn).name = change.newName;
    for (Key& key : table.keys)
      for (KeyColumn& column : key.columns)
        if (sameName(column.name, change.renamedColumn)) column.name = change.newName;
  }
  for (const StoredColumn& wanted : change.change) {
    rebuilds = true;
    StoredColumn& column = columnNamed(table, wanted.name);
    requireChangeable(table, column, wanted);
    const size_t at = size_t(&column - table.columns.data());
    ColumnInfo target = columnOf(column.name, wanted.type);
    sources[qsizetype(at)] = assigned({sources[qsizetype(at)], column.type}, target);
    column.type = wanted.type;
    column.notNull = wanted.notNull;
  }
  for (const QString& name : change.dropConstraints) {
    rebuilds = true;
    dropConstraint(table, name);
  }
  for (const QString& name : change.dropColumns) {
    rebuilds = true;
    const qsizetype at = &columnNamed(table, name) - table.columns.data();
    for (const Key& key : table.keys)
      for (const KeyColumn& column : key.columns)
        if (sameName(column.name, name)) refuse(u"Chỉ mục \"%1\" còn dùng cột \"%2\""_s.arg(key.name, name));
    table.columns.erase(table.columns.begin() + at);
    sources.removeAt(at);
  }
  for (const TableChange::Default& value : change.defaults) {
    rebuilds = true;
    StoredColumn& column = columnNamed(table, value.column);
    column.initial = value.value;
    column.initialName = value.name;
  }
  QStringList plainColumns;
  for (const StoredColumn& column : change.add) {
    for (const StoredColumn& other : table.columns)
      if (sameName(other.name, column.name))
        refuse(u"Bảng \"%1\" đã có cột \"%2\""_s.arg(table.name, column.name));
    const bool plain = !column.identity && !column.notNull && column.initial.isEmpty();
    if (plain)
      plainColumns << columnText(column);
    else
      rebuilds = true;
    table.columns.push_back(column);
    // Rows that exist get the default only where they need one.
    sources << (column.notNull || column.identity ? QString() : u"NULL"_s);
  }
  for (const Key& key : change.addKeys) {
    addKey(table, key);
    if (key.primary) rebuilds = true;
  }

  if (rebuilds) return rebuild(database, old, table, sources);
  for (const QString& column : plainColumns)
    run(database, u"ALTER TABLE "_s + quotedName(table.name) + u" ADD COLUMN "_s + column);
  for (size_t i = old.keys.size(); i < table.keys.size(); ++i)
    run(database, createIndex(table.name, table.keys[i]));
}

}  // namespace sql::tsql

namespace sql {

QList<ColumnInfo> embeddedColumns(sqlite3* database, const QString& table) {
  using namespace tsql;
  const QString known =
      u"SELECT type, sql, name FROM sqlite_schema WHERE type IN ('table', 'view') AND name = ? "
      "COLLATE NOCASE"_s;
  const auto found = run(database, known, {table});
  if (found.isEmpty() || !sameName(found[0][2], table)) return {};
  QStringList viewed;
  if (found[0][0] == u"view")
    viewed = found[0][1].section(u"/* "_s, 1, 1).section(u" */"_s, 0, 0).split(u", "_s);
  const QString keyColumns =
      u"SELECT c.name FROM pragma_index_list(?1) AS i JOIN pragma_index_info(i.name) AS c "
      "WHERE i.name LIKE ?1 || '!%'"_s;
  QStringList keys;
  for (const QStringList& row : run(database, keyColumns, {found[0][2]})) keys << row[0];
  QList<ColumnInfo> columns;
  for (const QStringList& row :
       run(database, u"SELECT name, type, \"notnull\", pk FROM pragma_table_xinfo(?)"_s, {table})) {
    const bool identity = row[3] != u"0";
    const QString declared = viewed.value(columns.size(), row[1]);
    ColumnInfo column = columnOf(row[0], identity ? kInt : typeDeclared(declared));
    column.identity = identity;
    column.nullable = !identity && row[2] == u"0";
    column.key = keys.isEmpty() ? identity : keys.contains(row[0]);
    columns << column;
  }
  return columns;
}

}  // namespace sql
