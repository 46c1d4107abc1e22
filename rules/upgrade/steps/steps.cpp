#include "rules/upgrade/steps/steps.h"

#include "rules/upgrade/marktables.h"
#include "rules/upgrade/schema.h"
#include "rules/upgrade/shape.h"

namespace upgrade {
namespace {

QStringList split(const char* names) { return QString::fromUtf8(names).split(", "); }

/// The field's whole line of the dictionary, with its group and its place.
void ensureField(Run& run, const QString& table, const QString& field) {
  schema::Rows seed = schema::seed("udeSysFields");
  seed.rows.removeIf([&](const QStringList& row) {
    return row[seed.column("tab")].compare(table, Qt::CaseInsensitive) != 0 ||
           row[seed.column("TenField")].compare(field, Qt::CaseInsensitive) != 0;
  });
  if (seed.rows.isEmpty())
    throw std::runtime_error("no field " + field.toStdString() + " in the dictionary of " +
                             table.toStdString());
  if (run.db.value("select top 1 ID from udeSysFields where tab = ? and TenField = ?", {table, field})
          .isNull())
    schema::insert(run.db, seed);
}

void ensureCategory(Run& run, const QString& group) {
  QStringList present;
  for (const sql::Row row : run.db.query("select ma from udeTieuthuc where ma like ?", {group + "%"}))
    present += row.text(0).trimmed().toUpper();
  if (present.contains(group) || present.contains(group + "01")) return;
  schema::Rows seed = schema::seed("udeTieuthuc");
  const int code = seed.column("ma");
  seed.rows.removeIf(
      [&](const QStringList& row) { return !row[code].startsWith(group) || present.contains(row[code]); });
  if (!seed.rows.isEmpty()) schema::insert(run.db, seed);
}

}  // namespace

QString config(sql::Connection& connection, const QString& key, const QString& preset) {
  const sql::Value value = connection.value("select VarValue from udeConfig where VarName = ?", {key});
  return value.isNull() ? preset : value.text();
}

Action tables(const char* names) {
  return [names](Run& run) {
    for (const QString& table : split(names)) ensureTable(run.db, table);
  };
}

Action columns(const char* table, const char* names) {
  return [=](Run& run) { ensureColumns(run.db, table, split(names)); };
}

Action widen(const char* table, const char* names) {
  return [=](Run& run) {
    for (const QString& column : split(names)) widenColumn(run.db, table, column);
  };
}

Action fields(const char* table, const char* names) {
  return [=](Run& run) {
    ensureColumns(run.db, table, split(names));
    ensureColumns(run.db, "udeSysFields", {"Nhom", "ViewList", "Tuyensinh", "HocPhi", "KiemTra"});
    for (const QString& field : split(names)) ensureField(run, table, field);
  };
}

Action categories(const char* groups) {
  return [=](Run& run) {
    ensureColumns(run.db, "udeTieuthuc", {"tenE", "an", "stt", "madn"});
    widenColumn(run.db, "udeTieuthuc", "ma");
    for (const QString& group : split(groups)) ensureCategory(run, group);
  };
}

Action indexes(const char* tables) {
  return [=](Run& run) {
    for (const QString& table : split(tables)) {
      completeTable(run.db, table);
      ensureIndexes(run.db, table);
    }
  };
}

Action views() {
  return [](Run& run) {
    for (const char* source : {"udeHoSoSV", "udeHosoGV", "udeLop", "udeHocPhan", "udeCongThuc", "udeTieuthuc",
                               "udeKhoaThi", "udeKhoaThiCT", "udeTKB", "udeTKBCT", "udeTKB_GV", "udeThucTap"})
      completeTable(run.db, source);
    recreateViews(run.db);
  };
}

Action routines() {
  return [](Run& run) { recreateRoutines(run.db); };
}

Action run(const char* statement) {
  return [=](Run& run) { run.db.exec(statement); };
}

Action onMarkTables(const char* statement) {
  return [=](Run& run) {
    for (const QString& table : markTables(run.db))
      run.db.exec(QString(statement).replace("{table}", run.db.table(table)));
  };
}

Action markTableColumns(const char* names) {
  return [=](Run& run) {
    for (const QString& table : markTables(run.db)) ensureColumns(run.db, table, split(names));
  };
}

void markTableIndexes(Run& run) {
  for (const QString& table : markTables(run.db)) ensureIndexes(run.db, table);
}

}  // namespace upgrade
