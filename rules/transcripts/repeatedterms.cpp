#include "rules/transcripts/repeatedterms.h"

#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/requireright.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/standing/conduct.h"
#include "rules/transcripts/figures.h"
#include "sql/lock.h"
#include "system/numberformat.h"

using namespace grades;

namespace transcripts {
namespace {

/// The terms that the class hasn't finished, and their school years.
QList<Period> openPeriodsOf(const ClassRules& rules) {
  QSet<int> terms, years;
  for (const auto& [term, course] : rules.plan)
    if (!course.conditional && rules.open.contains(course.code)) {
      terms += term;
      years += (term + 1) / 2;
    }
  QList<Period> periods;
  for (const int term : terms) periods += Period::term(term);
  for (const int year : years) periods += Period::year(year);
  return periods;
}

bool isDecided(const StudentMarks& student, Period period) {
  const StoredResult* stored = student.results->find(student.code, resultKindOf(period), period.number());
  const Decided decided = stored ? decidedIn(*stored, {.period = period}, &student) : Decided();
  return decided.result || decided.reward || decided.note ||
         (isTerm(period) && std::ranges::any_of(student.discipline, [&](const DisciplineRecord& record) {
            return record.counted && period.holds(record.term);  // an open year may hold one that is over
          }));
}

/// By unit those of a class who have studied it again elsewhere, and missed its exam there.
using Missed = QHash<QString, QStringList>;
Missed whoMissedExams(const MarkBook& book) {
  Missed missed;
  for (const StudentMarks& student : book)
    for (const QString& unit : openUnitsOf(student))
      if (studiesAgain(student, unit)) missed[unit] += student.code;
  for (auto [unit, students] : missed.asKeyValueRange())
    students = haveMissedExam(unit, book, students, students.first().left(kClassCode));
  return missed;
}

/// Units of these terms that he has failed, and doesn't study again yet. Of those whose exam he hasn't sat,
/// nor was barred from it, he goes on with his tests.
QStringList failedUnitsOf(const StudentMarks& student, const Missed& missed) {
  const auto passes = [&](const QString& unit) {
    return GetDiemMon(student, unit, MarkKind::Final).passes();
  };
  const auto hasFinished = [&](const QString& unit) {
    return hasSat(student, unit, false) || GetDiemMon(student, unit, MarkKind::Final).value ||
           GetLoaiMienThi(student, unit) == Process::Banned;
  };
  const auto goesOn = [&](const QString& unit) {
    return studiesAgain(student, unit) && !missed.value(unit).contains(student.code);
  };
  QStringList failed;
  for (const QString& planned : student.rules->open)
    if (const QStringList units = student.major().unitsFor(planned); std::ranges::none_of(units, passes))
      for (const QString& unit : units)
        if (hasFinished(unit) && counts(GetLoaiMienThi(student, unit)) && !goesOn(unit)) failed += unit;
  return failed;
}

/// The conduct marks of those who study in a class already.
MarkBook conductBeside(const QStringList& newcomers) {
  QStringList classmates = studentsOf(newcomers.first().left(kClassCode), {"isnull(luu, 0) = 0"});
  classmates.removeIf([&](const QString& student) { return newcomers.contains(student); });
  return loadMarks(classmates, {.units = {"RLHK"}});
}

bool haveMostlyConduct(const MarkBook& classmates, int term) {
  const auto hasScore = [&](const StudentMarks& one) { return GetDiemRenLuyenHK(one, term).has_value(); };
  return 2 * std::ranges::count_if(classmates, hasScore) > std::ssize(classmates.students());
}

/// A year that the class never entered is open, too, but over: nobody is assessed in it again.
bool isAssessedAnew(const StudentMarks& student, int term, const MarkBook& classmates) {
  return sys::today() < dayAfterTerm(term + term % 2, student.code) && !haveMostlyConduct(classmates, term);
}

/// What was added for rewards and taken off for discipline would change the points of the new class, too.
bool hasPointsBeside(const StudentMarks& student, int term) {
  return GetDiemCot(student, "TDKT", term, "RLHK").value_or(0) != 0 ||
         GetDiemCot(student, "TDKL", term, "RLHK").value_or(0) != 0;
}

/// "D1 = 20; TC = 20"
QString conductText(const StudentMarks& student, int term) {
  QStringList points;
  for (const MarkRow& row : student.marks("RLHK"))
    if (row.lan == term && row.value) points += row.component + " = " + sys::formatNumber(*row.value, "0");
  return points.join("; ");
}

}  // namespace

QStringList mayRepeat(const MoveResult& move) {
  QStringList later, students;
  for (const auto& [from, to] : move.newCodes.asKeyValueRange())
    if (!isApplicant(from) && !isApplicant(to) && isLaterIntake(to, from)) later += to;
  if (later.isEmpty()) return {};
  later.sort();
  const MarkBook book = loadMarks(later), classmates = conductBeside(later);
  const Missed missed = whoMissedExams(book);
  for (const StudentMarks& student : book) {
    const auto hasSomething = [&](Period period) {
      return isDecided(student, period) || (isTerm(period) && hasPointsBeside(student, period.number()) &&
                                            isAssessedAnew(student, period.number(), classmates));
    };
    if (!failedUnitsOf(student, missed).isEmpty() ||
        std::ranges::any_of(openPeriodsOf(*student.rules), hasSomething))
      students += student.code;
  }
  return students;
}

void repeatOpenTerms(const QStringList& students, const QString& command) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  requireRight(command, Right::Edit);
  requireStudents(students);
  holdStudents(students);
  QList<sql::Params> decisions, discipline, conduct, places;
  QStringList audit;
  QList<Repeater> again;
  const MarkBook book = loadMarks(students), classmates = conductBeside(students);
  const Missed missed = whoMissedExams(book);
  for (const StudentMarks& student : book) {
    for (const Period period : openPeriodsOf(*student.rules)) {
      decisions += sql::Params{student.code, kindCode(resultKindOf(period)) + QString("%"), period.number()};
      if (!isTerm(period)) continue;
      discipline += sql::Params{student.code, period.number()};
      if (!isAssessedAnew(student, period.number(), classmates)) continue;
      conduct += discipline.last();
      if (const QString points = conductText(student, period.number()); !points.isEmpty())
        audit +=
            QString("Xóa điểm rèn luyện học kỳ %1 - %2: %3").arg(period.number()).arg(student.code, points);
    }
    for (const QString& unit : failedUnitsOf(student, missed)) {
      again.append({.student = student.code, .unit = unit, .unfinished = true});
      places += sql::Params{student.code, unit, student.code.left(kClassCode)};
    }
  }
  db().execMany("update udeKetQua set nhaptay = '' where mahs = ? and Loai like ? and HocKy = ?", decisions);
  // Its records keep the reasons; the next discipline of the term has its own.
  db().execMany(
      "delete from udeRenluyen where mahs = ? and HocKy = ? and MaTieuChi = 'KL' and exists (select 1 "
      "from udeKyLuat k where k.mahs = udeRenluyen.mahs and k.HocKy = udeRenluyen.HocKy and k.xet = 1 "
      "and k.noidungkl <> '')",
      discipline);
  db().execMany("update udeKyLuat set xet = 0 where mahs = ? and HocKy = ?", discipline);
  // Else the points of the new class would be added to those of the old.
  if (const QString table = markTable(students.first()); !table.isEmpty())
    db().execMany("delete from " + table + " where mahs = ? and mahp like 'RL%' and lan = ?", conduct);
  db().execMany("delete from udeRenluyen where mahs = ? and HocKy = ?", conduct);
  WriteAudit(audit);
  registerAnyway(again, Repetition::Restudy);
  db().execMany("delete from udeHocLai where mahs = ? and mahp = ? and Malop = ?", places);
  db().execMany("insert into udeHocLai (mahs, mahp, Malop) values (?, ?, ?)", places);
  transaction.commit();
}

}  // namespace transcripts
