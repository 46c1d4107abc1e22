#include "rules/common/currentuser.h"

#include "rules/common/accountscope.h"
#include "rules/common/database.h"
#include "rules/common/session.h"

sql::Recordset accountRecord(const QString& account) {
  return db().query(
      "select account, mahs, Hoten, matkhau, accountRight, tendv from udeHosoGV "
      "left join udeDonvi on madv = left(mahs, 3) where account = ?",
      {account});
}

void setCurrentUser(const sql::Row& record) {
  gNhanVien = record.text("account").trimmed().toUpper();
  gIsAdmin = gNhanVien == "ADMIN";
  gMaHs = record.text("mahs").trimmed();
  gHoTen = record.text("Hoten");
  gTenDonVi = record.text("tendv");
  gAccountRight = gIsAdmin ? AccountScope::kWholeSchool : record.text("accountRight").trimmed();
}
