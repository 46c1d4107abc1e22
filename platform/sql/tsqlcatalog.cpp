#include "sql/tsqlcatalog.h"

#include <vector>

#include "sql/tsqltypes.h"

using namespace Qt::StringLiterals;

namespace sql::tsql {
namespace {

constexpr char kObjects[] =
    "SELECT name COLLATE vietnamese AS name, rowid AS id, CASE type WHEN 'table' THEN 'U ' ELSE 'V ' END "
    "COLLATE vietnamese AS xtype, CASE type WHEN 'table' THEN 'U ' ELSE 'V ' END COLLATE vietnamese AS type "
    "FROM sqlite_schema WHERE type IN ('table', 'view') AND name NOT GLOB 'sqlite_*' AND name NOT GLOB '~*'";

constexpr char kColumns[] =
    "SELECT c.name COLLATE vietnamese AS name, o.rowid AS id, c.cid + 1 AS colid, "
    "1 - c.\"notnull\" AS isnullable FROM sqlite_schema AS o JOIN pragma_table_xinfo(o.name) AS c "
    "WHERE o.type IN ('table', 'view') AND o.name NOT GLOB 'sqlite_*' AND o.name NOT GLOB '~*'";

/// An index is stored under its table's name and its own. None is clustered, which would be indid 1.
constexpr char kIndexes[] =
    "SELECT substr(i.name, length(o.name) + 2) COLLATE vietnamese AS name, o.rowid AS id, 2 AS indid "
    "FROM sqlite_schema AS i JOIN sqlite_schema AS o ON o.type = 'table' AND o.name = i.tbl_name COLLATE "
    "NOCASE "
    "WHERE i.type = 'index' AND i.name NOT GLOB 'sqlite_*'";

constexpr char kIndexColumns[] =
    "SELECT o.rowid AS id, 2 AS indid, c.cid + 1 AS colid FROM sqlite_schema AS i JOIN sqlite_schema AS o ON "
    "o.type = 'table' AND o.name = i.tbl_name COLLATE NOCASE JOIN pragma_index_info(i.name) AS c WHERE "
    "i.type = 'index'";

constexpr char kTablesView[] =
    "SELECT 'dbo' COLLATE vietnamese AS TABLE_SCHEMA, name COLLATE vietnamese AS TABLE_NAME, "
    "CASE type WHEN 'table' THEN 'BASE TABLE' ELSE 'VIEW' END COLLATE vietnamese AS TABLE_TYPE "
    "FROM sqlite_schema "
    "WHERE type IN ('table', 'view') AND name NOT GLOB 'sqlite_*' AND name NOT GLOB '~*'";

constexpr char kColumnsView[] =
    "SELECT 'dbo' COLLATE vietnamese AS TABLE_SCHEMA, o.name COLLATE vietnamese AS TABLE_NAME, "
    "c.name COLLATE vietnamese AS COLUMN_NAME, c.cid + 1 AS ORDINAL_POSITION, "
    "CASE c.\"notnull\" WHEN 0 THEN 'YES' ELSE 'NO' END COLLATE vietnamese AS IS_NULLABLE, "
    "CASE c.type WHEN 'INTEGER' THEN 'int' ELSE substr(c.type, 1, instr(c.type || '(', '(') - 1) END "
    "COLLATE vietnamese AS DATA_TYPE, "
    "CASE WHEN c.type LIKE '%char(%' THEN CAST(substr(c.type, instr(c.type, '(') + 1) AS INTEGER) END "
    "AS CHARACTER_MAXIMUM_LENGTH "
    "FROM sqlite_schema AS o JOIN pragma_table_xinfo(o.name) AS c "
    "WHERE o.type IN ('table', 'view') AND o.name NOT GLOB 'sqlite_*' AND o.name NOT GLOB '~*'";

std::vector<CatalogView> views() {
  const Type name{Kind::NVarChar, 128}, mark{Kind::Char, 2};
  return {
      {u"sysobjects"_s,
       QLatin1String(kObjects),
       {columnOf(u"name"_s, name), columnOf(u"id"_s, kInt), columnOf(u"xtype"_s, mark),
        columnOf(u"type"_s, mark)}},
      {u"syscolumns"_s,
       QLatin1String(kColumns),
       {columnOf(u"name"_s, name), columnOf(u"id"_s, kInt), columnOf(u"colid"_s, kInt),
        columnOf(u"isnullable"_s, kInt)}},
      {u"sysindexes"_s,
       QLatin1String(kIndexes),
       {columnOf(u"name"_s, name), columnOf(u"id"_s, kInt), columnOf(u"indid"_s, kInt)}},
      {u"sysindexkeys"_s,
       QLatin1String(kIndexColumns),
       {columnOf(u"id"_s, kInt), columnOf(u"indid"_s, kInt), columnOf(u"colid"_s, kInt)}},
      {u"information_schema.tables"_s,
       QLatin1String(kTablesView),
       {columnOf(u"TABLE_SCHEMA"_s, name), columnOf(u"TABLE_NAME"_s, name), columnOf(u"TABLE_TYPE"_s, name)}},
      {u"information_schema.columns"_s,
       QLatin1String(kColumnsView),
       {columnOf(u"TABLE_SCHEMA"_s, name), columnOf(u"TABLE_NAME"_s, name), columnOf(u"COLUMN_NAME"_s, name),
        columnOf(u"ORDINAL_POSITION"_s, kInt), columnOf(u"IS_NULLABLE"_s, name),
        columnOf(u"DATA_TYPE"_s, name), columnOf(u"CHARACTER_MAXIMUM_LENGTH"_s, kInt)}},
  };
}

}  // namespace

const CatalogView* catalogView(const QString& name) {
  static const std::vector<CatalogView> known = views();
  for (const CatalogView& each : known)
    if (each.name.compare(name, Qt::CaseInsensitive) == 0) return &each;
  return nullptr;
}

}  // namespace sql::tsql
