#include "rules/grades/standing/averages.h"

#include "rules/grades/standing/graduation.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// Sums of decimal numbers gather binary dust that a comparison with a limit would see.
double quotient(double sum, double credits) { return credits > 0 ? sys::roundHalfUp(sum / credits, 9) : 0; }

QString nameAndMark(const Course& course, double mark) {
  return course.label() + u'(' + sys::formatNumber(mark, {}) + u')';
}

/// Re-studied units of a period that first attempts did not already list as failed.
QList<Course> furtherRestudied(const StudentMarks& student, Period period, QStringList listed) {
  QList<Course> units;
  for (const PlannedUnit& planned : student.rules->plan) {
    const QString& code = planned.course.code;
    if (!period.holds(planned.term) || !isRestudied(student, code) || listed.contains(code)) continue;
    units.append(planned.course);
    listed.append(code);
  }
  return units;
}

}  // namespace

bool Period::holds(int term) const {
  switch (kind_) {
    case Kind::All:
      return true;
    case Kind::Term:
      return term == number_;
    case Kind::Year:
      return term == 2 * number_ - 1 || term == 2 * number_;
    case Kind::Before:
      return term < number_;
    case Kind::UpTo:
      return term <= number_;
  }
  return false;
}

QString FailureSummary::text() const {
  if (total <= 0 || entries.isEmpty()) return {};
  return sys::formatNumber(failed, "00") + u'/' + sys::formatNumber(total, "00") + u'(' +
         sys::formatNumber(failed * 100 / total, "00.0") + "%) :: " + entries.join(QString());
}

Average TinhDiemTBKeHoach(const StudentMarks& student, Period period, MarkKind kind, Restudied restudied) {
  Average average;
  for (const PlannedUnit& planned : student.rules->plan) {
    const Course& course = planned.course;
    if (!period.holds(planned.term) || !student.takes(course)) continue;
    const Process state = GetLoaiMienThi(student, course.code);
    if (!counts(state, period)) continue;
    const bool aside = restudied == Restudied::FirstAttempt && isRestudied(student, course.code);

    Mark read = GetDiemMon(student, course.code, kind, aside);
    if (kind == MarkKind::AfterRetake && !read.value)
      read = GetDiemMon(student, course.code, MarkKind::FirstAverage, aside);
    const double mark = read.number();
    const bool failed = !read.passes(), awaited = failed && awaitsExam(student, course.code);

    if (course.conditional && !GetDiemMon(student, course.code, MarkKind::Final).passes())
      average.conditionalFailed = true;
    if (failed && (aside || !course.conditional) && !awaited) {
      average.failedCredits += course.credits;
      ++average.failedUnits;
      average.failed.append(nameAndMark(course, mark));
      if (kind == MarkKind::FirstAverage) {
        const QString code = aside ? QString() : course.code + u'-';
        average.summary.entries.append(code + average.failed.last() + "; ");
        average.summary.units.append(course.code);
      }
    }
    if (course.conditional || (awaited && period.isCumulative())) continue;
    average.sum += course.credits * mark;
    average.credits += course.credits;
    ++average.units;
  }
  average.value = quotient(average.sum, average.credits);
  average.summary.failed = average.failedCredits;
  average.summary.total = average.credits;
  return average;
}

Average TinhDiemTBHocKy(const StudentMarks& student, int term, MarkKind kind, Restudied restudied) {
  Average average = TinhDiemTBKeHoach(student, Period::term(term), kind, restudied);
  average.value = shownAverage(student.regulation(), average.value);
  return average;
}

Average TinhDiemTBNamHoc(const StudentMarks& student, int year, MarkKind kind, Restudied restudied) {
  Average average = TinhDiemTBKeHoach(student, Period::year(year), kind, restudied);
  average.value = shownAverage(student.regulation(), average.value);
  return average;
}

Average TinhDiemTBToanKhoa(const StudentMarks& student, Period period, bool withGraduation, MarkKind kind,
                           Restudied restudied) {
  Average average = TinhDiemTBKeHoach(student, period, kind, restudied);
  const Regulation& rules = student.regulation();
  if (!withGraduation) {
    average.value = shownAverage(rules, average.value);
    return average;
  }
  for (const GraduationComponent& component : subjectsToPass(student)) {
    const double mark = GetDiemThiTN(student, component.code).number();
    average.sum += component.weight * mark;
    average.credits += component.weight;
    if (mark < kPass) average.failedCredits += 1;
  }
  average.value = quotient(average.sum, average.credits);
  average.value = sys::formatNumber(average.value, rules.formats.graduation).toDouble();
  return average;
}

Average TinhDiemTBKy(const StudentMarks& student, Period period, MarkKind kind) {
  Average average = TinhDiemTBKeHoach(student, period, kind);
  average.value = sys::roundHalfUp(average.value, 1);
  if (kind != MarkKind::FirstAverage)
    average.summary = TinhDiemTBKeHoach(student, period, MarkKind::FirstAverage).summary;
  return average;
}

FailedShare KiemTraTyLeNo(const StudentMarks& student, double percent) {
  const Average first = TinhDiemTBKeHoach(student, Period::all(), MarkKind::FirstAverage);
  FailedShare share{false, first.conditionalFailed, first.summary};
  FailureSummary& summary = share.summary;
  const auto exceeds = [&] { return summary.total > 0 && summary.failed * 100 / summary.total > percent; };
  if (!exceeds() && student.options().dvhthoclai) {
    for (const Course& course : furtherRestudied(student, Period::all(), summary.units)) {
      summary.failed += course.credits;
      summary.entries.append(course.code + u'-' + course.name + "(HL); ");
      summary.units.append(course.code);
    }
  }
  share.exceeded = exceeds();
  return share;
}

bool KiemTraTyLeNoKy(const StudentMarks& student, Period period, double percent, MarkKind kind) {
  const Average average = TinhDiemTBKeHoach(student, period, kind);
  double failedCredits = average.failedCredits;
  int failedUnits = average.failedUnits;
  const auto exceeds = [&] {
    if (percent == 10) return average.credits <= 0 || failedCredits * 100 / average.credits > percent;
    return average.units == 0 || failedUnits * 100.0 / average.units > percent;
  };
  if (!exceeds() && student.options().dvhthoclai) {
    for (const Course& course : furtherRestudied(student, period, average.summary.units)) {
      failedCredits += course.credits;
      ++failedUnits;
    }
  }
  return exceeds();
}

bool CoMonDieuKienNo(const StudentMarks& student) {
  return TinhDiemTBKeHoach(student, Period::all(), MarkKind::Final).conditionalFailed;
}

QString GetDiemFormat(const Regulation& regulation) { return regulation.formats.average; }

QString GetDiemFormat(const QString& code) { return GetDiemFormat(regulationOf(code, false)); }

double shownAverage(const Regulation& regulation, double average) {
  return sys::formatNumber(average, regulation.formats.average).toDouble();
}

}  // namespace grades
