#include "rules/common/lookups/people.h"

#include <QDir>

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/picturefile.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/texts/texts.h"
#include "system/clock.h"

namespace {

CachedStudents<Student>& students() {
  static CachedStudents<Student> table(
      "udeHoSoSV",
      "select mahs, masv, Hoten, sohs, ngaySinh, NoiSinh, MaChucvu, ChucVu, diaChi, Mobile, Email, btvh, luu "
      "from udeHoSoSV where mahs like ?",
      [](Student& student, const sql::Row& row) {
        student = {.code = row.text("mahs"),
                   .name = row.text("Hoten"),
                   .number = row.text("masv"),
                   .fileNumber = row.text("sohs"),
                   .birthDate = row.text("ngaySinh"),
                   .birthplace = row.text("NoiSinh"),
                   .office = row.text("MaChucvu"),
                   .position = row.text("ChucVu"),
                   .address = row.text("diaChi"),
                   .mobile = row.text("Mobile"),
                   .email = row.text("Email"),
                   .takesGeneral = row.flag("btvh"),
                   .archived = row.flag("luu")};
      });
  return table;
}

struct Diploma {
  QString decision, bookNumber;
};

Diploma diplomaOf(const QString& student) {
  static CachedStudents<Diploma> table("udeVanBang",
                                       "select mahs, SoQD, SoVaoSo from udeVanBang where mahs like ?",
                                       [](Diploma& diploma, const sql::Row& row) {
                                         diploma = {row.text("SoQD"), row.text("SoVaoSo")};
                                       });
  return table[student];
}

}  // namespace

Student GetHoSoSV(const QString& code) { return students()[code]; }

QString GetMaSV(const QString& code) { return options().ma58 ? GetHoSoSV(code).number : code; }

QString GetMaSVCaption() {
  const Options& chosen = options();
  return !chosen.ma58 ? "Mã HS" : chosen.tenGoiMaSV.isEmpty() ? "Mã SV" : chosen.tenGoiMaSV;
}

QString GetMaSVFromRs(const sql::Row& student) { return student.text(options().ma58 ? "masv" : "mahs"); }

QString GetMaHsBySV(const QString& shown) {
  if (!options().ma58 || shown.isEmpty()) return shown;
  return db().value("select mahs from udeHoSoSV where masv = ?", {shown}).text();
}

Student GetCanBoLop(const QString& classCode) {
  const Category* monitor = findCategory("CO", 1);
  if (!monitor) return {};
  QStringList monitors;
  for (const Student& student : students().ofClass(classCode))
    if (student.office == monitor->code) monitors += student.code;
  leaveOut(monitors, Purpose::Results);
  return GetHoSoSV(monitors.value(0));
}

int CountSVLop(const QString& classCode) {
  return int(db().value("select count(*) from udeHoSoSV where (luu = 0 or luu is null) and mahs like ?",
                        {classCode + '%'})
                 .integer());
}

QString GetCongTyThucTap(const QString& student) {
  struct Placement {
    QString company;
    QDate ends;
  };
  static CachedStudents<Placement> placements(
      "udeThucTap",
      "select t.mahs, d.TenDT, t.NgayKt from udeThucTap t left join UdeDoiTac d on t.Congty = d.MaDT "
      "where t.mahs like ? order by t.lan",
      [](Placement& latest, const sql::Row& row) {
        // Without a last day an internship is over once the next one is registered.
        if (!row.isNull("TenDT") || !latest.ends.isValid()) latest = {row.text("TenDT"), row.date("NgayKt")};
      });
  const Placement latest = placements[student];
  return latest.ends.isValid() && latest.ends < sys::today() ? QString() : latest.company;
}

QString GetSoQDVanBang(const QString& student) {
  const QString decision = diplomaOf(student).decision;
  return decision.isEmpty() ? options().SoQD : decision;
}

QString GetSoVaoSoVanBang(const QString& student, const QString& without) {
  const QString number = diplomaOf(student).bookNumber;
  return number.isEmpty() ? without : "Số vào sổ: " + number;
}

QStringList photoPlaces(const QString& code) {
  // Numbers and names of classes are whatever somebody typed: they must not lead out of the folder.
  static const QRegularExpression fileName(R"(^(?!.*\.\.)[^/\\:*?"<>|\x00-\x1f]+$)");
  const auto isFileName = [](const QString& text) { return fileName.match(text).hasMatch(); };
  if (code.size() != kStudentCode) return isFileName(code) ? QStringList{code} : QStringList();
  const QString classCode = code.left(kClassCode), className = GetLopHPInfo(classCode);
  const auto placesOf = [&](const QString& file) {
    if (!isFileName(file) || file == "0") return QStringList();
    QStringList places{file};
    if (isFileName(className)) places += className + '/' + file;
    return places + QStringList(classCode + '/' + file);
  };
  const QString number = isApplicant(code) ? QString() : StripAccents(GetMaSV(code));
  // Photos keep their names when a school begins to show numbers in place of codes.
  const QStringList own = isApplicant(code) || number == code ? QStringList() : placesOf(code);
  if (!number.isEmpty()) return placesOf(number) + own;
  QStringList shared = placesOf(GetHoSoSV(code).fileNumber);  // each year has the same file numbers
  const QStringList ofClass = shared.isEmpty() ? shared : QStringList(shared.takeLast());
  return ofClass + own + shared;
}

QString GetHinhPath(const QString& code, const QString& folder) {
  if (folder.isEmpty()) return {};
  for (const QString& place : photoPlaces(code))
    if (const QString found = TimFileAnh(QDir(folder).filePath(place)); !found.isEmpty()) return found;
  return {};
}

QString GetHoSoNumberFilter(int fileNumber, const QString& applicant) {
  struct Package {
    double from = 0, to = 0;
    QString text;
  };
  static CachedTable<QList<Package>> packages(
      "udeGoiHS", "Nam", "select Nam, Tuso, Denso, Thongtin from udeGoiHS",
      [](QList<Package>& year, const sql::Row& row) {
        year.append({row.number("Tuso"), row.number("Denso"), row.text("Thongtin")});
      });
  if (fileNumber > 0)
    for (const Package& package : packages["20" + cohortOf(applicant)])
      if (package.from <= fileNumber && fileNumber <= package.to) return package.text;
  return {};
}

Staff staffOf(const QString& code) {
  static CachedTable<Staff> table(
      "udeHosoGV", "mahs", "select mahs, Hoten, VietTat, GioChuan from udeHosoGV",
      [](Staff& one, const sql::Row& row) {
        one = {row.text("mahs"), row.text("Hoten"), row.text("VietTat"), row.number("GioChuan")};
      });
  return table[code];
}

QString GetHoTenGV(const QString& code) { return staffOf(code).name; }

QString GetVietTatHoSoGV(const QString& code) {
  const Staff one = staffOf(code);
  return one.shortName.isEmpty() ? one.name : one.shortName;
}

QString GetMaHsByAccount(const QString& account) {
  static CachedTable<QString> codes("udeHosoGV", "account",
                                    "select account, mahs from udeHosoGV where account <> ''",
                                    [](QString& code, const sql::Row& row) { code = row.text("mahs"); });
  return codes[account];
}
