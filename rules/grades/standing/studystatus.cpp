#include "rules/grades/standing/studystatus.h"

#include "rules/common/database.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/regulation22.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// Lowest cumulative average that lets a student stay, by school year; years left out have no limit.
double cumulativeLimit(int year) {
  switch (year) {
    case 1:
    case 4:
      return 0;
    case 2:
      return 4;
    case 3:
      return 4.5;
    default:
      return 4.8;
  }
}

constexpr int kLowConduct = 30;  ///< below it a student pauses

bool isDecided(const StudentMarks& student, int year, double credits) {
  return credits > 0 && !isOpen(student, Period::year(year));
}

QString statusBy22(const StudentMarks& student, int year) {
  TongHop22 sums = TinhDiemTBToanKhoa22(student, Period::year(year));
  if (!isDecided(student, year, sums.SoTC)) return {};
  TinhDiemTBHocKy22(student, sums, Period::upToYear(year));
  return XetHocTiep22(student.options(), sums.finalAverage(), sums.accumulatedAverage(), sums.NoTL,
                      GetKyLuat(student, Period::year(year), true).level);
}

}  // namespace

QString statusAfterYear(const StudentMarks& student, int year, double yearAverage) {
  const Regulation& rules = student.regulation();
  if (rules.by22()) return statusBy22(student, year);
  return rules.graduation == GraduationRule::College ? XetHocTiep(student, year)
                                                     : XetTinhTrangHocTap(student, year, yearAverage);
}

QString XetHocTiep(const StudentMarks& student, int year) {
  const Average ofYear = TinhDiemTBNamHoc(student, year);
  if (!isDecided(student, year, ofYear.credits)) return {};
  const Average cumulative = TinhDiemTBTichLuy(student, Period::upToYear(year));
  if (ofYear.value >= 5 && cumulative.failedCredits <= 25) return student.options().hocTiep;
  if (ofYear.value < 3.5 || cumulative.value < cumulativeLimit(year)) return "Thôi học";
  return "Ngừng học";
}

QString XetTinhTrangHocTap(const StudentMarks& student, int year, double yearAverage) {
  const Average ofYear = TinhDiemTBNamHoc(student, year);
  if (!isDecided(student, year, ofYear.credits)) return {};
  const bool by2017 = student.regulation().number == RegulationNumber::Vocational2017;
  const double average = sys::roundHalfUp(yearAverage != 0 ? yearAverage : ofYear.value, 1);
  const Average cumulative = TinhDiemTBTichLuy(student, Period::upToYear(year));
  const int level = by2017 ? 0 : GetKyLuat(student, Period::year(year), true).level;
  const double failed = by2017 ? 0 : cumulative.failedCredits;

  if (average < 4 || level == 3 || (year >= 2 && sys::roundHalfUp(cumulative.value, 1) < 4.5))
    return "Thôi học";
  const auto poorConduct = [&](int term) {
    const std::optional<int> mark = GetDiemRenLuyenHK(student, term);
    return mark > 0 && mark < kLowConduct;
  };
  if (poorConduct(2 * year - 1) && poorConduct(2 * year)) return "Ngừng học 'RL'";
  if (average >= 5 && failed <= 20 && level != 2) return "Học tiếp";
  return "Điều chỉnh tiến độ";
}

QString GetTinhTrangHocTap(double average, double failedCredits, std::optional<double> conduct,
                           int disciplineLevel) {
  if (average < 4 || disciplineLevel == 3) return "Thôi học";
  if (conduct && conduct < kLowConduct) return "Ngừng học 'RL'";
  if (average >= 5 && failedCredits <= 20)
    return disciplineLevel == 2 ? "Ngừng học (KL)" : "Tiếp tục học năm thứ hai";
  return "Ngừng tiến độ học tập";
}

Rank titleFor(Rank classification, double conduct) {
  if (classification < Rank::Good || classification > Rank::Excellent || conduct < 70) return Rank::NoTitle;
  const Rank byConduct = conduct >= 90 ? Rank::Excellent : conduct >= 80 ? Rank::VeryGood : Rank::Good;
  return std::min(classification, byConduct);
}

Rank XetDanhHieu(double average, double conduct, const QStringList& remarks, Rank classification) {
  const bool faultless = std::ranges::all_of(remarks, &QString::isEmpty);
  return average >= 7 && faultless ? titleFor(classification, conduct) : Rank::NoTitle;
}

Rank XetDanhHieuNam(const StudentMarks& student, int year, Rank classification) {
  const Average first = sumsOf(student, Period::year(year), Attempt::First);
  const bool failed = first.failedUnits > 0 || !GetKyLuat(student, Period::year(year), true).text.isEmpty() ||
                      TinhDiemTBNamHoc(student, year, MarkKind::FirstSitting).failedCredits > 0 ||
                      TinhDiemTBNamHoc(student, year, MarkKind::Final).failedCredits > 0;
  const Rank title = titleFor(classification, GetDiemRenLuyenNam(student, year).value_or(0));
  return first.value < 7 || failed || title == Rank::NoTitle ? Rank::Denied : title;
}

Rank XetDanhHieuKy(const StudentMarks& student, Period period, double average, double further, double conduct,
                   bool failed) {
  const DisciplineSummary discipline = GetKyLuat(student, period, true);
  if (average < 7 || further < kPass || failed || discipline.level != 0 || !discipline.text.isEmpty())
    return Rank::NoTitle;
  return titleFor(RecalcKetQuaSV(student, period, average).code, conduct);
}

QString TextDuDieuKienDuThi(double average, double failures) {
  return average >= kPass && failures == 0 ? "Đủ điều kiện dự thi" : "Không đủ điều kiện dự thi";
}

QString TextDat(double average, double failures) {
  return average >= kPass && failures == 0 ? "Đạt" : "Không đạt";
}

QHash<QString, QString> GetKhenThuong(const QStringList& students, int year) {
  QHash<QString, QStringList> awards;
  const Condition ofYear = year > 0 ? Condition{"Loai = 'NH' and HocKy = ?", {year}} : Condition{};
  for (const sql::Row row : StudentRows(students,
                                        "select mahs, Loai, HocKy, khenthuong from udeKetQua where " +
                                            ofYear.sql + " and len(khenthuong) > 0 and mahs %1 order by ID",
                                        ofYear.values))
    awards[row.text(0).trimmed()].append(
        QString("%1 (%2: %3)").arg(row.text(3), row.text(1).trimmed() == "HK" ? "HK" : "Năm", row.text(2)));
  QHash<QString, QString> texts;
  for (const QString& student : students)
    texts.insert(student, awards.contains(student) ? awards[student].join("; ") : "Không");
  return texts;
}

QSet<QString> CoKhenThuongNam(const QStringList& students, int year) {
  QSet<QString> awarded;
  for (const sql::Row row : StudentRows(students, "select mahs, Nam from udeKhenthuong where mahs %1")) {
    const QString student = row.text(0).trimmed();
    const int began = GetNamHocTuHocKy(2 * year, student).year.toInt();
    if (row.integer(1) == began || row.integer(1) == began + 1) awarded.insert(student);
  }
  return awarded;
}

}  // namespace grades
