#include "rules/exams/register/eligibility.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"

using grades::MarkColumn;
using grades::Process;

namespace exams {
namespace {

/// Sittings, their halves and the averages; means of single tests don't matter here.
bool isJudged(const MarkColumn& column) {
  constexpr double kWeights[] = {0.1, 0.2, 1, 1.1, 1.2, 2, 2.1, 2.2};
  return column.weight >= grades::Lan::AfterRetake ||
         std::ranges::any_of(kWeights, [&](double weight) { return qFuzzyCompare(weight, column.weight); });
}

/// A column that is new stands behind the one that it follows in its own unit.
void unite(QList<MarkColumn>& all, const QList<MarkColumn>& more) {
  qsizetype place = 0;
  for (const MarkColumn& column : more) {
    if (!isJudged(column)) continue;
    const auto known = std::ranges::find(all, column.key, &MarkColumn::key);
    if (known == all.end())
      all.insert(place++, column);
    else
      place = known - all.begin() + 1;
  }
}

}  // namespace

Standing JudgedStudent::standing() const {
  if (line.retakes && line.state != Process::Restudied) return Standing::Retake;
  return line.state == Process::Normal ? Standing::Normal : Standing(line.state);
}

bool JudgedStudent::isDueTo(grades::Repetition repetition) const {
  const grades::SheetVerdict& verdict = line.verdict;
  if (repetition == grades::Repetition::Retake)
    return verdict.outcome == grades::Outcome::Retake && verdict.outcomeText != grades::kNotExaminedYet;
  return verdict.outcome == grades::Outcome::Restudy &&
         (!line.marks.isEmpty() || verdict.outcomeText.startsWith("Học lại"));
}

Eligibility judgeClass(const QString& classCode, int term, const QString& unit, bool countAbsences) {
  const QList<StudiedUnit> units = unit.isEmpty() ? plannedUnits(classCode, grades::Period::term(term))
                                                  : QList{studiedUnit(classCode, unit)};
  const QList<ListedStudent> everybody = listStudentsOfClasses(
      QStringList{classCode} + (unit.isEmpty() ? QStringList() : units.first().commonExam));
  QStringList codes;
  for (const StudiedUnit& studied : units) codes += studied.code;
  const grades::SheetData data(codes, classCode, codesOf(everybody));
  Eligibility result;
  for (const StudiedUnit& studied : units) {
    QList<ListedStudent> students = everybody;
    students.removeIf(
        [&](const ListedStudent& student) { return studied.isGeneral && !student.takesGeneral; });
    const grades::UnitSheet sheet(data, studied.code, classCode, codesOf(students), countAbsences);
    if (sheet.fault() == grades::UnitSheet::Fault::BadFormula) throw Refusal(sheet.faultText());
    unite(result.columns, sheet.columns());
    JudgedUnit& judged = result.units.emplace_back(JudgedUnit{studied, {}});
    for (const ListedStudent& student : std::as_const(students))
      judged.students.append({student, sheet.line(student.code)});
  }
  return result;
}

void registerRepeaters(const QList<grades::Repeater>& students, grades::Repetition repetition) {
  sql::Transaction transaction(db());
  requireRight("ql_dk", Right::Edit);
  grades::DangKyThiLai(students, repetition);
  transaction.commit();
}

}  // namespace exams
