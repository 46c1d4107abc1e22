#include "data/school/sample.h"
#include "rules/upgrade/marktables.h"

namespace school {
namespace {

constexpr struct {
  const char* code;
  const char* shortName;
  const char* name;
  const char* english;
  const char* official;  ///< code in the state's list of trades
  int level, mode;       ///< as in `Level` and `StudyMode`
  const char* duration;
  const char* faculty;  ///< category KO
} kMajors[] = {
    {"10101", "CNTT", "Công nghệ thông tin", "Information technology", "6480201", 2, 1, "3 năm", "KO01"},
    {"10102", "ĐCN", "Điện công nghiệp", "Industrial electricity", "6520227", 2, 3, "3 năm", "KO01"},
    {"10103", "CNÔT", "Công nghệ ô tô", "Automotive technology", "5510216", 3, 7, "2 năm", "KO01"},
    {"10201", "KTDN", "Kế toán doanh nghiệp", "Business accounting", "5340302", 3, 3, "2 năm", "KO02"},
    {"10202", "QTKS", "Quản trị khách sạn", "Hotel management", "6810201", 2, 3, "3 năm", "KO02"},
    {"10203", "CBMA", "Kỹ thuật chế biến món ăn", "Culinary arts", "4810207", 4, 3, "1 năm", "KO02"},
};

/// What every major's students take at the end; weight 0 must be passed but counts in no mean.
constexpr struct {
  const char* code;
  const char* name;
  const char* shortName;
  double weight;
} kGraduation[] = {{"1", "Giáo dục chính trị", "CT", 0},
                   {"2", "Lý thuyết tổng hợp", "LTTH", 1},
                   {"3", "Thực hành nghề", "THN", 2}};

QHash<QString, CourseUnit> addCourseUnits(Sample& sample) {
  schema::Rows units = sampleRows("courseunits.tsv", "udeHocPhan");
  const int code = units.column("mahp"), credits = units.column("heso"), formula = units.column("macongthuc");
  const int theory = units.column("lythuyet"), practice = units.column("thuchanh");
  units.columns += {"sogio", "tietTuan", "loaiPhong", "maThi", "stt"};
  QHash<QString, CourseUnit> byCode;
  for (QStringList& unit : units.rows) {
    const int hours = unit[theory].toInt() + unit[practice].toInt();
    const bool inRoom = unit[practice].toInt() == 0;
    unit += {QString::number(hours), QString::number(hours / 15), inRoom ? "LP01" : "LP03",
             inRoom ? "TI01" : "TI04", QString::number(unit[code].right(4).toInt())};
    byCode[unit[code]] = {unit[code], unit[credits].toDouble(), unit[formula].right(1).toInt()};
  }
  schema::insert(sample.db, units);
  return byCode;
}

}  // namespace

void addCurricula(Sample& sample) {
  const QHash<QString, CourseUnit> units = addCourseUnits(sample);

  for (const auto& major : kMajors)
    sample.majors.push_back({.code = major.code,
                             .name = major.name,
                             .shortName = major.shortName,
                             .level = Level(major.level),
                             .mode = StudyMode(major.mode),
                             .terms = {}});
  const schema::Rows curricula = sampleRows("curricula.tsv", "udeNganh_HocPhan");
  Bulk plan(sample.db, "udeNganh_HocPhan", "manganh, HocKy, mahp, stt");
  for (const QStringList& row : curricula.rows) {
    const size_t term = row[1].toUInt();
    for (Major& major : sample.majors) {
      if (major.code != row[0]) continue;
      major.terms.resize(std::max(major.terms.size(), term));
      major.terms[term - 1].push_back(units.value(row[2]));
      plan.add({row[0], row[1].toInt(), row[2], int(major.terms[term - 1].size())});
    }
  }
  plan.finish();

  Bulk majors(sample.db, "udeNganh",
              "manganh, ketthuc, MaNganhDT, tennganh, tennganhE, ThoiGian, sohk, KhoaQuanly, vweb, stt");
  Bulk graduation(sample.db, "udeNganhdiem", "manganh, MaDiem, heso, tendiem, VietTat, chuyende, stt");
  Bulk official(sample.db, "udeTieuthuc", "ma, ten, tenE, trongso, Defa, stt");
  sample.db.exec("delete from udeTieuthuc where ma like 'T8%' and len(ma) > 2");
  int order = 0;
  for (const auto& major : kMajors) {
    const int terms = int(sample.majors[order].terms.size());
    ++order;
    for (const char* first : {"1", "2"}) {
      const QString code = first + QString(major.code).mid(1);
      majors.add({code, false, major.official, major.name, major.english, major.duration, terms,
                  major.faculty, true, order});
      upgrade::CreateTableDiem(sample.db, "udediem" + code);
    }
    for (const auto& component : kGraduation)
      graduation.add({major.code, component.code, component.weight, component.name, component.shortName,
                      false, QString(component.code).toInt()});
    official.add({QString("T8%1").arg(order, 2, 10, QChar('0')), major.name, major.official, int(major.level),
                  order == 1, order});
  }
  majors.finish();
  graduation.finish();
  official.finish();
}

}  // namespace school
