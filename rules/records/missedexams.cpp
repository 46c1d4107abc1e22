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
namespace {

bool isSettled(const StudentMarks& student, const QString& unit) {
  return hasSat(student, unit) || GetDiemMon(student, unit, MarkKind::Final).value ||
         GetLoaiMienThi(student, unit) != Process::Normal || studiesAgain(student, unit);
}

}  // namespace

DaysOfLeaving daysOfLeaving(const QStringList& students) {
  DaysOfLeaving days;
  for (const sql::Row row :
       StudentRows(students, "select mahs, ngayluu from udeHoSoSV where luu = 1 and mahs %1"))
    days.insert(row.text(0).trimmed(), row.date(1));
  return days;
}

QHash<QString, QStringList> missedExams(const DaysOfLeaving& left) {
  const QHash<QString, catalog::SetExam> exams = catalog::firstExams({});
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
      const QStringList units = student.major().unitsFor(course.code);
      if (day >= left.value(student.code) && !missed.value(student.code).contains(course.code) &&
          std::ranges::none_of(units, [&](const QString& unit) { return isSettled(student, unit); }))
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
  QList<RegisterChange> changes;
  for (const auto& [student, units] : missedExams(left).asKeyValueRange())
    for (const QString& unit : units)
      changes.append({student, unit, [](RegisterEntry& entry) { entry.state = Process::Deferred; }});
  saveRegister(changes);
  transaction.commit();
}

}  // namespace records
