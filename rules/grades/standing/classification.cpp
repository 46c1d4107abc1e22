#include "rules/grades/standing/classification.h"

#include "rules/grades/standing/graduation.h"
#include "system/numberformat.h"

namespace grades {
namespace {

// clang-format off
/// Where the codes of an average begin.
struct Band { double from; int code; };
constexpr Band kBands[] = {{9, 7}, {8, 6}, {7, 5}, {6, 4}, {5, 3}, {4, 2}, {0, 1}};

/// School-year rule: the code of an average falls by one when a unit is below the minimum, or when more units than
/// allowed failed at the first attempt.
struct YearBand { double from; int code; double minimum; int firstFailures; };
constexpr int kAny = 1000;
constexpr YearBand kYearBands[] = {
    {9,   7, 7, 0   },
    {8,   6, 6, 0   },
    {7,   5, 5, 1   },
    {6,   4, 5, kAny},
    {5,   3, 4, kAny},
    {3.5, 2, 3, kAny},
    {0,   1, 0, kAny},
};
// clang-format on

struct PeriodFailures {
  bool belowMinimum = false;
  int first = 0;
};
PeriodFailures failuresOf(const StudentMarks& student, Period period, double minimum, MarkKind kind) {
  PeriodFailures failures;
  for (const PlannedUnit& planned : student.rules->plan) {
    const QString& unit = planned.course.code;
    if (!period.holds(planned.term) || !student.takes(planned.course) ||
        !counts(GetLoaiMienThi(student, unit)))
      continue;
    const double first = GetDiemMon(student, unit, MarkKind::FirstAverage).number();
    const double mark = kind == MarkKind::FirstAverage ? first : GetDiemMon(student, unit, kind).number();
    if (first < kPass) ++failures.first;
    if (mark < minimum) failures.belowMinimum = true;
  }
  return failures;
}

/// More than 5 % of the credits failed at the first attempt, or discipline that counts for results.
bool graduatesLower(const StudentMarks& student) {
  const Average first = TinhDiemTBToanKhoa(student, Period::all(), true, MarkKind::FirstAverage);
  return (first.credits > 0 && first.failedCredits / first.credits > 0.05) ||
         std::ranges::any_of(student.discipline, [](const DisciplineRecord& record) {
           return record.counted && !record.form.isEmpty();
         });
}

}  // namespace

int plainCode(double average) {
  if (average <= 0) return 0;
  return std::ranges::find_if(kBands, [&](const Band& band) { return average >= band.from; })->code;
}

Classification XepLoaiHocLuc(const StudentMarks& student, double average, bool graduation, double owed) {
  Classification result{0, sys::roundHalfUp(average, 2), {}};
  if (graduation) {
    const ZeroWeightMark exam = GetDiemTotNghiep(student);
    const double mark = !exam.code.isEmpty() && IsMienThi(student, exam.code) ? kPass : exam.mark;
    if (mark < kPass || owed > 0 || CoMonDieuKienNo(student)) return result;
  }
  result.code = plainCode(result.average);
  if (result.code > 5 && graduation && student.regulation().mode != StudyMode::BesideWork &&
      graduatesLower(student))
    --result.code;
  return result;
}

Classification XepLoaiHocLucKy(const StudentMarks& student, double average, Period period) {
  Classification result{0, shownAverage(student.regulation(), average), {}};
  result.code = plainCode(result.average);
  if (result.code >= 5 && student.regulation().level != Level::Elementary &&
      KiemTraTyLeNoKy(student, period, 20))
    --result.code;
  return result;
}

Classification XepLoaiNamHoc(const StudentMarks& student, double average, Period period, MarkKind kind) {
  Classification result{0, shownAverage(student.regulation(), average), {}};
  if (result.average <= 0) return result;
  const YearBand& band =
      *std::ranges::find_if(kYearBands, [&](const YearBand& b) { return result.average >= b.from; });
  const PeriodFailures failures = failuresOf(student, period, band.minimum, kind);
  result.code = band.code - (failures.belowMinimum || failures.first > band.firstFailures ? 1 : 0);
  return result;
}

int GetMaXepLoai(const StudentMarks& student, int term, bool graduation) {
  return XepLoaiHocLuc(student, TinhDiemTBToanKhoa(student, Period::before(term)).value, graduation).code;
}

ClassificationName TenXepLoaiHocLuc(const Scale& academic, int code, bool graduation) {
  if (graduation && code < 3) return {"Không đạt", {}, {}};
  if (graduation && code == 10) return {"Không đủ điều kiện", {}, {}};
  if (code == 8) return {};
  if (code == 9) return {"Không", {}, {}};
  const double point = code < 2 ? 0 : code == 2 ? 3 : code + 2;
  const Category* item = itemAt(academic, point);
  if (!item) return {" ", {}, {}};
  return {item->name, item->nameE, item->code};
}

QString TenXepLoai(int code, bool graduation) {
  static const QStringList names{"Kém", "Kém",  "Yếu",      "Trung bình", "Trung bình khá",
                                 "Khá", "Giỏi", "Xuất sắc", "",           "Không"};
  return graduation && code < 3 ? "KHÔNG ĐẠT" : names.value(code);
}

QString TenXepLoaiEN(const QString& name) {
  static const QHash<QString, QString> words{{"Trung bình", "Pass"},
                                             {"Trung bình khá", "Strong-pass"},
                                             {"Khá", "Credit"},
                                             {"Giỏi", "Distinction"},
                                             {"Xuất sắc", "High Distinction"}};
  return words.value(name);
}

QString GetXepLoaiEnglish(int code) {
  static const QStringList words{"Average", "Fairly", "Good", "Very good", "Excellent"};
  return words.value(code - 3);
}

}  // namespace grades
