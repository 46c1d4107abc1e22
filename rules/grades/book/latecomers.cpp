#include "rules/grades/book/latecomers.h"

#include <ranges>

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/graduates.h"
#include "rules/grades/book/marks.h"

namespace grades {
namespace {

/// The codes that somebody had before, by the day on which he gave each up; of several on one day the first
/// comes first.
using FormerCodes = QMultiMap<QDate, QString>;

/// By student.
QHash<QString, FormerCodes> formerCodes(const std::vector<StudentMarks>& students) {
  QHash<QString, FormerCodes> codes;
  if (!db().tableExists("udeMaCu")) return codes;
  QHash<QString, QString> owners;  // by the code of the record in which they went on
  for (const StudentMarks& student : students) owners.insert(student.code, student.code);
  while (!owners.isEmpty()) {  // whoever has come back was there before
    QHash<QString, QString> earlier;
    for (const sql::Row row : StudentRows(
             owners.keys(),
             "select o.mahs, r.Ma, r.Ngay, s.ID from udeHoSoSV o join udeMaCu r on r.IDHoSo = o.ID left join "
             "udeHoSoSV s on s.mahs = r.Ma and s.ID < o.ID and s.luu = 1 and left(s.mahs, 5) <> "
             "left(o.mahs, 5) where len(r.Ma) = 12 and o.mahs %1 order by r.ID desc")) {
      const QString owner = owners.value(row.text(0).trimmed()), code = row.text(1).trimmed();
      codes[owner].insert(row.date(2), code);
      if (!row.isNull(3)) earlier.insert(code, owner);
    }
    owners = earlier;
  }
  return codes;
}

/// Whether the last exam that he has sat is one of a term that isn't over for his class.
bool isAhead(const StudentMarks& student) {
  for (const auto& [term, course] : student.rules->plan | std::views::reverse)
    for (const QString& unit : student.major().substitutes.value(course.code, {course.code}))
      if (hasSat(student, unit)) return lastDayOfTerm(term, student.rules->code) >= sys::today();
  return false;
}

/// Not of a class that has moved as a whole, where nobody else studies or has graduated: its exams are over.
void findUnitsBefore(std::vector<StudentMarks>& students, const QHash<QString, FormerCodes>& former) {
  constexpr int kAll = 255;
  struct Earlier {
    StudentMarks* student;
    QString code;
    int begun;   ///< terms, when he left it
    bool later;  ///< is the intake to which he came
  };
  QList<Earlier> earlier;
  QStringList classes;
  for (StudentMarks& student : students)
    for (const auto& [day, code] : former.value(student.code).asKeyValueRange()) {
      if (isApplicant(code)) continue;
      const bool later = isLaterIntake(student.code, code);
      if (!later && !isAhead(student)) continue;
      int begun = 0;
      while (dayAfterTerm(begun, code) <= day) ++begun;
      earlier += {&student, code, later && cohortOf(code) == cohortOf(student.code) ? kAll : begun, later};
      classes += code.left(kClassCode);
    }
  if (earlier.isEmpty()) return;
  classes.removeDuplicates();
  QSet<QString> graduates, goingOn;  // these are classes
  const Condition theirs = inClasses("mahs", classes);
  for (const sql::Row row :
       db().query("select mahs, luu, lydoluu from udeHoSoSV where " + theirs.sql, theirs.values)) {
    const bool hasGraduated = row.flag(1) && isGraduation(row.text(2));
    if (hasGraduated) graduates += lookupKey(row.text(0));
    if (hasGraduated || !row.flag(1)) goingOn += classKey(row.text(0));
  }
  QHash<QString, QMultiMap<int, QString>> plans;  // by class and term
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row :
         db().query("select Malop, lanhb, mahp from udeHocBong where Malop in " + some.sql, some.values))
      plans[classKey(row.text(0))].insert(row.integer(1), row.text(2).trimmed());
  for (const auto& [student, code, begun, later] : std::as_const(earlier)) {
    if (!goingOn.contains(classKey(code))) continue;
    const bool hasGraduated = graduates.contains(lookupKey(code)), repeats = later && !hasGraduated;
    for (const auto& [term, unit] : plans.value(classKey(code)).asKeyValueRange())
      if (hasGraduated || term < begun || (repeats && term == begun))
        (repeats ? student->unitsBefore : student->unitsBrought) += unit;
  }
}

/// The last days on which classes study their units, by both codes, as far as their plans tell.
QHash<QString, QDate> lastDays(const QStringList& classes) {
  QHash<QString, QDate> days;
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row : db().query("select Malop, mahp, max(NgayKt) from udeTKB where Tuan is null and "
                                         "NgayKt is not null and Malop in " +
                                             some.sql + " group by Malop, mahp",
                                         some.values))
      days.insert(row.text(0).trimmed().toUpper() + row.text(1).trimmed(), row.date(2));
  return days;
}

