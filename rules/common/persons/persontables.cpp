#include "rules/common/persons/persontables.h"

#include "rules/common/database.h"

namespace {

constexpr const char* kStudentTables[] = {
    "udeHoSoSV",   "udeHoSoSVe",    "udeQTHT",         "udeNgoaiNgu",  "udemiengiam",
    "udeMienThi",  "udeKhenthuong", "udeGiaDinh",      "udeKyLuat",    "udeRenluyen",
    "udeDiemdanh", "udeKetQua",     "udeLopHocPhanCT", "udeHocLai",    "udeKhoaThiCT",
    "udeThucTap",  "udeVanBang",    "udeVayVon",       "udeTotNghiep", "udeKeHoachDKy",
};
constexpr const char* kFeeTables[] = {"udeHocPhi", "udeChiTietHP"};
constexpr const char* kStaffTables[] = {
    "udeHosoGV",    "udeQTHT_GV",    "udeNgoaiNgu_GV", "udeQTCT_GV", "udeKhenthuong_GV",
    "udeKyluat_GV", "udeGiadinh_GV", "UdeHocPhan_GV",  "udeRights",
};

template <size_t N>
QStringList existing(const char* const (&names)[N]) {
  QStringList tables;
  for (const char* name : names)
    if (db().tableExists(name)) tables += name;
  return tables;
}

}  // namespace

QStringList studentTables() { return existing(kStudentTables) + feeTables(); }
QStringList feeTables() { return existing(kFeeTables); }
QStringList staffTables() { return existing(kStaffTables); }

QString markTable(const QString& code) {
  const QString name = "udediem" + code.left(5);
  return db().tableExists(name) ? db().table(name) : QString();
}
