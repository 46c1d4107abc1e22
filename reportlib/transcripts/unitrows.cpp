#include "reportlib/transcripts/unitrows.h"

#include "reportlib/transcripts/wording.h"
#include "rules/grades/standing/regulation22.h"

using namespace grades;
using kit::markText;

namespace results {

Units unitsOf(const StudentMarks& marks, Period period) {
  Units units;
  for (const PlannedUnit& unit : marks.rules->plan)
    if (period.holds(unit.term) && marks.takes(unit.course)) units << unit;
  return units;
}

Units withSubstitutes(const Case& one, Units units) {
  for (PlannedUnit& unit : units) {
    const QString counting = GetDiemMon22(one.marks, unit.course).code;
    if (counting == unit.course.code) continue;
    const bool conditional = unit.course.conditional;  // belongs to the place in the plan
    unit.course = one.marks.major().courses.value(counting);
    unit.course.code = counting;
    unit.course.conditional = conditional;
  }
  return units;
}

QString weightText(double weight) { return markText(weight, {}); }

kit::Rows unitRows(const Units& units, const std::function<Cells(const QString&)>& marksOf) {
  kit::Rows rows;
  for (const auto& [term, course] : units)
    rows.append({Cells{QString::number(rows.size() + 1), QString::number(term), course.name,
                       weightText(course.credits)} +
                 marksOf(course.code)});
  return rows;
}

kit::Rows finalMarkRows(const Case& one, const Units& units, const QString& format) {
  return unitRows(units,
                  [&](const QString& unit) { return Cells{kit::finalMarkText(one.marks, unit, format)}; });
}

bool markConditional(const Case& one, const Units& units, kit::Rows& rows) {
  bool any = false;
  for (qsizetype i = 0; i < units.size() && one.request.inDKmondieukien; ++i) {
    if (!units[i].course.conditional) continue;
    rows[i].cells[3] = "ĐK";
    any = true;
  }
  return any;
}

Attempts attemptsOf(const StudentMarks& marks, const QString& unit, bool firstStudy) {
  const bool again = firstStudy && isRestudied(marks, unit);
  const std::optional<double> final = GetDiemMon(marks, unit, MarkKind::Final).value;
  const bool retaken = again || GetDiemMon(marks, unit, MarkKind::BestRetake).number() > 0;
  std::optional<double> first;
  if (again) {
    const auto setAside = [&](MarkKind kind) { return GetDiemMon(marks, unit, kind, true).value; };
    const std::optional<double> average = setAside(MarkKind::FirstAverage), mark = setAside(MarkKind::Final);
    const bool wasRetaken = setAside(MarkKind::BestRetake).value_or(0) > 0;
    first = average && (wasRetaken || !mark) ? average : mark;
  }
  if (!first) first = GetDiemMon(marks, unit, MarkKind::FirstAverage).value;
  if (retaken) return {first, final};
  return {final ? final : first, {}};  // the unit's mark, which somebody may have typed
}

Cells attemptCells(const Case& one, const QString& unit, const Attempts& attempts, const QString& format) {
  if (GetLoaiMienThi(one.marks, unit) == Process::Exempt) return {{kit::kExempt, 2}};
  return {markText(attempts.first, format), markText(attempts.final, format)};
}

Subjects graduationSubjects(const Case& one) {
  return one.isWholeCourse() && one.student.showsGraduation ? one.marks.subjects() : Subjects();
}

Cells sittingCells(const Case& one, const GraduationComponent& subject, const QString& format) {
  if (isExemptFrom(one.marks, subject)) return {{kit::kExempt, 2}};
  return {markText(GetDiemThiTN(one.marks, subject.code, GraduationSitting::First).value, format),
          markText(GetDiemThiTN(one.marks, subject.code, GraduationSitting::Retake).value, format)};
}

kit::Rows examRows(const Case& one, const Subjects& subjects, qsizetype units, const ExamRows& how) {
  if (subjects.isEmpty()) return {};
  kit::Rows rows{{{{kExamHeading, how.bothSittings ? 6 : 5}}, kit::Row::Heading}};
  for (const GraduationComponent& subject : subjects) {
    const Cells marks = how.bothSittings ? sittingCells(one, subject, how.format)
                                         : Cells{kit::graduationMarkText(one.marks, subject, how.format)};
    rows.append(
        {Cells{QString::number(++units), "", subject.name, how.weights ? weightText(subject.weight) : ""} +
             marks,
         kit::Row::Bold});
  }
  if (how.mean) {
    Cells cells{{kExamMean, 4}, markText(examMean(one.marks))};
    if (how.bothSittings && CoThiLaiTN(one.marks)) cells.insert(1, kit::Cell());
    rows.append({cells, kit::Row::Total});
  }
  return rows;
}

}  // namespace results
