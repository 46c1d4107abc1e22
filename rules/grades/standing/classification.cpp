#include "rules/grades/standing/classification.h"

#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/graduation.h"
#include "system/numberformat.h"

namespace grades {
namespace {

// clang-format off
/// Where the ranks of an average begin.
struct Band { double from; Rank code; };
constexpr Band kBands[] = {{9, Rank::Excellent}, {8, Rank::VeryGood}, {7, Rank::Good}, {6, Rank::Fair},
                           {5, Rank::Average},   {4, Rank::Weak},     {0, Rank::Poor}};

/// School-year rule: the rank of an average falls by one when a unit is below the minimum, or when more units than
/// allowed failed at the first attempt.
struct YearBand { double from; Rank code; double minimum; int firstFailures; };
constexpr int kAny = 1000;
constexpr YearBand kYearBands[] = {
    {9,   Rank::Excellent, 7, 0   },
    {8,   Rank::VeryGood,  6, 0   },
    {7,   Rank::Good,      5, 1   },
    {6,   Rank::Fair,      5, kAny},
    {5,   Rank::Average,   4, kAny},
    {3.5, Rank::Weak,      3, kAny},
    {0,   Rank::Poor,      0, kAny},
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

/// More than 5 % of the credits failed at the first attempt, or discipline that is more than a reprimand.
bool graduatesLower(const StudentMarks& student) {
  const Average first = TinhDiemTBToanKhoa(student, Period::all(), true, MarkKind::FirstAverage);
  return (first.credits > 0 && first.failedCredits / first.credits > 0.05) ||
         GetKyLuat(student, Period::all(), true).level != 0;
}

}  // namespace

QString lowered(const QString& why) { return "Hạ bậc xếp loại do " + why; }

Rank plainCode(double average) {
  if (average <= 0) return Rank::None;
  return std::ranges::find_if(kBands, [&](const Band& band) { return average >= band.from; })->code;
}

Classification XepLoaiHocLuc(const StudentMarks& student, double average, bool graduation, double owed) {
  Classification result{Rank::None, sys::roundHalfUp(average, 2), {}};
  if (graduation) {
    const ZeroWeightMark exam = GetDiemTotNghiep(student);
    const double mark = !exam.code.isEmpty() && IsMienThi(student, exam.code) ? kPass : exam.mark;
    if (mark < kPass || owed > 0 || CoMonDieuKienNo(student)) return result;
  }
  result.code = plainCode(result.average);
  if (result.code > Rank::Good && graduation && student.regulation().mode != StudyMode::BesideWork &&
      graduatesLower(student))
    --result.code;
  return result;
}

Classification XepLoaiHocLucKy(const StudentMarks& student, double average, Period period) {
  Classification result{Rank::None, shownAverage(student.regulation(), average), {}};
  result.code = plainCode(result.average);
  if (result.code >= Rank::Good && student.regulation().level != Level::Elementary &&
      KiemTraTyLeNoKy(student, period, 20)) {
    --result.code;
    result.note = lowered("quá 20% số môn không đạt lần 1");
  }
  return result;
}

Classification XepLoaiNamHoc(const StudentMarks& student, double average, Period period, MarkKind kind) {
  Classification result{Rank::None, shownAverage(student.regulation(), average), {}};
  if (result.average <= 0) return result;
  const YearBand& band =
      *std::ranges::find_if(kYearBands, [&](const YearBand& b) { return result.average >= b.from; });
  const PeriodFailures failures = failuresOf(student, period, band.minimum, kind);
  result.code = band.code;
  if (failures.belowMinimum || failures.first > band.firstFailures) {
    --result.code;
    result.note = lowered(failures.belowMinimum ? "có môn dưới " + sys::formatNumber(band.minimum, {})
                                                : QString("có môn không đạt lần 1"));
  }
  return result;
}

ClassificationName TenXepLoaiHocLuc(const Scale& academic, Rank rank, bool graduation) {
  if (graduation && rank < Rank::Average) return {"Không đạt", {}, {}};
  if (graduation && rank == Rank::NotAdmitted) return {"Không đủ điều kiện", {}, {}};
  if (rank == Rank::NoTitle) return {};
  if (rank == Rank::Denied) return {"Không", {}, {}};
  const double point = rank < Rank::Weak ? 0 : rank == Rank::Weak ? 3 : int(rank) + 2;
  const Category* item = itemAt(academic, point);
  if (!item) return {" ", {}, {}};
  return {item->name, item->nameE, item->code};
}

std::pair<Rank, ClassificationName> rankNamed(const Scale& academic, const QString& name) {
  for (const Category& item : academic)
    if (item.name.compare(name, Qt::CaseInsensitive) == 0)
      return {plainCode(item.weight), {item.name, item.nameE, item.code}};
  return {Rank::None, {.name = name}};
}

QString TenXepLoai(Rank rank, bool graduation) {
  static const QStringList names{"Kém", "Kém",  "Yếu",      "Trung bình", "Trung bình khá",
                                 "Khá", "Giỏi", "Xuất sắc", "",           "Không"};
  return graduation && rank < Rank::Average ? "KHÔNG ĐẠT" : names.value(int(rank));
}

QString TenXepLoaiEN(const QString& name) {
  static const QHash<QString, QString> words{{"Trung bình", "Pass"},
                                             {"Trung bình khá", "Strong-pass"},
                                             {"Khá", "Credit"},
                                             {"Giỏi", "Distinction"},
                                             {"Xuất sắc", "High Distinction"}};
  return words.value(name);
}

QString GetXepLoaiEnglish(Rank rank) {
  static const QStringList words{"Average", "Fairly", "Good", "Very good", "Excellent"};
  return words.value(int(rank) - int(Rank::Average));
}

}  // namespace grades
