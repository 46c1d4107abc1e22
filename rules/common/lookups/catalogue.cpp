#include "rules/common/lookups/catalogue.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/settings.h"

namespace {

void readName(QString& name, const sql::Row& row) { name = row.text("name"); }

CachedTable<Major>& majors() {
  static CachedTable<Major> table("udeNganh", "manganh", "select * from udeNganh",
                                  [](Major& major, const sql::Row& row) {
                                    major = {.code = row.text("manganh"),
                                             .name = row.text("tennganh"),
                                             .nameE = row.text("tennganhE"),
                                             .description = row.text("Mota"),
                                             .duration = row.text("ThoiGian"),
                                             .faculty = row.text("KhoaQuanly"),
                                             .terms = row.integer("sohk"),
                                             .ended = row.flag("ketthuc")};
                                  });
  return table;
}

CachedTable<CourseUnit>& courseUnits() {
  static CachedTable<CourseUnit> table("udeHocPhan", "mahp",
                                       "select mahp, TenHP, TenHPE, VietTat, macongthuc, heso, sogio, "
                                       "lythuyet, thuchanh, tietkiemtra, monkt, btvh, TNbtvh from udeHocPhan",
                                       [](CourseUnit& unit, const sql::Row& row) {
                                         unit = {.code = row.text("mahp"),
                                                 .name = row.text("TenHP"),
                                                 .nameE = row.text("TenHPE"),
                                                 .shortName = row.text("VietTat"),
                                                 .formula = row.text("macongthuc"),
                                                 .credits = row.number("heso"),
                                                 .hours = row.number("sogio"),
                                                 .theoryHours = row.number("lythuyet"),
                                                 .practiceHours = row.number("thuchanh"),
                                                 .testHours = row.number("tietkiemtra"),
                                                 .isTest = row.flag("monkt"),
                                                 .isGeneral = row.flag("btvh"),
                                                 .isGeneralExam = row.flag("TNbtvh")};
                                       });
  return table;
}

CachedTable<SchoolClass>& classes() {
  static CachedTable<SchoolClass> table("udeLop", "Malop",
                                        "select Malop, tenLop, khoa, Namhoc, LichHoc, NgayBD, NgayKt, "
                                        "ngaythi, DiaDiemTN, MaGV, ketthuc from udeLop",
                                        [](SchoolClass& one, const sql::Row& row) {
                                          one = {.code = row.text("Malop"),
                                                 .name = row.text("tenLop"),
                                                 .cohort = row.text("khoa"),
                                                 .years = row.text("Namhoc"),
                                                 .schedule = row.text("LichHoc"),
                                                 .begins = row.date("NgayBD"),
                                                 .ends = row.date("NgayKt"),
                                                 .examDate = row.text("ngaythi"),
                                                 .examPlace = row.text("DiaDiemTN"),
                                                 .teacher = row.text("MaGV"),
                                                 .ended = row.flag("ketthuc")};
                                        });
  return table;
}

}  // namespace

Major majorOf(const QString& code) { return majors()[code.left(kMajorCode)]; }

QString GetTenNganh(const QString& code, bool withDescription) {
  const Major major = majorOf(code);
  return withDescription && !major.description.isEmpty() ? major.name + '(' + major.description + ')'
                                                         : major.name;
}

QString GetTenNganhE(const QString& code) { return majorOf(code).nameE; }
int GetSoHocKyNganh(const QString& code) { return majorOf(code).terms; }

CourseUnit GetHocPhanInfo(const QString& code, const QString& student) {
  if (code.size() >= kCourseUnitCode) return courseUnits()[code];
  return {.code = code,
          .name = student.size() > kMajorCode ? GetTenDiem(student.left(kMajorCode), code) : QString()};
}

QString GetTenHP(const QString& code) {
  const CourseUnit unit = courseUnits()[code];
  return unit.shortName.isEmpty() ? unit.name : unit.shortName;
}

QString GetTenDiem(const QString& major, const QString& component) {
  static CachedTable<QString> names(
      "udeNganhDiem", "code", "select manganh + '.' + MaDiem as code, tendiem as name from udeNganhdiem",
      readName);
  return component.isEmpty() ? QString() : names[major + '.' + QString(component).remove("TN")];
}

