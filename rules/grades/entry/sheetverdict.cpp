#include "rules/grades/entry/sheetverdict.h"

#include "rules/grades/formulas/formula.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// Formulas of short courses may have no first average. Their final mark tells then, as that of tests alone.
int firstAverageOf(const SheetLayout& layout, const SheetRules& rules) {
  return rules.examined && layout.place(Lan::FirstAverage) >= 0 ? Lan::FirstAverage : Lan::Final;
}

double number(const QString& cell) { return sys::roundHalfUp(sys::parseNumber(cell).value_or(0), 1); }
QString percent(double share) { return sys::formatNumber(share, "00"); }

/// As it is judged.
double storedAverage(const SheetRow& row, const SheetRules& rules, int lan) {
  return rules.asStored ? row.stored[lan] : sys::roundHalfUp(row.stored[lan], 1);
}

/// The marks of a row as the two ways of judging read them.
struct Reading {
  bool firstMissing = false;
  bool firstHasValue = false;
  int failedComponents = 0;
  std::optional<double> second;
  double first = 0;
  double best = 0;
  double assessment = 0;
  double firstAverage = 0;
  double final = 0;
};

Reading readRow(const SheetLayout& layout, const SheetRow& row, const SheetRules& rules,
                SheetVerdict& verdict) {
  Reading marks;
  const auto cell = [&](double weight) {
    const int place = layout.place(weight);
    return place < 0 ? QString() : row.cells.value(place).trimmed();
  };
  marks.assessment = number(cell(Lan::Assessment));
  marks.firstAverage = number(cell(firstAverageOf(layout, rules)));
  marks.final = number(cell(Lan::Final));
  if (!rules.examined) {
    marks.firstMissing = cell(Lan::Final).isEmpty();
    marks.first = marks.best = marks.final;
    return marks;
  }
  if (const int place = layout.place(Lan::First); place >= 0) {
    QString shown = cell(Lan::First);
    marks.first = number(shown);
    if (layout.isComputed(place)) {
      int missed = 0;
      for (const int operand : layout.operands(place)) {
        if (row.cells.value(operand).trimmed().isEmpty()) {
          ++missed;
          continue;
        }
        marks.firstHasValue = true;
        if (number(row.cells[operand]) < kPass) ++marks.failedComponents;
      }
      if (!marks.firstHasValue && marks.first == 0) {
        shown.clear();
        verdict.clear.append(place);
      }
      // A sitting that waits for a part of the exam.
      if (marks.firstHasValue && shown.isEmpty()) marks.failedComponents += missed;
    } else {
      marks.firstHasValue = !shown.isEmpty();
    }
    marks.firstMissing = shown.isEmpty();
  }
  if (const QString second = cell(Lan::Second); !second.isEmpty()) marks.second = number(second);
  // Who missed the first sitting has sat the exam after all; a computed 0 may stand for no sitting.
  if (marks.second > 0 || (marks.second && !layout.isComputed(layout.place(Lan::Second))))
    marks.firstMissing = false;
  marks.best = std::max(marks.first, marks.second.value_or(0));
  return marks;
}

/// Empties the averages of a row that cannot have any yet.
void clearAverages(const SheetLayout& layout, SheetVerdict& verdict) {
  for (const int lan : {Lan::FirstAverage, Lan::Final})
    if (const int place = layout.place(lan); place >= 0) verdict.clear.append(place);
}

/// Nobody has failed what he hasn't sat yet.
void leaveOpen(const SheetLayout& layout, const SheetRules& rules, SheetVerdict& verdict) {
  verdict.outcome = rules.examined ? Outcome::Retake : Outcome::None;
  if (rules.examined) verdict.outcomeText = kNotExaminedYet;
  clearAverages(layout, verdict);
}

