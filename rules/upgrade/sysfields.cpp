#include "rules/upgrade/sysfields.h"

#include <QRegularExpression>

#include "rules/upgrade/shape.h"

namespace {

constexpr char kStaff[] = "udeHosoGV";

QString columnType(const QString& kind, int size) {
  if (kind == "3") return "int";
  if (kind == "4") return "float";
  if (kind == "11") return "bit";
  if (kind == "135") return "smalldatetime";
  return "nvarchar(" + QString::number(size) + ")";
}

}  // namespace

void AddSysField(sql::Connection& connection, const QString& field, const QString& caption, int size,
                 const QString& kind, const QString& table) {
  static const QRegularExpression name("^\\w+$");
  if (!name.match(field).hasMatch()) throw std::runtime_error("not a column name: " + field.toStdString());
  if (!upgrade::hasColumn(connection, table, field))
    connection.exec("alter table " + connection.table(table) + " add [" + field + "] " +
                    columnType(kind, size));
  if (!connection.value("select top 1 ID from udeSysFields where tab = ? and TenField = ?", {table, field})
           .isNull())
    return;

  // Lists of students and applicants show a new field until the school decides otherwise.
  const sql::Value shown =
      table.compare(QLatin1String(kStaff), Qt::CaseInsensitive) == 0 ? sql::Value() : sql::Value(1);
  connection.exec(
      "insert into udeSysFields (stt, tab, TenField, TenGoi, Kieu, Kichthuoc, hidden, ViewList, Tuyensinh) "
      "values (10, ?, ?, ?, ?, ?, 0, ?, ?)",
      {table, field, caption, kind, size, shown, shown});
}

void AddSysFieldGV(sql::Connection& connection, const QString& field, const QString& caption, int size,
                   const QString& kind) {
  AddSysField(connection, field, caption, size, kind, kStaff);
}
