#include "rules/admissions/packages.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"

namespace admissions {

sql::Recordset LoadGoiHS(int year) {
  return db().query("select * from udeGoiHS where Nam = ? order by ID", {year});
}

void SaveGoiHS(int year, sql::Recordset& packages) {
  requireRight(kPackagesCommand, Right::Edit);
  for (int package = 0; package < packages.rowCount(); ++package)
    if (packages.isAdded(package)) packages.set(package, "Nam", year);
  packages.update();
}

void requireUnused(qint64 package) {
  const Condition members = inPackage(package);
  if (db().value("select count(*) from udeHoSoSV where " + members.sql, members.values).flag())
    throw Refusal("Đã có hồ sơ gói này, không thể xoá được.");
}

void deletePackage(qint64 package) {
  sql::Transaction transaction(db());
  requireRight(kPackagesCommand, Right::Delete);
  requireUnused(package);
  db().exec("delete from udeGoiHS where ID = ?", {package});
  transaction.commit();
}

ui::ComboItems packageItems(int year) {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select ID, Tuso, Denso, Thongtin from udeGoiHS where Nam = ? order by Tuso", {year}))
    items.append({.text = row.text(1) + "->" + row.text(2),
                  .number = row.integer(0),
                  .more = {row.text(3), QString::number(year)}});
  return items;
}

Condition inPackage(qint64 package) {
  return {
      "exists (select 1 from udeGoiHS p where p.ID = ? and udeHoSoSV.sohs between p.Tuso and p.Denso "
      "and right(cast(p.Nam as nvarchar(10)), 2) = substring(udeHoSoSV.mahs, 6, 2))",
      {package}};
}

}  // namespace admissions
