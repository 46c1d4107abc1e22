#include "rules/exams/register/eligibility.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/requireright.h"
#include "rules/exams/admission.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/studyplaces.h"

using grades::MarkColumn;
using grades::Process;
using grades::UnitSheet;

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

bool isBarredByAbsences(const grades::SheetVerdict& verdict) {
  return !verdict.tag.isEmpty() || verdict.outcomeText.startsWith("Học lại");
}

bool lacksTest(const UnitSheet& sheet, const grades::MarkLine& line) {
  return std::ranges::any_of(sheet.columns(), [&](const MarkColumn& column) {
    const auto isMarked = [&](const grades::MarkLine& one) { return one.marks.contains(column.key); };
    if (isMarked(line)) return false;
    return column.weight == grades::Lan::Assessment ||
           (column.isTest() && std::ranges::any_of(sheet.lines(), isMarked));
  });
}

bool waitsForExam(const grades::MarkLine& line) {
  return line.verdict.outcomeText == grades::kNotExaminedYet;
}

bool maySit(const grades::MarkLine& line) {
  return line.verdict.condition == grades::ExamCondition::Eligible && line.state != Process::Deferred;
}

/// Or has a mark of the retake already.
bool hasToRetake(const grades::MarkLine& line, const QStringList& columns, bool isExamined) {
  const auto hasMark = [&](const QString& column) { return isRetake(column) && line.marks.contains(column); };
  const bool hasFailed =
      line.verdict.outcome == grades::Outcome::Retake && !(isExamined && waitsForExam(line));
  return line.retakes || hasFailed || std::ranges::any_of(columns, hasMark);
}

/// The students' classes, or the study group that they all are in.
QHash<QString, QString> placesOnList(const QString& unit, const QStringList& students) {
  QHash<QString, QString> places;
  for (const QString& student : students) places[student] = student.left(kClassCode);
  if (std::ranges::count(places, places[students.first()]) == places.size()) return places;
  QHash<QString, qsizetype> members;
  for (const sql::Row row : StudentRows(
           students, "select distinct mahs, malopHP from udeLopHocPhanCT where malopHP like ? and mahs %1",
           {unit + '%'}))
    if (const QString group = row.text(1); ++members[group] == places.size())
      for (QString& place : places) place = group;
  return places;
}

}  // namespace

Standing JudgedStudent::standing() const {
  if (line.retakes && !line.studiesAgain) return Standing::Retake;
  return line.state == Process::Normal ? Standing::Normal : Standing(line.state);
}

bool JudgedStudent::isDueTo(grades::Repetition repetition) const {
  const grades::SheetVerdict& verdict = line.verdict;
  if (repetition == grades::Repetition::Retake)
    return verdict.outcome == grades::Outcome::Retake && !waitsForExam(line);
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
  const Remarks left = notMeantFor(Purpose::Results, codesOf(everybody));
  Eligibility result;
  for (const StudiedUnit& studied : units) {
    QList<ListedStudent> students = everybody;
    students.removeIf(
        [&](const ListedStudent& student) { return studied.isGeneral && !student.takesGeneral; });
    const UnitSheet sheet(data, studied.code, classCode, codesOf(students), countAbsences);
    if (sheet.fault() == UnitSheet::Fault::BadFormula) throw Refusal(sheet.faultText());
    unite(result.columns, sheet.columns());
    JudgedUnit& judged = result.units.emplace_back(JudgedUnit{studied, {}});
    for (const ListedStudent& student : std::as_const(students)) {
      judged.students.append({student, sheet.line(student.code), sheet.finalMark(student.code).passes()});
      if (!left.contains(student.code)) continue;
      grades::SheetVerdict& verdict = judged.students.last().line.verdict;
      verdict.condition = grades::ExamCondition::None;
      verdict.conditionText = kHasLeft;
    }
  }
  return result;
}

QSet<QString> notEligible(const QString& unit, const QStringList& students) {
  const QHash<QString, QString> owners = grades::fellowsOf(unit, students);
  const grades::SheetData data({unit}, {}, owners.keys());
  QMap<QString, QStringList> fellows;
  for (const auto& [student, owner] : owners.asKeyValueRange()) fellows[owner] += student;
  QSet<QString> barred;
  QStringList fromTheFirst;  // who missed less may sit the second time
  QStringList registered;    // for a re-study
  for (const auto& [owner, everybody] : fellows.asKeyValueRange()) {
    const UnitSheet sheet(data, unit, owner, everybody);
    for (const grades::MarkLine& line : sheet.lines()) {
      const grades::SheetVerdict& verdict = line.verdict;
      if (line.studiesAgain && line.marks.isEmpty()) registered += line.student;
      if (verdict.condition <= grades::ExamCondition::Eligible) continue;
      if (!isBarredByAbsences(verdict) && lacksTest(sheet, line)) continue;
      if (verdict.tag == "TL")
        fromTheFirst += line.student;
      else
        barred += line.student;
    }
  }
  // Before they study it again anywhere their exam isn't the one that their class has before it.
  const QHash<QString, grades::StudyPlaces> places = grades::placesOf(unit, registered);
  const QStringList withClass = grades::studyAgainInClass(unit, registered);
  for (const QString& student : std::as_const(registered))
    if (!places.contains(student) && !withClass.contains(student)) fromTheFirst += student;
  if (!fromTheFirst.isEmpty())
    for (const grades::StudentMarks& student : grades::loadMarks(fromTheFirst))
      if (grades::openUnitsOf(student).contains(unit)) barred += student.code;
  return barred.intersect({students.begin(), students.end()});
}

QStringList passedAhead(const QString& unit, const QStringList& students) {
  QStringList passed;
  for (const grades::StudentMarks& student : grades::loadMarks(students, {.units = {unit}}))
    if (!grades::studiesAgain(student, unit) &&
        grades::GetDiemMon(student, unit, grades::MarkKind::Final).passes())
      passed += student.code;
  if (passed.isEmpty()) return passed;
  const bool isToCome = std::ranges::any_of(grades::countExam(unit, placesOnList(unit, students)),
                                            &grades::ExamCount::isToCome);
  return isToCome ? passed : QStringList();
}

QSet<QString> notListedFor(const QStringList& columns, const QString& unit,
                           const QHash<QString, grades::MarkLine>& lines) {
  const bool ofExam = columns == QStringList(kSheetNote) ||
                      std::ranges::find(columns, int(grades::Lan::First), sittingOf) != columns.end();
  const bool ofRetake = std::ranges::any_of(columns, isRetake);
  // Or the tests are still to come, and only a ban keeps somebody from the exam.
  const bool isJudged = std::ranges::any_of(lines, maySit);
  const QSet<QString> banned = isJudged ? QSet<QString>() : grades::bannedFrom(unit, lines.keys());
  const bool isExamined = std::ranges::any_of(
      lines, [](const grades::MarkLine& line) { return maySit(line) && !waitsForExam(line); });
  QSet<QString> others;
  for (const grades::MarkLine& line : lines) {
    const bool sits = ofExam && (isJudged ? maySit(line) : !banned.contains(line.student));
    const bool sitsAgain = ofRetake && hasToRetake(line, columns, isExamined);
    const bool isTested = !ofExam && !ofRetake;
    if (line.state == Process::Exempt || !(sits || sitsAgain || isTested)) others += line.student;
  }
  return others;
}

void registerRepeaters(const QList<grades::Repeater>& students, grades::Repetition repetition) {
  sql::Transaction transaction(db());
  requireRight("ql_dk", Right::Edit);
  grades::DangKyThiLai(students, repetition);
  transaction.commit();
}

}  // namespace exams
