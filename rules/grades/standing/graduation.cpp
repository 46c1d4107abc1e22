#include "rules/grades/standing/graduation.h"

#include "rules/grades/standing/conduct.h"
#include "system/numberformat.h"

namespace grades {
namespace {

const QString kGraduation = "TN";

/// Component of a graduation row ("TN1", for a retake "T21"); nothing for the result and the retake mark
/// beside it.
QString componentOf(const MarkRow& row) {
  if (row.lan == Lan::Final || row.component.compare(QLatin1String("lan2"), Qt::CaseInsensitive) == 0)
    return {};
  return row.component.mid(2, 5).trimmed();
}

const MarkRow* resultRow(const StudentMarks& student) {
  const UnitMarks& rows = student.marks(kGraduation);
  const auto row = std::ranges::find(rows, Lan::Final, &MarkRow::lan);
  return row == rows.end() ? nullptr : &*row;
}

bool isMarked(const StudentMarks& student, const GraduationComponent& component) {
  return std::ranges::any_of(student.marks(kGraduation), [&](const MarkRow& row) {
    return row.value && componentOf(row) == component.code;
  });
}

/// What the graduation exam adds to the course.
struct ExamTotals {
  double sum = 0;
  double weight = 0;
  int failed = 0;
};
ExamTotals examTotals(const StudentMarks& student) {
  constexpr int kTopic = 2;  // counts like two subjects
  ExamTotals totals;
  for (const GraduationComponent& component : subjectsToPass(student)) {
    const double mark = GetDiemThiTN(student, component.code).number();
    const double weight = component.topic ? kTopic : component.weight;
    totals.sum += weight * mark;
    totals.weight += weight;
    if (mark < kPass) totals.failed += component.topic ? kTopic : 1;
  }
  return totals;
}

Classification byPlainCode(double average) {
  const double rounded = sys::roundHalfUp(average, 1);
  return {plainCode(rounded), rounded, {}};
}

/// Under the new regulation, and always in elementary trades.
Classification byNewRegulation(const StudentMarks& student, double average, double owed, bool demote,
                               double shown) {
  const QString credits = GetNhanDonViHocTrinh(student.regulation()).credits;
  if (owed > 0 && demote)
    return {Rank::Denied, average, lowered(credits + " nợ: " + sys::formatNumber(owed, {}))};
  const QString number = sys::formatNumber(shown, {});

  Classification result = byPlainCode(average);
  if (!demote) return result;
  if (result.code >= Rank::VeryGood) {
    const DisciplineSummary discipline =
        GetKyLuat(student, Period::all(), true, DisciplineText::HeaviestOnly);
    if (shown > 0)
      result.note = lowered(credits + (result.code == Rank::Excellent ? " nợ: " : " thi lại: ") + number);
    else if (discipline.level != 0)
      result.note = lowered("bị kỷ luật: " + discipline.text);
    if (shown > 0 || discipline.level != 0) --result.code;
  }
  if (failedComponents(student)) {
    result.code = Rank::None;
  } else if (const std::optional<Rank> cap = capOfRetakes(student); cap && result.code > *cap) {
    result.code = *cap;
    result.note = lowered("thi lại tốt nghiệp");
  }
  return result;
}

}  // namespace

GraduationMark GetDiemThiTN(const StudentMarks& student, const QString& component,
                            GraduationSitting sitting) {
  const QString wanted =
      (component.size() > 1 && component.startsWith(u'T') ? component.mid(2) : component).trimmed();
  GraduationMark mark;
  int rows = 0;
  QString attempt;  // of the mark: "TN", then "T2", "T3" ...
  for (const MarkRow& row : student.marks(kGraduation)) {
    if (componentOf(row) != wanted) continue;
    const bool first = row.component.startsWith(kGraduation, Qt::CaseInsensitive);
    if (!first) mark.retaken = true;
    if (sitting == GraduationSitting::Best) {
      if (row.value && (!mark.value || *row.value > *mark.value)) mark.value = row.value;
      ++rows;
    } else if (first == (sitting == GraduationSitting::First) && row.component.left(2) >= attempt) {
      attempt = row.component.left(2);
      mark.value = row.value;
    }
  }
  if (rows > 1 && mark.number() <= 0) mark.value.reset();
  return mark;
}

bool isExemptFrom(const StudentMarks& student, const GraduationComponent& component) {
  return IsMienThi(student, kGraduation + component.code);
}

QList<GraduationComponent> subjectsToPass(const StudentMarks& student) {
  return countingSubjects(
      student.subjects(), [&](const GraduationComponent& one) { return isExemptFrom(student, one); },
      [&](const GraduationComponent& one) { return GetDiemThiTN(student, one.code).number(); });
}

bool isExamined(const StudentMarks& student) {
  return std::ranges::all_of(subjectsToPass(student),
                             [&](const GraduationComponent& one) { return isMarked(student, one); });
}

std::optional<bool> hasRetaken(const QHash<QString, double>& marks) {
  const auto roundOf = [](const QString& key) {
    return key.startsWith(kGraduation) ? 1 : key.mid(1, 1).toInt();
  };
  std::optional<bool> retaken;
  for (const auto& [key, mark] : marks.asKeyValueRange()) {
    if (roundOf(key) == 1 || mark <= 0) continue;
    retaken = retaken.value_or(false);
    for (const auto& [earlier, before] : marks.asKeyValueRange())
      if (roundOf(earlier) < roundOf(key) && (earlier.mid(2) == key.mid(2) || before < kPass)) return true;
  }
  return retaken;
}

GraduationMark GetDiemTN(const StudentMarks& student) {
  const MarkRow* row = resultRow(student);
  if (!row) return {0, false};
  GraduationMark result{row->value, row->component.trimmed() == kAfterRetake};
  if (!result.retaken) return result;
  QHash<QString, double> marks;
  for (const MarkRow& one : student.marks(kGraduation))
    if (one.value && !componentOf(one).isEmpty()) marks.insert(one.component.trimmed().toUpper(), *one.value);
  result.retaken = hasRetaken(marks).value_or(true);  // earlier versions took every later round for one
  return result;
}

std::optional<double> examMean(const StudentMarks& student) {
  const auto counts = [](const GraduationComponent& one) { return one.topic || one.weight > 0; };
  if (std::ranges::none_of(subjectsToPass(student), counts) || !isExamined(student)) return {};
  return sys::roundHalfUp(GetDiemTN(student).number(), 1);
}

bool CoThiLaiTN(const StudentMarks& student) { return GetDiemTN(student).retaken; }

ZeroWeightMark GetDiemTotNghiep(const StudentMarks& student) {
  ZeroWeightMark exam;
  for (const GraduationComponent& component : student.subjects()) {
    if (component.weight != 0) continue;
    const GraduationMark retake = GetDiemThiTN(student, component.code, GraduationSitting::Retake);
    const GraduationMark first = GetDiemThiTN(student, component.code, GraduationSitting::First);
    exam = {(retake.retaken ? retake : first).number(), kGraduation + component.code};
  }
  return exam;
}

double TongTinChiNo(const StudentMarks& student) {
  double credits = 0;
  for (const GraduationComponent& component : subjectsToPass(student))
    if (GetDiemThiTN(student, component.code).number() < kPass) credits += component.weight;
  return credits;
}

bool KiemTraDatTN(const StudentMarks& student) {
  double sum = 0, weight = 0;
  int penalty = 0;
  for (const GraduationComponent& component : subjectsToPass(student)) {
    if (!isMarked(student, component)) {
      penalty += 2;
      continue;
    }
    const double mark = GetDiemThiTN(student, component.code).number();
    if (mark < 4.5) return false;
    if (mark < kPass) ++penalty;
    sum += mark * component.weight;
    weight += component.weight;
  }
  if (weight == 0) return penalty == 0;
  return penalty <= 1 && sys::roundHalfUp(sum / weight, 1) >= kPass;
}

GraduationAverage TinhDiemTBToanKhoaTN(const StudentMarks& student, Period period) {
  GraduationAverage result;
  double sum = 0;
  for (const PlannedUnit& planned : student.rules->plan) {
    const Course& course = planned.course;
    const Process state = GetLoaiMienThi(student, course.code);
    if (!period.holds(planned.term) || !student.takes(course) || !counts(state, period)) continue;
    const bool generalCulture = student.options().btvh && course.generalCulture;
    if (generalCulture && !course.generalCultureGraduation && !course.conditional) continue;

    const SittingMarks marks = LayDiemMon22(student, course.code);
    const double final = sys::roundHalfUp(marks[Lan::Final], 1);
    const bool passed = final >= kPass && isPass(marks.result);
    // Short courses keep no first average: a second sitting tells that the first was failed.
    const int firstResult = marks.mark(Lan::FirstAverage) ? Lan::FirstAverage
                            : marks[Lan::Second] > 0      ? Lan::First
                                                          : Lan::Final;
    const double shown = marks[course.conditional ? Lan::Final : firstResult];
    const bool failedOnce = isRestudied(student, course.code) || shown < kPass || !passed;
    const bool isOnlyMark = marks.finalOnly && shown == marks[Lan::Final];
    if (failedOnce && (course.conditional || !isOnlyMark)) {
      ++result.listed;
      result.list += course.label() + u'(' + sys::formatNumber(shown, {}) + ");";
    }
    if (!passed) ++result.failed;
    if (course.conditional || generalCulture) continue;
    sum += course.credits * final;
    result.credits += course.credits;
  }

  const ExamTotals exam = examTotals(student);
  result.failed += exam.failed;
  if (result.credits <= 0) return result;

  if (student.regulation().level == Level::Elementary) {
    result.value =
        exam.weight > 0 ? (sum + exam.sum / exam.weight * 2) / (result.credits + 2) : sum / result.credits;
  } else {
    const double course = sys::roundHalfUp(sum / result.credits, 1);
    result.value = (course * 3 + exam.sum) / (3 + exam.weight);
  }
  result.value = sys::roundHalfUp(result.value, 1);
  return result;
}

GraduationClassification XepLoaiTotNghiep(const StudentMarks& student, double average, double owed) {
  const bool upgrading = student.regulation().number == RegulationNumber::IntermediateUpgrading;
  const FailedShare share = KiemTraTyLeNo(student, upgrading ? 20 : 10);
  GraduationClassification result{{Rank::None, average, {}}, false, share.summary.text()};
  result.disciplined = GetKyLuat(student, Period::all(), true).level != 0;
  if (owed > 0 || share.conditionalFailed || !KiemTraDatTN(student)) return result;

  result.code = plainCode(average);
  if (result.code < Rank::Average) result.code = Rank::None;
  const Rank firstLowered = upgrading ? Rank::VeryGood : Rank::Good;
  if ((share.exceeded || result.disciplined) && result.code >= firstLowered) --result.code;
  if (CoThiLaiTN(student)) result.code = std::min(result.code, upgrading ? Rank::Good : Rank::Average);
  return result;
}

Rank XepLoaiTotNghiepTN(const StudentMarks& student, double average) {
  if (average <= 0 || !KiemTraDatTN(student) || CoMonDieuKienNo(student)) return Rank::None;
  const Rank rank = std::max(Rank::Weak, plainCode(average));
  return CoThiLaiTN(student) ? std::min(rank, Rank::Good) : rank;
}

Classification XepLoaiTN(const StudentMarks& student, double average, double owed, bool demote,
                         double shown) {
  const Regulation& regulation = student.regulation();
  if (regulation.number == RegulationNumber::Elementary || regulation.isNew)
    return byNewRegulation(student, average, owed, demote, shown);
  if (owed > 0 && demote && regulation.level != Level::Elementary) return {Rank::Denied, average, {}};
  return byPlainCode(average);
}

int failedComponents(const StudentMarks& student) {
  return int(std::ranges::count_if(subjectsToPass(student), [&](const GraduationComponent& one) {
    return GetDiemThiTN(student, one.code).number() < kPass;
  }));
}

std::optional<Rank> capOfRetakes(const StudentMarks& student) {
  QHash<QString, int> rows;
  for (const MarkRow& row : student.marks(kGraduation))
    if (const QString component = componentOf(row); !component.isEmpty()) ++rows[component];
  QList<int> sittings = rows.values();
  std::ranges::sort(sittings, std::greater());
  int total = sittings.value(0);
  for (const int further : {sittings.value(1), sittings.value(2)})
    if (further > 1) total += further;
  if (total < 2) return {};
  return total == 2 ? Rank::Good : total < 5 ? Rank::Fair : Rank::Average;
}

OwedUnits DemMonNo(const StudentMarks& student, Period period, MarkKind kind) {
  OwedUnits owed;
  bool planned = false;
  for (const PlannedUnit& unit : student.rules->plan) {
    if (!period.holds(unit.term)) continue;
    planned = true;
    const Process state = GetLoaiMienThi(student, unit.course.code);
    if (!student.takes(unit.course) || !counts(state, period)) continue;
    Mark mark = GetDiemMon(student, unit.course.code, kind);
    if (kind == MarkKind::FirstAverage && mark.number() == 0)
      mark = GetDiemMon(student, unit.course.code, MarkKind::Final);
    if (mark.passes()) continue;
    if (state == Process::Deferred)
      ++owed.deferred;
    else if (mark.number() < 4 || mark.number() >= kPass)
      owed.score += 1000;
    else
      ++(unit.course.testOnly ? owed.tests : owed.score);
  }
  if (!planned) owed.score = 100;
  return owed;
}

QString TextDuDieuKienThiTN(const StudentMarks& student) {
  const OwedUnits owed = DemMonNo(student);
  return owed.areFew() && owed.deferred == 0 ? "Đủ điều kiện dự thi" : "Không đủ điều kiện";
}

QString TextDuDieuKienThiTN5(const GradeOptions& options, double average, const QString& failures,
                             int count) {
  const bool eligible = average >= kPass && failures.isEmpty() && (count == 0 || options.xetduthi5);
  return eligible ? "Đủ điều kiện dự thi" : "Không đủ điều kiện";
}

}  // namespace grades
