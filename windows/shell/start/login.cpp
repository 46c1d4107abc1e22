#include "windows/shell/start/login.h"

#include <QVersionNumber>
#include <stdexcept>

#include "reportlib/core/clsreport.h"
#include "rules/common/audit.h"
#include "rules/common/currentuser.h"
#include "rules/common/database.h"
#include "rules/common/lookups/schoolweeks.h"
#include "rules/common/lostsecret.h"
#include "rules/common/messages.h"
#include "rules/common/portallogin.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/secrets.h"
#include "windows/shell/main/placeanddate.h"

namespace shell {

void logIn(const QString& typedAccount, const QString& password) {
  const QString account = typedAccount.trimmed().toUpper();
  if (account.isEmpty()) throw Refusal("Phải có tên người sử dụng");

  const sql::Recordset staff = accountRecord(account);
  if (!sys::checkPassword(password, staff.isEmpty() ? QString() : staff.first().text("matkhau"))) {
    // Whoever has no account may have typed a password in place of the name.
    if (!staff.isEmpty()) WriteAudit("Đăng nhập sai mật khẩu", staff.first().text("account"));
    throw Refusal("Kiểm tra lại tên người dùng và mật khẩu truy cập");
  }

  setCurrentUser(staff.first());
}

void loadSchool() {
  LoadOptions();
  prepareYearWeeks(GetServerDate().date());
  const StoredSettings school(
      {"DonViCapTren", "DonVi", "qeldiachi", "qeldienthoai", "webtruong", "dataTuyenSinh"});
  gDataTuyenSinh = school.value("dataTuyenSinh", gDataTuyenSinh);
  gDonViCapTren = school.value("DonViCapTren");
  gDonVi = school.value("DonVi");
  gDiaChi = school.value("qeldiachi");
  gDienThoai = school.value("qeldienthoai");
  gWebSite = school.value("webtruong");
  // The start form shows them before anything can be read from the database.
  rememberHere("Options", "DonVi", gDonVi);
  rememberHere("Options", "DiaChi", gDiaChi);
  rememberHere("Options", "DienThoai", gDienThoai);

  clsReport& reports = gReport();
  reports.DonViCapTren(gDonViCapTren);
  reports.DonVi(gDonVi);
  reports.diaChi(gDiaChi);
  reports.cPhone(gDienThoai);
  reports.cWebSite(gWebSite);
  reports.TruongDaydu(QString(gDonVi).replace(u'|', u' '));
  reports.TruongXD(gDonVi);
}

namespace {

/// The account may have another name when the program closes.
QString signedInAs;

/// The flag that the list of signed-in users is made of.
void setSignedIn(bool signedIn) {
  if (signedIn) signedInAs = gNhanVien;
  SetConfig("BatDau" + signedInAs, signedIn ? "1" : "0", GetServerNowText());
}

}  // namespace

void openSession() {
  loadSchool();
  usePlaceAndDate(readPlaceAndDate());
  SealSecrets({"passnguoigui", "qelServerSql_PasswordDK", "qelServerSql_PasswordTN"});
  readPortalLogin();
  if (gIsAdmin && isSecretLost("qelServerSql_PasswordDK"))
    ShowInfoMsg(lostSecretText("Mật khẩu dữ liệu đăng ký online"));
  rememberHere("Options", "user", gNhanVien);
  setSignedIn(true);
  WriteAudit("Đăng nhập chương trình");
}

void closeSession() {
  WriteAudit("Kết thúc chương trình");
  gClipSV.clear();
  gClipGV.clear();
  try {
    SetConfig("Mahstim", {});
    setSignedIn(false);
  } catch (const sql::Error& error) {
    qWarning("still counted as signed in: %s", error.what());
  }
}

QString versionAdvice(const QString& own, const QString& administrators) {
  if (administrators.isEmpty() || own == administrators) return {};
  const bool older = QVersionNumber::fromString(own) < QVersionNumber::fromString(administrators);
  return "Bạn đang sử dụng phiên bản Velmoran " + own + "\nADMIN đang sử dụng Phiên bản Velmoran " +
         administrators + "\n" +
         (older ? "Bạn liên hệ ADMIN để được hỗ trợ nâng cấp nhé."
                : "Nên sử dụng cùng phiên bản để khai thác phần mềm tốt hơn.") +
         "\nCảm ơn nhiều.";
}

QString noteVersion() {
  SetConfig(gIsAdmin ? QString("VerApp") : "VerApp" + gMaHs, gVersion);
  return gIsAdmin ? QString() : versionAdvice(gVersion, GetConfig("VerApp"));
}

}  // namespace shell