bool GetTNBTVH(const QString& unit, bool* isExam) {
  if (!options().btvh) return false;
  const CourseUnit found = courseUnits()[unit];
  if (isExam) *isExam = found.isGeneral && found.isGeneralExam;
  return found.isGeneral;
}

bool IsHocPhanBTVH(const QString& unit, const QString& student) {
  return GetTNBTVH(unit) && !(student.size() == 12 && GetHoSoSV(student).takesGeneral);
}

QString GetMaDiemTong() {
  const Category* overall = findCategory("KD", 100);
  return overall ? overall->code : QString();
}

QString GetMaDiemTrongSo(const QString& unit, double weight) {
  static CachedTable<QString> components(
      "udeCongThuc", "code", "select mact + '.' + MaDiem as code, MaDiem as name from udeCongThuc", readName);
  const QString formula = courseUnits()[unit].formula;
  for (const Category& component : categories("KD"))
    if (float(component.weight) == float(weight) && !components[formula + '.' + component.code].isEmpty())
      return component.code;
  return {};
}

SchoolClass GetThongTinLop(const QString& code) { return classes()[code.left(kClassCode)]; }

bool isLaterIntake(const QString& code, const QString& other) {
  if (cohortOf(code) != cohortOf(other)) return cohortYear(code) > cohortYear(other);
  const QDate ends = GetThongTinLop(other).ends, begins = GetThongTinLop(code).begins;
  return ends.isValid() && begins > ends && schoolYearOf(begins) <= cohortYear(code);
}

QString GetNamHocLop(const QString& code) { return GetThongTinLop(code).years; }
QString GetKhoaLop(const QString& code) { return GetThongTinLop(code).cohort; }

QString GetTenLopHP(const QString& group) {
  static CachedTable<QString> names("udeLopHocPhan", "malopHP",
                                    "select malopHP, tenLop as name from udeLopHocPhan", readName);
  return names[group];
}

QString GetLopHPInfo(const QString& code) {
  return isGroup(code) ? GetTenLopHP(code) : GetThongTinLop(code).name;
}

QString GetLopHPListText(const QString& codes) {
  QStringList names;
  for (const QString& code : codes.split(',', Qt::SkipEmptyParts)) names << GetLopHPInfo(code);
  return names.join('\n');
}

QString GetTenDV(const QString& unit) {
  static CachedTable<QString> names("udeDonvi", "madv", "select madv, tendv as name from udeDonvi", readName);
  return names[unit];
}

QString GetTenDonViMa(const QString& code) { return GetTenDV(code.left(kUnitCode)); }

Room GetPhongHoc(int id) {
  static CachedTable<Room> rooms("udePhongHoc", "ID", "select ID, maPhong, sochohoc from udePhongHoc",
                                 [](Room& room, const sql::Row& row) {
                                   room = {row.text("maPhong"), row.integer("sochohoc")};
                                 });
  return id ? rooms[QString::number(id)] : Room();
}

QString GetTenBangLuong(const QString& code) {
  static CachedTable<QString> names("bangluong", "mabl", "select mabl, ten as name from bangluong", readName);
  const QString name = names[code], scale = code.size() > 3 ? names[code.left(3)] : QString();
  return name.isEmpty() || scale.isEmpty() ? name : name + ", " + scale;
}

QString GetTenDiaPhuong(const QString& code) {
  static CachedTable<QString> names("udeDiaPhuong", "madp", "select madp, TenDP as name from udeDiaPhuong",
                                    readName);
  const QString place = code.trimmed();
  QStringList parts{names[place]};
  if (place.size() > 5) parts << names[place.left(4)];
  if (place.size() > 2) parts << names[place.left(2)];
  parts.removeAll(QString());
  return parts.join(", ");
}

QString FormatFieldValue(const QString& kind, const QString& value) {
  const QString name = kind.toUpper();
  const bool isZero = value.toDouble() == 0 && value.compare("True", Qt::CaseInsensitive) != 0;
  if (name == "11") return isZero ? "0" : "1";
  if (name == "4") return isZero ? QString() : value;
  bool isNumber = false;
  name.toInt(&isNumber);
  if (isNumber) return value;
  if (name == "MDP" || name == "MTR" || name == "MDQ") return GetTenDiaPhuong(value);
  return name == "MBL" ? GetTenBangLuong(value) : GetTieuThuc(value);
}
