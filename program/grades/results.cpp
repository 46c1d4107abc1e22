#include "program/grades/results.h"

#include "program/grades/conduct.h"
#include "program/grades/graduation.h"
#include "program/grades/regulation22.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// How results are classified.
enum class Rule : quint8 {
  Basic,       ///< whole-course rule for terms and years, the average as a whole number for the course
  ByTerm,      ///< term rule
  ByYear,      ///< school-year rule
  Plain,       ///< bands of the average alone
  Vocational,  ///< the same; the course counts with its graduation components
  CourseOnly,  ///< terms and years have no result
  By22,
};

Rule ruleOf(const Regulation& regulation) {
  if (regulation.level < 3) return Rule::Basic;
  switch (regulation.pair()) {
    case 31: case 36: return Rule::ByTerm;
    case 32: return Rule::ByYear;
    case 33: return Rule::Plain;
    case 37: case 38: return Rule::By22;
    default: return regulation.mode == 3 ? Rule::Vocational : Rule::CourseOnly;
  }
}

Period periodOf(ResultKind kind, int number) {
  return kind == ResultKind::Course ? Period::all() : kind == ResultKind::Year ? Period::year(number) : Period::term(number);
}

Classification classify22(const StudentMarks& student, Period period, const TongHop22& summary) {
  return KiemTraThiLaiTN(student, summary.finalAverage(), summary.retakeRatio(),
                         GetKyLuat(student, period, true).level);
}

}  // namespace

PeriodResult resultOf(const StudentMarks& student, ResultKind kind, int number) {
  const Period period = periodOf(kind, number);
  const Rule rule = ruleOf(student.regulation());
  const bool course = kind == ResultKind::Course;
  const auto named = [&](double average, int code, bool graduation = false) {
    return PeriodResult{average, TenXepLoaiHocLuc(student.major().academic, code, graduation).name};
  };
  if (rule == Rule::By22) {
    const TongHop22 summary = TinhDiemTBToanKhoa22(student, period);
    return summary.SoTC > 0 ? named(summary.finalAverage(), classify22(student, period, summary).code) : PeriodResult{};
  }
  if (course && (rule == Rule::Vocational || rule == Rule::CourseOnly)) {
    const double average = TinhDiemTBToanKhoaTN(student).value;
    return named(average, XepLoaiTN(student, average).code);
  }
  const double average = course                     ? TinhDiemTBToanKhoa(student).value
                         : kind == ResultKind::Year ? TinhDiemTBNamHoc(student, number).value
                                                    : TinhDiemTBHocKy(student, number).value;
  switch (rule) {
    case Rule::Basic: {
      if (course) return named(average, GetMaXepLoai(student), true);
      const double shown = sys::formatNumber(average, GetDiemFormat(student.regulation())).toDouble();
      const int mode = student.regulation().mode;
      const bool vocationalYear = kind == ResultKind::Year && (mode == 3 || mode == 6);
      return named(shown, (vocationalYear ? XepLoaiTN(student, shown) : XepLoaiHocLuc(student, shown)).code);
    }
    case Rule::ByTerm: return named(average, XepLoaiHocLucKy(student, average, period).code);
    case Rule::ByYear: return named(average, XepLoaiNamHoc(student, average, period).code);
    case Rule::Plain:
    case Rule::Vocational: return named(average, XepLoaiTN(student, average).code);
    default: return {};
  }
}

Classification RecalcKetQuaSV(const StudentMarks& student, int regulation, Period period, const QString& pattern,
                              double average) {
  const double rounded = sys::formatNumber(average, pattern).toDouble();
  const double given = period.isWholeCourse() ? average : rounded;
  switch (regulation) {
    case 1: case 5: return XepLoaiHocLuc(student, rounded);
    case 2: case 6: return XepLoaiHocLucKy(student, given, period);
    case 4: return XepLoaiNamHoc(student, given, period);
    case 3: case 9: return XepLoaiTN(student, average);
    case kRegulation22: return classify22(student, period, TinhDiemTBToanKhoa22(student, period));
    default: return {0, average, {}};
  }
}

}  // namespace grades
