#include "rules/common/currentuser.h"

#include "rules/common/accountscope.h"
#include "rules/common/cachedtable.h"
#include "rules/common/session.h"

sql::Recordset accountRecord(const QString& account) {
  return db().query(
      "select udeHosoGV.ID, account, mahs, Hoten, matkhau, accountRight, tendv from udeHosoGV "
      "left join udeDonvi on madv = left(mahs, 3) where account = ?",
      {account});
}

void setCurrentUser(const sql::Row& record) {
  gUserRecord = record.integer("ID");
  gNhanVien = record.text("account").trimmed().toUpper();
  gIsAdmin = gNhanVien == "ADMIN";
  gMaHs = record.text("mahs").trimmed();
  gHoTen = record.text("Hoten");
  gTenDonVi = record.text("tendv");
  gAccountRight = gIsAdmin ? AccountScope::kWholeSchool : record.text("accountRight").trimmed();
}

sql::Recordset followCurrentUser() {
  if (gUserRecord == 0) return {};
  const sql::Recordset known = db().query(
      "select udeHosoGV.ID, account, udeHosoGV.mahs, Hoten, accountRight, tendv, udeRights.mahs as holder, "
      "menukey, quyen from udeHosoGV left join udeDonvi on madv = left(udeHosoGV.mahs, 3) "
      "left join udeRights on udeRights.mahs in (udeHosoGV.mahs, udeHosoGV.mahs + 'TKB') "
      "where udeHosoGV.ID = ? and len(account) > 0",
      {gUserRecord});
  if (!known.isEmpty()) {
    setCurrentUser(known.first());
  } else {
    gIsAdmin = false;
    gAccountRight.clear();
  }
  return known;
}

bool isAdministrator() {
  static JudgedMemory judged;
  if (judged.mustReadAnew()) followCurrentUser();
  return gIsAdmin;
}
