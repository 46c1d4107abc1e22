#include "rules/transcripts/overviewmarks.h"

#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/addedtests.h"
#include "rules/grades/formulas/formula.h"
#include "sql/columntexts.h"

namespace transcripts {
namespace {

using namespace grades;

bool isSound(const QString& formula) {
  try {
    Formula(formula).value([](const QString&) { return kPass; });
    return true;
  } catch (const FormulaError&) {
    return false;
  }
}

/// With those of the study groups in which somebody of the class takes the unit.
QList<MarkComponent> testsOf(const AddedTests& tests, const QString& classCode, const QString& unit) {
  QList<MarkComponent> components;
  for (const AddedTest& test : tests.ofClass(classCode, unit))
    components.append({test.key(), test.caption()});
  std::ranges::stable_sort(components, {}, &MarkComponent::family);
  return components;
}

/// The highest mark that is stored for any of the sittings.
std::optional<double> highest(const UnitMarks& rows, std::initializer_list<int> sittings) {
  std::optional<double> best;
  for (const MarkRow& row : rows)
    if (std::ranges::count(sittings, row.lan) > 0) best = std::max(best, row.value);
  return best;
}

UnitSummary summaryOf(const UnitMarks& rows, std::optional<double> exam, std::optional<double> result) {
  UnitSummary summary{highest(rows, {Lan::Assessment}), exam, result};
  summary.transferred = result > 0 && !highest(rows, {Lan::FirstAverage}) && !summary.assessment && !exam;
  return summary;
}

}  // namespace

ComponentPlan componentPlan(const QString& classCode, Period period) {
  requireMarkTable(classCode, kNoMarkTable);
  QHash<QString, QList<MarkComponent>> formulas;
  QHash<QString, QString> faults;
  for (const sql::Row row :
       db().query("select mact, MaDiem, CongThuc from udeCongThuc order by mact, stt, ID")) {
    const QString set = row.text(0).trimmed(), component = row.text(1).trimmed();
    if (faults.contains(set)) continue;
    if (isSound(row.text(2).trimmed()))
      formulas[set].append({component, GetTieuThuc(component)});
    else
      faults.insert(set, row.text(2));
  }
  const AddedTests tests = AddedTests::ofStudents(
      sql::codesIn(db().query("select mahs from udeHosoSV where mahs like ?", {classCode + '%'})));
  ComponentPlan plan;
  for (const SheetUnit& unit : unitsOnSheet(classCode, period)) {
    const Course& course = unit.course;
    if (course.formulaSet.isEmpty()) continue;
    if (faults.contains(course.formulaSet)) plan.faultyFormulas << faults[course.formulaSet];
    const QList<MarkComponent> components =
        testsOf(tests, classCode, course.code) + formulas.value(course.formulaSet);
    if (!components.isEmpty()) plan.units.append({course, components});
  }
  plan.faultyFormulas.removeDuplicates();
  return plan;
}

Studies studiesOf(const StudentMarks& student, const QString& unit) {
  static const UnitMarks none;
  if (studiesAgain(student, unit)) return {student.marks(unit), student.marks(unit, true)};
  if (!isRestudied(student, unit)) return {student.marks(unit), none};
  return {student.marks(unit, true), student.marks(unit)};
}

std::optional<double> markOf(const UnitMarks& rows, const QString& component) {
  for (const MarkRow& row : rows)
    if (row.value && QStringView(row.component).trimmed().compare(component, Qt::CaseInsensitive) == 0)
      return row.value;
  return {};
}

UnitSummary GetDiemMax(const StudentMarks& student, const QString& unit) {
  const UnitMarks& rows = student.marks(unit);
  const std::optional<double> final = highest(rows, {Lan::Final});
  return summaryOf(rows, highest(rows, {Lan::First, Lan::Second, Lan::Third}),
                   final ? final : highest(rows, {Lan::FirstAverage}));
}

UnitSummary GetDiemLan1(const StudentMarks& student, const QString& unit) {
  const bool aside = !student.marks(unit, true).empty() && !studiesAgain(student, unit);
  const UnitMarks& rows = student.marks(unit, aside);
  const std::optional<double> first = LayDiemMon22(student, unit, aside).mark(Lan::FirstAverage);
  return summaryOf(rows, highest(rows, {Lan::First}), first ? first : highest(rows, {Lan::Final}));
}

}  // namespace transcripts
