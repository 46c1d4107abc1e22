#include "rules/grades/results/periodresult.h"

#include "rules/grades/book/openunits.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/regulation22.h"

namespace grades {

Average sumsOf(const StudentMarks& student, Period period, Attempt attempt) {
  return attempt == Attempt::First
             ? TinhDiemTBToanKhoa(student, period, false, MarkKind::FirstAverage, Restudied::FirstAttempt)
             : TinhDiemTBToanKhoa(student, period);
}

std::optional<double> averageOf(const StudentMarks& student, Period period, Attempt attempt) {
  if (student.regulation().by22()) {
    const TongHop22 sums = TinhDiemTBToanKhoa22(student, period);
    if (sums.SoTC <= 0) return {};
    return attempt == Attempt::First ? sums.firstAverage() : sums.finalAverage();
  }
  const Average sums = sumsOf(student, period, attempt);
  return sums.credits > 0 ? std::optional(sums.value) : std::nullopt;
}

std::optional<double> averageWhenOver(const StudentMarks& student, Period period) {
  return isOpen(student, period) ? std::nullopt : averageOf(student, period);
}

Classification RecalcKetQuaSV(const StudentMarks& student, Period period, double average) {
  switch (student.regulation().periods) {
    case PeriodRule::Average:
      return XepLoaiHocLuc(student, shownAverage(student.regulation(), average));
    case PeriodRule::FirstAttempts:
      return XepLoaiHocLucKy(student, average, period);
    case PeriodRule::EachUnit:
      return XepLoaiNamHoc(student, average, period);
    case PeriodRule::Decision22:
      return KiemTraThiLaiTN(student, average, TinhDiemTBToanKhoa22(student, period).retakeRatio(),
                             GetKyLuat(student, period, true).level);
    case PeriodRule::None:
      break;
  }
  return {Rank::None, average, {}};
}

PeriodResult resultOf(const StudentMarks& student, Period period) {
  if (student.regulation().periods == PeriodRule::None) return {};
  const std::optional<double> average = averageWhenOver(student, period);
  if (!average) return {};
  const Classification result = RecalcKetQuaSV(student, period, *average);
  return {average, result.code, TenXepLoaiHocLuc(student.major().academic, result.code), result.note};
}

}  // namespace grades
