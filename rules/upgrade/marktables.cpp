#include "rules/upgrade/marktables.h"

#include "rules/upgrade/schema.h"
#include "rules/upgrade/shape.h"
#include "widgets/progress.h"

namespace upgrade {

void CreateTableDiem(sql::Connection& connection, const QString& table) {
  schema::create(connection, schema::table(table));
}

void TaoBangdiem(sql::Connection& connection, const QString& firstDigit) {
  const sql::Recordset majors = connection.query(
      "select manganh from udeNganh where manganh like ? order by manganh", {firstDigit + "%"});
  ui::Progress progress(majors.rowCount(), "Tạo bảng điểm");
  for (const sql::Row major : majors) {
    completeTable(connection, "udediem" + major.text(0).trimmed());
    progress.step();
  }
}

QStringList markTables(sql::Connection& connection) {
  QStringList tables;
  for (const sql::Row major : connection.query("select manganh from udeNganh order by manganh"))
    if (const QString table = "udediem" + major.text(0).trimmed(); connection.tableExists(table))
      tables += table;
  return tables;
}

}  // namespace upgrade