/// After a second sitting either one may reach the pass mark, or only the second.
enum class Sittings : bool { Either, Second };
Outcome outcomeOf(const Reading& marks, const PassMarks& pass, Sittings sittings) {
  const bool firstPassed = marks.first >= pass.exam;
  if (!marks.second) return firstPassed && marks.firstAverage >= kPass ? Outcome::Passed : Outcome::Retake;
  const bool passed = *marks.second >= pass.exam || (firstPassed && sittings == Sittings::Either);
  return passed && marks.final >= kPass ? Outcome::Passed : Outcome::Restudy;
}

/// Theory and practice have limits of their own.
void judgeByPeriods(const SheetLayout& layout, const SheetRow& row, const SheetRules& rules,
                    const Reading& shown, SheetVerdict& verdict) {
  Reading marks = shown;
  marks.assessment = row.stored[Lan::Assessment];
  marks.firstAverage = storedAverage(row, rules, firstAverageOf(layout, rules));
  marks.final = storedAverage(row, rules, Lan::Final);
  const auto share = [&](double missed, double periods) {
    return !rules.countAbsences ? 0 : periods > 0 ? missed * 100 / periods : missed;
  };
  const double theory = share(row.theoryMissed, rules.theoryPeriods);
  const double practice = share(row.practiceMissed, rules.practicePeriods);
  const bool hasAssessment = layout.place(Lan::Assessment) >= 0;

  verdict.condition = ExamCondition::NotEligible;
  verdict.outcome = Outcome::Restudy;
  if (theory > rules.absences.theory || practice > rules.absences.practice) {
    verdict.outcomeText = "Học lại (" + (theory > 0 ? percent(theory) + "%LT; " : QString()) +
                          (practice > 0 ? percent(practice) + "%TH;" : QString()) + ')';
  } else if (hasAssessment && !row.stored.mark(Lan::Assessment) &&
             number(row.cells.value(layout.place(Lan::Final))) == 0) {
    verdict.outcomeText = "Bổ sung kiến thức";
    clearAverages(layout, verdict);
  } else if (!hasAssessment || marks.assessment >= rules.pass.process) {
    verdict.condition = ExamCondition::Eligible;
    if (marks.firstMissing)
      leaveOpen(layout, rules, verdict);
    else
      verdict.outcome = outcomeOf(marks, rules.pass, Sittings::Either);
  }
}

/// Whether the halves of exam and assessment, where the sheet has them, reach their pass marks. Of an exam
/// with a whole mark they tell nothing.
bool halvesPassed(const SheetLayout& layout, const SheetRow& row, const PassMarks& pass) {
  if (row.whole) return true;
  const auto reaches = [&](double first, double second, double limit) {
    const int places[] = {layout.place(first), layout.place(second)};
    if (places[0] < 0 && places[1] < 0) return true;
    return std::max(number(row.cells.value(places[0])), number(row.cells.value(places[1]))) >= limit;
  };
  return reaches(0.1, 1.1, pass.exam) && reaches(0.2, 1.2, pass.process);
}

/// The marks of a row whose absences don't decide.
void judgeMarks(const SheetLayout& layout, const SheetRow& row, const SheetRules& rules, const Reading& marks,
                SheetVerdict& verdict) {
  if (layout.place(Lan::Assessment) >= 0 && marks.assessment < rules.pass.process) {
    verdict.condition = ExamCondition::Banned;
    verdict.outcome = Outcome::Restudy;
    verdict.outcomeText.clear();
    return;
  }
  if (verdict.condition == ExamCondition::None) verdict.condition = ExamCondition::Eligible;
  if (marks.firstMissing) {
    leaveOpen(layout, rules, verdict);
  } else if (marks.second && !halvesPassed(layout, row, rules.pass)) {
    verdict.outcome = Outcome::Restudy;
  } else if (!marks.second && marks.failedComponents > 0 && !row.whole) {
    verdict.outcome = Outcome::Retake;
  } else {
    verdict.outcome = outcomeOf(marks, rules.pass, Sittings::Second);
  }
}

