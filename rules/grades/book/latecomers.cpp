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
    for (const QString& unit : student.major().unitsFor(course.code))
      if (hasSat(student, unit)) return lastDayOfTerm(term, student.rules->code) >= sys::today();
  return false;
}

/// Not of a class that has moved as a whole to a later intake, where nobody else studies or has graduated:
/// its exams are over.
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
    if (later && !goingOn.contains(classKey(code))) continue;
    const bool hasGraduated = graduates.contains(lookupKey(code)), repeats = later && !hasGraduated;
    for (const auto& [term, unit] : plans.value(classKey(code)).asKeyValueRange())
      if (hasGraduated || term < begun || (repeats && term == begun))
        (repeats ? student->unitsBefore : student->unitsBrought) += unit;
  }
}

/// A class that somebody has been in.
struct Stay {
  QString classCode;
  QDate since, until;  ///< none: from its start, to this day

  bool holds(QDate day) const { return since <= day && (!until.isValid() || day < until); }
};

/// In classes of his major, in their order; the last one lasts. Who came to the major before his first
/// class's October was there from its start.
QList<Stay> staysOf(const QString& student, const FormerCodes& former, QDate since) {
  QList<Stay> stays;
  const auto add = [&](const QString& code, QDate until) {
    if (!classKey(code).startsWith(classKey(student).left(kMajorCode))) return;
    const bool fromStart = stays.isEmpty() && since < QDate(cohortYear(code), 10, 1);
    stays += {classKey(code), fromStart ? QDate() : since, until};
  };
  for (const auto& [day, code] : former.asKeyValueRange()) {
    add(code, day);
    since = day;
  }
  add(student, {});
  return stays;
}

/// Those of whoever hasn't been in his class from its start. A class that was typed in late, or has moved, as
/// a whole has its past: who came to the major within a month of its first quarter was there.
QHash<QString, QList<Stay>> staysOfNewcomers(const std::vector<StudentMarks>& students,
                                             const QHash<QString, FormerCodes>& former,
                                             const QHash<QString, QDate>& typedIn) {
  QHash<QString, QList<Stay>> stays;
  QHash<QString, QList<QDate>> arrivals;  // by class
  for (const StudentMarks& student : students) {
    QList<Stay>& his = stays[student.code];
    his = staysOf(student.code, former.value(student.code), typedIn.value(student.code));
    arrivals[student.rules->code] += his.first().since;
  }
  for (QList<QDate>& days : arrivals) std::ranges::sort(days);
  stays.removeIf([&](const auto& one) {
    const QList<QDate>& days = arrivals[one->last().classCode];
    QDate& since = one->first().since;
    if (since.addMonths(-1) < days[(days.size() - 1) / 4]) since = {};
    return one->size() == 1 && !since.isValid();
  });
  return stays;
}

/// The last days on which classes study their units, by class and unit: those of the terms where their plans
/// have none.
QHash<QString, QHash<QString, QDate>> lastDays(const QStringList& classes) {
  QHash<QString, QHash<QString, QDate>> days;
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row :
         db().query("select p.Malop, p.mahp, p.lanhb, max(w.NgayKt) from udeHocBong p left join udeTKB w on "
                    "w.Malop = p.Malop and w.mahp = p.mahp and w.Tuan is null where p.lanhb > 0 and p.Malop "
                    "in " +
                        some.sql + " group by p.Malop, p.mahp, p.lanhb",
                    some.values)) {
      QDate& day = days[classKey(row.text(0))][row.text(1).trimmed()];
      day = std::max(day, row.isNull(3) ? lastDayOfTerm(row.integer(2), row.text(0)) : row.date(3));
    }
  return days;
}

/// The planned units that somebody takes and has no final mark in, with those that may stand for them. Also
/// those that he is registered to study again without one from before: it is the first time.
QList<QStringList> unfinishedUnits(const StudentMarks& student) {
  const auto isFinished = [](const UnitMarks& study) {
    return GetDiemMon(study, MarkKind::Final, true).value.has_value();
  };
  QList<QStringList> unfinished;
  for (const PlannedUnit& planned : student.rules->plan) {
    const QString& unit = planned.course.code;
    const ProcessEntry entry = student.process.value(unit);
    if (entry.state != Process::Normal || !student.takes(planned.course) ||
        isFinished(student.marks(unit, true)) ||
        std::ranges::any_of(student.studiesBetween.value(unit), isFinished))
      continue;
    QStringList units{unit};
    if (student.regulation().by22()) units = student.major().unitsFor(unit);
    const auto hasMark = [&](const QString& one) {
      return GetDiemMon(student, one, MarkKind::Final).value.has_value();
    };
    if (entry.restudied || std::ranges::none_of(units, hasMark)) unfinished += units;
  }
  return unfinished;
}

}  // namespace

void judgeNewcomers(std::vector<StudentMarks>& students, const QHash<QString, QDate>& typedIn) {
  const QHash<QString, FormerCodes> former = formerCodes(students);
  findUnitsBefore(students, former);
  const QHash<QString, QList<Stay>> newcomers = staysOfNewcomers(students, former, typedIn);
  if (newcomers.isEmpty()) return;
  QStringList classes;
  for (const QList<Stay>& stays : newcomers)
    for (const Stay& stay : stays) classes += stay.classCode;
  classes.removeDuplicates();
  const QHash<QString, QHash<QString, QDate>> ends = lastDays(classes);
  for (StudentMarks& student : students) {
    const QList<Stay> stays = newcomers.value(student.code);
    if (stays.isEmpty()) continue;
    for (const QStringList& units : unfinishedUnits(student)) {
      const auto finishedIt = [&](const Stay& stay) {
        // Of a class that is gone nobody knows the plan: it counts as that of the present one.
        const QHash<QString, QDate> plan = ends.value(stay.classCode, ends.value(student.rules->code));
        return std::ranges::any_of(
            units, [&](const QString& unit) { return plan.contains(unit) && stay.holds(plan[unit]); });
      };
      if (std::ranges::any_of(stays, finishedIt)) continue;
      ProcessEntry& entry = student.process[units.first()];
      entry.restudied = false;
      if (!GetDiemMon(student, units.first(), MarkKind::Final).value) entry.state = Process::Deferred;
    }
  }
}

void findUnitsBefore(std::vector<StudentMarks>& students) {
  if (std::ranges::any_of(students, isAhead)) findUnitsBefore(students, formerCodes(students));
}

}  // namespace grades
