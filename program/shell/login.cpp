#include "program/shell/login.h"

#include <stdexcept>

#include "program/common/database.h"
#include "program/common/session.h"
#include "program/common/settings.h"
#include "reportlib/core/clsreport.h"
#include "system/secrets.h"

namespace shell {

void logIn(const QString& typedAccount, const QString& password) {
  const QString account = typedAccount.trimmed().toUpper();
  if (account.isEmpty()) throw std::runtime_error("Phải có tên người sử dụng");

  const sql::Recordset staff = db().query(
      "select mahs, Hoten, matkhau, accountRight, tendv from udeHosoGV "
      "left join udeDonvi on madv = left(mahs, 3) where account = ?",
      {account});
  // The hash is computed for unknown names too, so that the answer's time doesn't tell which names exist.
  static const QString nobody = sys::hashPassword("");
  const QString hash = staff.isEmpty() ? nobody : staff.first().text("matkhau");
  if (!sys::checkPassword(password, hash) || staff.isEmpty() || password.isEmpty())
    throw std::runtime_error("Kiểm tra lại tên người dùng và mật khẩu truy cập");

  const sql::Row person = staff.first();
  gNhanVien = account;
  gIsAdmin = account == "ADMIN";
  gMaHs = person.text("mahs").trimmed();
  gHoTen = person.text("Hoten");
  gTenDonVi = person.text("tendv");
  gAccountRight = gIsAdmin ? "9999" : person.text("accountRight").trimmed();
}

void loadSchool() {
  LoadOptions();
  gDonViCapTren = GetConfig("DonViCapTren");
  gDonVi = GetConfig("DonVi");
  gDiaChi = GetConfig("qeldiachi");
  gDienThoai = GetConfig("qeldienthoai");
  gWebSite = GetConfig("webtruong");

  clsReport& reports = gReport();
  reports.DonViCapTren(gDonViCapTren);
  reports.DonVi(gDonVi);
  reports.diaChi(gDiaChi);  // after the two names, whose lines it may move
  reports.cPhone(gDienThoai);
  reports.cWebSite(gWebSite);
  reports.TruongDaydu(QString(gDonVi).replace(u'|', u' '));
  reports.TruongXD(gDonVi);
}

}  // namespace shell
