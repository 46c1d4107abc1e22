#include "rules/exams/entrants.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/persons/takers.h"
#include "rules/common/visibility.h"
#include "rules/exams/guards.h"
#include "rules/grades/standing/graduation.h"

namespace exams {
namespace {

QList<Entrant> readEntrants(Condition where, const EntrantChoice& choice) {
  if (choice.onlyUnplaced)
    where =
        where &&
        Condition{
            "mahs not in (select mahs from udeKhoaThiCT where mahs is not null and maKT = ? and mahp = ?)",
            {choice.round, choice.subject}};
  // His number in the round, that of the subject before those of others.
  constexpr char kNumberThere[] =
      "(select top 1 c.SBD from udeKhoaThiCT c where c.maKT = ? and c.mahs = udeHoSoSV.mahs and c.SBD <> '' "
      "order by case when c.mahp = ? then 0 else 1 end, c.ID desc)";
  QList<Entrant> entrants;
  for (const sql::Row row : db().query(
           QString("select mahs, SBD, %1, Hoten, ngaySinh, NoiSinh from udeHoSoSV where ").arg(kNumberThere) +
               where.sql + " order by left(mahs, 10), stt, mahs",
           sql::Params{choice.round, choice.subject} + where.values)) {
    const QString student = row.text(0).trimmed(), there = row.text(2).trimmed();
    const bool isLatest = there.isEmpty() || choice.renumbered.contains(student);
    entrants += Entrant{student, isLatest ? row.text(1) : there, row.text(3), row.text(4),
                        GetTenDiaPhuong(row.text(5))};
  }
  return entrants;
}

/// As they are listed: only those who are admitted, and with their marks.
QList<Entrant> listed(QList<Entrant> entrants, const EntrantChoice& choice, Remarks* remarks) {
  QStringList students;
  for (const Entrant& entrant : std::as_const(entrants)) students += entrant.student;
  const Admission admission(choice.round, choice.subject, students);
  entrants.removeIf([&](const Entrant& entrant) { return !admission.admits(entrant.student); });
  if (remarks) *remarks = admission.remarks();
  if (!choice.withMarks || choice.subject.isEmpty()) return entrants;
  const QHash<QString, grades::Mark> marks = bestMarks(choice.subject, students);
  for (Entrant& entrant : entrants) {
    const grades::Mark best = marks.value(entrant.student);
    entrant.mark = best.value;
    entrant.passed = best.passes();
  }
  return entrants;
}

/// Only where one of the round's classes has the unit: its students may be seated already.
void leaveOutLacking(QList<Entrant>& entrants, const QStringList& codes, const QString& unit) {
  QStringList students;
  for (const Entrant& entrant : std::as_const(entrants)) students += entrant.student;
  const QHash<QString, QString> lacking = lackingInPlan(unit, students);
  if (lacking.isEmpty() || !codesInPlans(unit, codes + students).values().contains(unit)) return;
  entrants.removeIf([&](const Entrant& entrant) {
    const auto code = lacking.constFind(entrant.student);
    return code != lacking.cend() && code->isEmpty();  // any other is named
  });
}

QList<Entrant> readUnder(const QStringList& codes, const ListChoice& lists, const EntrantChoice& choice) {
  QList<Condition> under;
  for (const QString& code : codes) under += Condition{"mahs like ?", {code + '%'}};
  QList<Entrant> entrants = readEntrants(anyOf(under) && BuildHoSoFilter({}, lists), choice);
  if (choice.subject.size() == kCourseUnitCode) leaveOutLacking(entrants, codes, choice.subject);
  return entrants;
}

/// Of those who have left, even if the main window's list of record kinds hides them.
Remarks remarksOnClosed(const QStringList& codes, ListChoice lists, const EntrantChoice& choice) {
  lists.recordKinds = {"LT"};
  QStringList archived;
  for (const Entrant& entrant : readUnder(codes, lists, choice)) archived += entrant.student;
  return Admission(choice.round, choice.subject, notMeantFor(Purpose::Results, archived).keys()).remarks();
}

}  // namespace

QList<Entrant> entrantsUnder(const QStringList& codes, const EntrantChoice& choice, Remarks* remarks) {
  ListChoice lists = gListChoice;
  // A round names its classes itself.
  if (std::ranges::all_of(codes, [](const QString& code) { return kindOf(code) == CodeKind::Class; }))
    lists.cohorts.clear();
  QList<Entrant> entrants = readUnder(codes, lists, choice);
  std::ranges::stable_sort(entrants, {}, [&](const Entrant& entrant) {
    return std::ranges::find_if(codes,
                                [&](const QString& code) { return entrant.student.startsWith(code); }) -
           codes.begin();
  });
  entrants = listed(entrants, choice, remarks);
  if (remarks) remarks->insert(remarksOnClosed(codes, lists, choice));
  return entrants;
}

QList<Entrant> entrantsAmong(const QStringList& students, const EntrantChoice& choice, Remarks* remarks) {
  QHash<QString, Entrant> found;
  const sql::InList around = aroundStudents(students);
  for (const Entrant& entrant :
       readEntrants(Condition{"mahs " + around.sql, around.values} && visibleCodes("udeHoSoSV.mahs"), choice))
    found.insert(entrant.student, entrant);
  QList<Entrant> entrants;
  for (const QString& student : students)
    if (found.contains(student)) entrants += found.take(student);
  return listed(entrants, choice, remarks);
}

QHash<QString, grades::Mark> bestMarks(const QString& subject, const QStringList& students) {
  const bool isUnit = subject.size() == kCourseUnitCode;
  QHash<QString, grades::Mark> best;
  for (const grades::StudentMarks& student :
       grades::loadMarks(students, {.units = {isUnit ? subject : "TN"}}))
    best.insert(student.code, isUnit ? grades::GetDiemMon(student, subject, grades::MarkKind::Final)
                                     : grades::Mark{grades::GetDiemThiTN(student, subject).value});
  return best;
}

QStringList numberEntrants(qint64 round, const QStringList& students, const NumberPattern& pattern,
                           const Replacing& replacing) {
  ExamChange change(round);
  requireInScope(students);
  holdStudents(students);
  const QSet<QString> numbered(students.begin(), students.end());
  QSet<QString> taken;
  QHash<QString, QString> placed;
  for (const sql::Row row :
       db().query("select mahs, SBD from udeKhoaThiCT where maKT = ? order by ID", {round}))
    if (const QString student = row.text(0).trimmed(), number = row.text(1).trimmed();
        !numbered.contains(student))
      taken += number;
    else if (!number.isEmpty())
      placed.insert(student, number);
  QStringList numbers = candidateNumbers(pattern, students.size(), taken);
  QMap<QString, QString> others;
  for (qsizetype i = 0; i < students.size(); ++i)
    if (const QString number = placed.value(students[i]); !number.isEmpty() && number != numbers[i])
      others.insert(students[i], number);
  requireDecided(replacing, "Đã có số báo danh khác trong khóa thi này:", others);
  if (!replacing.kept.isEmpty()) {
    for (const QString& number : std::as_const(placed)) taken += number;
    QStringList free = candidateNumbers(pattern, students.size() - placed.size(), taken);
    for (qsizetype i = 0; i < students.size(); ++i)
      numbers[i] = placed.contains(students[i]) ? placed[students[i]] : free.takeFirst();
  }
  QList<sql::Params> rows;
  for (qsizetype i = 0; i < students.size(); ++i) rows += sql::Params{numbers[i], students[i]};
  db().execMany("update udeHoSoSV set SBD = ? where mahs = ?", rows);
  change.commit();
  return numbers;
}

}  // namespace exams
