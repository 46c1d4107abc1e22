#include "rules/administration/webcounts.h"

#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"

namespace {

/// Codes of office and task, each between commas.
QString followedRequests() {
  QString followed = ",";
  for (const sql::Row row :
       db().query("select VarValue from udeConfig where VarName like ?", {gMaHs + "yeucau[_]%"}))
    followed += row.text(0) + ',';
  return followed;
}

}  // namespace

int CountYeuCauMoi() {
  const QString lastLook = GetConfig("yeucau_lasttime", {}, Scope::User);
  const QDateTime since = lastLook.isEmpty() ? GetServerDate() : DateFromText(lastLook);
  const QString count = "select count(*) from udeYeucau where ngayGUI >= ?";
  if (gIsAdmin) return int(dbDangKy().value(count, {since}).integer());
  return int(dbDangKy()
                 .value(count + " and ? like '%' + isnull(maPhong, '') + isnull(MaCV, '') + '%'",
                        {since, followedRequests()})
                 .integer());
}

int CountNhapDiemOnline() {
  const QDateTime since = DateFromText(GetConfig("NgayCapNhatMoiNhat", "01/01/1900"));
  return int(
      db().value("select count(*) from v_nhaponline where convert(datetime, ngaynhapdiem, 103) >= ?", {since})
          .integer());
}