/// All absences count together. A limit of 0 is none.
void judgeBySum(const SheetLayout& layout, const SheetRow& row, const SheetRules& rules, const Reading& marks,
                SheetVerdict& verdict) {
  double share = 0;
  if (rules.countAbsences) {
    const double periods = rules.theoryPeriods + rules.practicePeriods;
    share = row.theoryMissed + row.practiceMissed;
    if (periods > 0) share = share * 100 / periods;
    if (rules.groupAllowance) share = share * 100 / (*rules.groupAllowance > 0 ? *rules.groupAllowance : 70);
  }
  verdict.failedComponents = marks.failedComponents;
  const auto exceeds = [share](int limit) { return limit > 0 && share > limit; };
  if (exceeds(rules.absences.restudy)) {
    verdict.condition = ExamCondition::MustRestudy;
    verdict.outcome = Outcome::Restudy;
    verdict.tag = "HL";
    verdict.outcomeText = "Học lại (Vắng " + percent(share) + "%)";
    return;
  }
  if (!exceeds(rules.absences.examBan)) return judgeMarks(layout, row, rules, marks, verdict);

  verdict.condition = ExamCondition::Banned;
  verdict.outcome = Outcome::Retake;
  verdict.tag = "TL";
  verdict.outcomeText = "Thi lại (Vắng " + percent(share) + "%)";
  const bool satAgain = row.deferred || (marks.second && (marks.firstHasValue || marks.best > 0));
  const bool assessmentFailed = layout.place(Lan::Assessment) >= 0 && marks.assessment < rules.pass.process;
  if (satAgain || assessmentFailed) {
    verdict.outcomeText.clear();
    judgeMarks(layout, row, rules, marks, verdict);
  }
}

}  // namespace

SheetLayout::SheetLayout(const QList<Column>& columns, int firstColumn) {
  for (const Column& column : columns) {
    Resolved resolved{column.weight, !column.formula.trimmed().isEmpty(), {}};
    for (const QString& operand : operandsOf(column.formula)) {
      const int place = operand.startsWith('C') ? operand.mid(1).toInt() - firstColumn : -1;
      if (place >= 0 && place < columns.size()) resolved.operands.append(place);
    }
    columns_.append(resolved);
  }
}

int SheetLayout::place(double weight) const {
  for (qsizetype i = columns_.size() - 1; i >= 0; --i)
    if (qFuzzyCompare(columns_[i].weight + 1, weight + 1)) return int(i);
  return -1;
}

SheetRules sheetRules(const Regulation& regulation) {
  SheetRules rules;
  rules.absences = LoadQuyDinhTietVang(regulation);
  rules.pass = passMarks(regulation, regulation.isNew && !rules.absences.bySum);
  rules.asStored = regulation.by22();
  return rules;
}

SheetVerdict GetKetQuaRow(const SheetLayout& layout, const SheetRow& row, const SheetRules& rules) {
  SheetVerdict verdict;
  if (row.exempt) {
    verdict.outcome = Outcome::Passed;
    verdict.conditionText = "Miễn";
    if (rules.absences.bySum) verdict.outcomeText = "Miễn";
  } else if (row.stored.finalOnly) {
    verdict.outcome = storedAverage(row, rules, Lan::Final) >= kPass ? Outcome::Passed : Outcome::Restudy;
    verdict.conditionText = "Điểm chuyển";
    verdict.carriedOver = true;
  } else {
    const Reading marks = readRow(layout, row, rules, verdict);
    (rules.absences.bySum ? judgeBySum : judgeByPeriods)(layout, row, rules, marks, verdict);
  }
  return verdict;
}

QString conditionText(const SheetVerdict& verdict, const QStringList& conditions) {
  return verdict.conditionText.isEmpty() ? conditions.value(int(verdict.condition)) : verdict.conditionText;
}

QString outcomeText(const SheetVerdict& verdict, const QStringList& outcomes) {
  if (!verdict.outcomeText.isEmpty() || verdict.outcome == Outcome::Passed) return verdict.outcomeText;
  return outcomes.value(int(verdict.outcome) - 1);
}

}  // namespace grades
