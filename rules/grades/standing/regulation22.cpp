#include "rules/grades/standing/regulation22.h"

#include "rules/grades/standing/graduation.h"
#include "system/numberformat.h"

namespace grades {
namespace {

struct CountedMarks {
  CountingUnit unit;
  SittingMarks marks;
  bool restudied = false;
};

/// What a planned unit counts with in a period, if it does.
std::optional<CountedMarks> countedMarks(const StudentMarks& student, const Course& planned, Period period) {
  if (!student.takes(planned)) return {};
  CountedMarks counted{GetDiemMon22(student, planned), {}, false};
  if (!counts(GetLoaiMienThi(student, counted.unit.code), period)) return {};
  counted.restudied = counted.unit.restudied || isRestudied(student, counted.unit.code);
  counted.marks = LayDiemMon22(student, counted.unit.code, counted.unit.aside);
  if (!counted.unit.aside && !counted.marks.mark(Lan::Final) && counted.restudied &&
      student.options().dvhthoclai)
    counted.marks = LayDiemMon22(student, counted.unit.code, true);
  return counted;
}

void accumulate(TongHop22& summary, const CountedMarks& counted, const PassMarks& pass, bool withPassMarks) {
  const SittingMarks& marks = counted.marks;
  const double credits = counted.unit.credits;
  const bool failed = !marks.passes() ||
                      (withPassMarks && (marks.bestSitting() < pass.exam || marks.failsTests(pass.process)));
  if (failed) {
    summary.NoTL += credits;
  } else {
    summary.TCTichLuy += credits;
    summary.DiemTichLuy += credits * marks[Lan::Final];
  }
}

}  // namespace

double TongHop22::average(double sum, double credits) {
  return credits > 0 ? sys::roundHalfUp(sum / credits, 1) : 0;
}

CountingUnit GetDiemMon22(const StudentMarks& student, const Course& planned) {
  const QStringList candidates = student.major().unitsFor(planned.code);
  CountingUnit best{planned.code, planned.credits, false, false};
  SittingMarks bestStudy;
  int marks = 0;
  bool anyAside = false;
  for (const bool aside : {false, true}) {
    if (aside && !student.options().dvhthoclai) continue;
    for (const QString& unit : candidates) {
      const SittingMarks found = LayDiemMon22(student, unit, aside);
      if (!found.mark(Lan::Final)) continue;
      ++marks;
      anyAside |= aside;
      if (found.worth() <= bestStudy.worth()) continue;
      bestStudy = found;
      best.code = unit;
      best.aside = aside;
    }
  }
  // A first attempt beside other marks of the group tells that the unit was studied again.
  best.restudied = best.aside || (anyAside && marks > 1 && candidates.size() > 1);
  if (best.code != planned.code) best.credits = student.major().courses.value(best.code).credits;
  return best;
}

TongHop22 TinhDiemTBToanKhoa22(const StudentMarks& student, Period period) {
  TongHop22 summary;
  const PassMarks pass = passMarks(student.regulation(), student.regulation().isNew);
  const bool withPassMarks = !student.options().cTBHS3;
  for (const PlannedUnit& planned : student.rules->plan) {
    if (!period.holds(planned.term)) continue;
    const std::optional<CountedMarks> counted = countedMarks(student, planned.course, period);
    if (!counted) continue;
    const SittingMarks& marks = counted->marks;
    if (planned.course.conditional) {
      summary.TruotDieuKien |= !marks.passes();
      continue;
    }
    const double credits = counted->unit.credits;
    summary.SoTC += credits;
    summary.DiemLan1 += credits * marks[Lan::FirstAverage];
    summary.DiemCuoi += credits * marks[Lan::Final];
    if (awaitsExam(student, planned.course.code)) continue;
    if (counted->restudied) ++summary.HocLai;
    if (counted->restudied || marks[Lan::First] < kPass) summary.SoNoThi += credits;
    if (marks[Lan::FirstAverage] < kPass) summary.SoNo1 += credits;
    if (!marks.passes()) summary.SoNo += credits;
    if (marks.failsTests(pass.process)) ++summary.SoTBHS;

    const QString& code = counted->unit.code;
    if (counted->restudied && student.options().dvhthoclai) {
      summary.ThiLai += credits;
      summary.DSThiLai += code + "- " + planned.course.name + "(HL); ";
    } else if (marks[Lan::FirstAverage] < kPass ||
               (withPassMarks && (marks[Lan::First] < pass.exam || marks.failsTests(pass.process)))) {
      summary.ThiLai += credits;
      summary.DSThiLai += code + u'-' + planned.course.name + u'(' + sys::formatNumber(credits, {}) + "); ";
    }
    accumulate(summary, *counted, pass, withPassMarks);
  }
  return summary;
}

void TinhDiemTBHocKy22(const StudentMarks& student, TongHop22& summary, Period upTo) {
  const PassMarks pass = passMarks(student.regulation(), student.regulation().isNew);
  summary.NoTL = summary.TCTichLuy = summary.DiemTichLuy = 0;
  for (const PlannedUnit& planned : student.rules->plan) {
    if (!upTo.holds(planned.term)) continue;
    const std::optional<CountedMarks> counted = countedMarks(student, planned.course, upTo);
    if (!counted) continue;
    if (planned.course.conditional)
      summary.TruotDieuKien |= !counted->marks.passes();
    else if (!awaitsExam(student, planned.course.code))
      accumulate(summary, *counted, pass, !student.options().cTBHS3);
  }
}

Classification KiemTraThiLaiTN(const StudentMarks& student, double average, double retakeRatio,
                               int disciplineLevel, bool graduation, double notAccumulated) {
  Classification result{Rank::None, sys::roundHalfUp(average, 1), {}};
  result.code = plainCode(result.average);
  if (result.code >= Rank::VeryGood && (retakeRatio > 0.1 || disciplineLevel != 0)) {
    --result.code;
    result.note = lowered(retakeRatio > 0.1 ? "thi lại quá 10%" : "bị kỷ luật");
  }
  if (!graduation) return result;
  if (notAccumulated > 0 || failedComponents(student)) return {Rank::None, result.average, {}};
  if (const std::optional<Rank> cap = capOfRetakes(student); cap && result.code > *cap) {
    result.code = *cap;
    result.note = lowered("thi lại tốt nghiệp");
  }
  return result;
}

QString XetHocTiep22(const GradeOptions& options, double average, double accumulatedAverage,
                     double notAccumulated, int disciplineLevel) {
  const double lower = sys::roundHalfUp(std::min(average, accumulatedAverage), 1);
  if (lower < 4 || disciplineLevel == 3) return "Buộc thôi học";
  if (lower < 5 || notAccumulated > 25) return "Điều chỉnh tiến độ";
  if (disciplineLevel == 2) return "Điều chỉnh tiến độ (KL)";
  return options.hocTiep;
}

}  // namespace grades
