#include "program/catalog/studentdeletion.h"

#include "program/common/audit.h"
#include "program/common/database.h"
#include "program/common/messages.h"

namespace catalog {
namespace {

constexpr const char* kTables[] = {
    "udeHosoSVE", "udeQTHT",   "udeNgoaiNgu",  "udeMienGiam", "udeKhenthuong", "udeKyluat",
    "udeGiadinh", "udeHocPhi", "udeKhoaThiCT", "udeHocLai",   "udeThucTap",    "udeLopHocPhanCT",
    "udeVanBang", "udeVayVon", "udeDiemDanh",  "udeHosoSV",
};

}  // namespace

int studentsUnder(const QString& code) {
  return int(db().value("select count(*) from udeHosoSV where mahs like ?", {code + '%'}).integer());
}

void deleteStudentsUnder(const QString& code) {
  const sql::Value students = code + '%';
  const sql::Recordset paid = db().query(
      "select distinct mahs, HoTen from udeHosoSV where mahs like ? and mahs in (select mahs from "
      "udeChiTietHP)",
      {students});
  if (!paid.isEmpty()) {
    constexpr int kNamed = 5;
    QStringList names;
    for (int i = 0; i < std::min(paid.rowCount(), kNamed); ++i) names += paid.row(i).text("HoTen");
    if (paid.rowCount() > kNamed) names += QString("và %1 người khác").arg(paid.rowCount() - kNamed);
    throw Refusal("Đã thu học phí cho hồ sơ: " + names.join(", ") + ". Nên không thể xoá được");
  }

  sql::Transaction transaction(db());
  const auto clear = [&](const QString& table) {
    if (db().tableExists(table))
      db().exec("delete from " + db().table(table) + " where mahs like ?", {students});
  };
  clear("udediem" + code.left(5));
  for (const char* table : kTables) clear(table);
  transaction.commit();
  WriteAudit("Xóa hồ sơ học viên: " + code);
}

}  // namespace catalog
