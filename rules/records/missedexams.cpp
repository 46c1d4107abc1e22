#include "rules/records/missedexams.h"

#include "rules/catalog/schoolyearplan.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/marks.h"
#include "rules/grades/register/studyregister.h"
#include "rules/records/access.h"
#include "sql/lock.h"
#include "system/clock.h"

using namespace grades;

namespace records {

DaysOfLeaving daysOfLeaving(const QStringList& students) {
  DaysOfLeaving days;
  for (const sql::Row row :
       StudentRows(students, "select mahs, ngayluu from udeHoSoSV where luu = 1 and mahs %1"))
    days.insert(row.text(0).trimmed(), row.date(1));
  return days;
}

QHash<QString, QStringList> missedExams(const DaysOfLeaving& left) {
  const QHash<QString, catalog::SetExam> exams = catalog::firstExams({});
  const StudyRegister entries(left.keys());
  QHash<QString, QStringList> missed;
  for (const StudentMarks& student : loadMarks(left.keys())) {
    if (student.archived) continue;
    const QDate begins = GetThongTinLop(student.code).begins;
    for (const auto& [term, course] : student.rules->plan) {
      const catalog::SetExam set = exams.value(student.rules->code + course.code);
      const QDate end = lastDayOfTerm(term, student.code), yesterday = sys::today().addDays(-1);
      // Also before its marks are typed. What was before the class began it has still to sit.
      const bool isOver = set.last.isValid() ? set.last <= yesterday : begins <= end && end <= yesterday;
      if ((!isOver && student.rules->open.contains(course.code)) || !student.takes(course)) continue;
      const QDate day = std::min(set.date.isValid() ? set.date : end, yesterday);
      // A re-study may stand for this exam, unless he had failed the unit before, or was barred.
      const bool mayReplace = left.value(student.code).isValid() &&
                              !student.unitsBefore.contains(course.code) &&
                              entries.entry(student.code, course.code).before == Process::Normal;
      const auto isSettled = [&](const QString& unit) {
        return hasSat(student, unit) || GetDiemMon(student, unit, MarkKind::Final).value ||
               GetLoaiMienThi(student, unit) != Process::Normal ||
               (studiesAgain(student, unit) && !(mayReplace && unit == course.code));
      };
      if (day >= left.value(student.code) && !missed.value(student.code).contains(course.code) &&
          std::ranges::none_of(student.major().unitsFor(course.code), isSettled))
        missed[student.code] += course.code;
    }
  }
  return missed;
}

void deferMissedExams(const DaysOfLeaving& left, const QString& command) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  requireRight(command, Right::Edit);
  lockMarks(left.keys());
  const QHash<QString, QStringList> missed = missedExams(left);
  QList<RegisterChange> changes;
  for (const auto& [student, units] : missed.asKeyValueRange())
    for (const QString& unit : units)
      changes.append({student, unit, [](RegisterEntry& entry) {
                        entry.state = entry.before = Process::Deferred;
                        entry.restudy.reset();
                      }});
  // Teachers take the roll until the office knows, and he would be barred from the exam.
  for (const sql::Row row : StudentRows(
           missed.keys(), "select mahs, mahp, ngay, Loai, SoTietVang from udeDiemdanh where mahs %1")) {
    const QString student = row.text(0).trimmed(), roll = row.text(1).trimmed();
    const QDate since = left.value(student);
    if (!since.isValid() || row.date(2) < since ||
        !missed.value(student).contains(roll.left(kCourseUnitCode)))
      continue;
    Absences away;
    for (const AbsenceKind& kind : kAbsenceKinds)
      if (row.text(3).trimmed().compare(QLatin1String(kind.code), Qt::CaseInsensitive) == 0)
        away.*kind.count = row.integer(4);
    changes.append({student, roll, [away](RegisterEntry& entry) {
                      entry.absences = entry.absences - away;
                      entry.missedBefore = entry.missedBefore - away;
                    }});
  }
  saveRegister(changes);
  transaction.commit();
}

}  // namespace records
