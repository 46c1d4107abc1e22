#include "rules/grades/results/graduationresult.h"

#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/meantfor.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/graduation.h"
#include "rules/grades/standing/regulation22.h"
#include "system/numberformat.h"

namespace grades {
namespace {

using Exam = std::optional<double>;

/// Course and exam weigh the same; without an exam the course stands alone.
double withExam(double course, const Exam& exam) {
  return exam ? sys::roundHalfUp((course + *exam) / 2, 1) : course;
}

/// Credits of the units without a pass, at least one for each, and one for each failed subject.
double owedInTrade(const StudentMarks& student) {
  double owed = failedComponents(student);
  for (const auto& [term, course] : student.rules->plan)
    if (student.takes(course) && counts(GetLoaiMienThi(student, course.code), Period::all()))
      if (!GetDiemMon(student, course.code, MarkKind::Final).passes()) owed += std::max(course.credits, 1.0);
  return owed;
}

// --- The rules: each gives the mark as the classification's average, or nothing where no credit counts

using Graduation = std::optional<Classification>;

Graduation college(const StudentMarks& student) {
  const Average all = TinhDiemTBToanKhoa(student, Period::all(), true);
  return XepLoaiHocLuc(student, all.value, true, all.failedCredits);
}

Graduation vocational(const StudentMarks& student) {
  const GraduationAverage all = TinhDiemTBToanKhoaTN(student);
  return XepLoaiTN(student, all.value, owedInTrade(student), true, all.listed);
}

Graduation workStudy(const StudentMarks& student, const Exam& exam) {
  const double mark = withExam(TinhDiemTBToanKhoa(student).value, exam);
  return Classification{
      DemMonNo(student).areFew() ? XepLoaiTotNghiepTN(student, mark) : Rank::None, mark, {}};
}

Graduation secondary(const StudentMarks& student, const Exam& exam) {
  const Average course = TinhDiemTBToanKhoa(student);
  return XepLoaiTotNghiep(student, withExam(course.value, exam), course.failedCredits);
}

Graduation secondary22(const StudentMarks& student, const Exam& exam) {
  const TongHop22 course = TinhDiemTBToanKhoa22(student);
  if (course.SoTC <= 0) return {};
  return KiemTraThiLaiTN(student, withExam(course.finalAverage(), exam), course.retakeRatio(),
                         GetKyLuat(student, Period::all(), true).level, true,
                         course.NoTL + TongTinChiNo(student));
}

Graduation reachedUnder(GraduationRule rule, const StudentMarks& student, const Exam& exam) {
  switch (rule) {
    case GraduationRule::College:
      return college(student);
    case GraduationRule::Vocational:
      return vocational(student);
    case GraduationRule::WorkStudy:
      return workStudy(student, exam);
    case GraduationRule::Secondary:
      return secondary(student, exam);
    case GraduationRule::Secondary22:
      return secondary22(student, exam);
  }
  return {};
}

/// What is settled stands, whatever became of marks and catalogues since.
void settle(GraduationResult& result, const StudentMarks& student) {
  const Settled& line = *student.settled;
  if (line.mark) result.mark = line.mark;
  const auto [code, name] = rankNamed(student.major().academic, line.rank);
  if (code != result.code) result.reason.clear();
  result.code = isRecognised(line.rank) ? std::clamp(code, Rank::Average, Rank::Excellent) : Rank::None;
  result.rank = name;
}

GraduationResult reachedBy(const StudentMarks& student) {
  const std::optional<GraduationRule> rule = student.regulation().graduation;
  GraduationResult result{.format = student.regulation().formats.graduation};
  if (!rule || !isExamined(student)) return result;
  result.exam = examMean(student);
  if ((student.archived && student.unfinished) || isOpen(student, Period::all())) return result;
  if (const Graduation reached = reachedUnder(*rule, student, result.exam)) {
    result.mark = reached->average;
    result.code = reached->code;
    result.rank = TenXepLoaiHocLuc(student.major().academic, reached->code, true);
    result.reason = reached->note;
  }
  return result;
}

}  // namespace

GraduationResult graduationOf(const StudentMarks& student) {
  GraduationResult result = reachedBy(student);
  if (student.settled) settle(result, student);
  return result;
}

bool hasGraduated(const StudentMarks& student) { return isPassing(graduationOf(student).code); }

bool hasCompleted(const StudentMarks& student) {
  return hasGraduated(student) ||
         (isWithoutMarks(student) && !student.unfinished && GetThongTinLop(student.code).ended);
}

}  // namespace grades