/// The units that students take in study groups, by both codes.
QSet<QString> takenInGroups(const QStringList& students) {
  QSet<QString> taken;
  for (const sql::Row row : StudentRows(
           students, "select mahs, malopHP from udeLopHocPhanCT where isnull(Huy, 0) = 0 and mahs %1"))
    taken += row.text(0).trimmed() + row.text(1).left(kCourseUnitCode);
  return taken;
}

}  // namespace

void judgeNewcomers(std::vector<StudentMarks>& students) {
  QHash<QString, FormerCodes> former = formerCodes(students);
  findUnitsBefore(students, former);
  former.removeIf([](const auto& one) {  // who hasn't changed his major
    return std::ranges::all_of(*one, [&](const QString& code) {
      return isApplicant(code) || code.left(kMajorCode) == one.key().left(kMajorCode);
    });
  });
  if (former.isEmpty()) return;
  const auto wasThere = [&](const StudentMarks& student, QDate day) {
    const auto codes = former.constFind(student.code);
    if (codes == former.cend()) return true;
    const auto then = codes->upperBound(day);
    return then == codes->cend() || then->left(kMajorCode) == student.rules->major->major;
  };
  // A class that has moved as a whole has brought its past along.
  const auto classWasThere = [&](const ClassRules& rules, QDate day) {
    int balance = 0;
    for (const StudentMarks& one : students)
      if (one.rules.get() == &rules) balance += wasThere(one, day) ? 1 : -1;
    return balance > 0;
  };
  QStringList classes;
  for (const QString& student : former.keys()) classes += student.left(kClassCode);
  classes.removeDuplicates();
  const QHash<QString, QDate> ends = lastDays(classes);
  const QSet<QString> inGroups = takenInGroups(former.keys());
  for (StudentMarks& student : students) {
    if (!former.contains(student.code)) continue;
    for (const auto& [term, course] : student.rules->plan) {
      const QString& unit = course.code;
      const QDate end = ends.value(student.rules->code + unit, lastDayOfTerm(term, student.code));
      const ProcessEntry entry = student.process.value(unit);
      if (entry.state != Process::Normal || student.setAside.contains(unit) || wasThere(student, end) ||
          !classWasThere(*student.rules, end))
        continue;
      // Of whoever takes the unit by now, for the first time, tests alone say nothing yet.
      const bool takesIt = entry.restudied || inGroups.contains(student.code + unit);
      if (entry.restudied) student.process[unit].restudied = false;
      const auto tells = [&](const MarkRow& row) { return row.value && (!takesIt || row.lan == Lan::Final); };
      if (std::ranges::none_of(student.marks(unit), tells)) student.process[unit].state = Process::Deferred;
    }
  }
}

void findUnitsBefore(std::vector<StudentMarks>& students) {
  if (std::ranges::any_of(students, isAhead)) findUnitsBefore(students, formerCodes(students));
}

}  // namespace grades
