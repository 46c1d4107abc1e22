#include "data/school/school.h"

#include "rules/common/accountscope.h"
#include "rules/common/texts/names.h"
#include "rules/upgrade/schema.h"
#include "rules/upgrade/shape.h"
#include "rules/upgrade/upgrade.h"
#include "system/secrets.h"

namespace school {

void createEmpty(sql::Connection& connection) {
  sql::Transaction transaction(connection);
  for (const schema::Table& table : schema::tables()) schema::create(connection, table);
  for (const schema::Object& view : schema::views()) connection.exec(view.create);
  for (const schema::Object& routine : schema::routines()) connection.exec(routine.create);

  for (const char* table : {"udeTieuthuc", "udeCongThuc", "udeSysFields", "udeSysTabs", "udeTieuChi",
                            "udeDiaPhuong", "udeConfig"})
    schema::insert(connection, schema::seed(table));
  upgrade::markAllDone(connection);
  connection.exec("insert into countHit (SoTruyCap) values (0)");
  connection.exec(
      "insert into udeHosoGV (mahs, Hoten, tenviet, VietTat, account, accountRight) "
      "values (?, ?, ?, ?, ?, ?)",
      {"0000000", "Quản trị hệ thống", NameSortKey("Quản trị hệ thống"), "Quản trị", "ADMIN",
       AccountScope::kWholeSchool});
  transaction.commit();
}

void createOutside(sql::Connection& connection, const QString& kind) {
  sql::Transaction transaction(connection);
  for (const schema::Table& table : schema::outsideTables(kind)) schema::create(connection, table);
  transaction.commit();
}

void setPassword(sql::Connection& connection, const QString& account, const QString& password) {
  sql::Transaction transaction(connection);  // a database without a school stays as it was
  // An old database has no room for a hash yet, and it is upgraded only after somebody got in.
  upgrade::widenColumn(connection, "udeHosoGV", "matkhau");
  if (connection.exec("update udeHosoGV set matkhau = ? where account = ?",
                      {sys::hashPassword(password), account}) == 0)
    throw std::runtime_error("no member of staff has the account " + account.toStdString());
  transaction.commit();
}

}  // namespace school
