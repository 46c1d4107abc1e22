#include "rules/grades/register/absences.h"

#include <map>

#include "rules/common/codes.h"
#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/register/studyterms.h"
#include "sql/lock.h"
#include "system/clock.h"

namespace grades {
namespace {

/// Whether only what he missed keeps a final mark from being a pass. While he studies the unit again, that is
/// the one of the study before.
bool missedTooMuch(const StudentMarks& student, const QString& unit) {
  const Mark mark = GetDiemMon(student, unit, MarkKind::Final);
  return mark.number() >= kPass && mark.result.contains('%');
}

/// Such students have come to a class that has the exam still before it.
void studyAgainWithClass(const QList<Repeater>& students) {
  registerAnyway(students, Repetition::Restudy);
  QList<sql::Params> places;
  for (const Repeater& one : students)
    places += {one.student, one.unit, one.student.left(kClassCode), sys::today()};
  db().execMany("insert into udeHocLai (mahs, mahp, Malop, NgayDK) values (?, ?, ?, ?)", places);
}

/// They have come to one that has it behind it, such as that which they had left.
void endStudiesWithClass(const std::map<QString, QStringList>& studentsByUnit) {
  for (auto [unit, students] : studentsByUnit) {
    const QHash<QString, StudyPlaces> places = placesOf(unit, students);
    students.removeIf([&](const QString& student) { return !places.value(student).came; });
    QList<sql::Params> here;
    for (const QString& student : std::as_const(students)) here += {student, unit, student.left(kClassCode)};
    db().execMany("delete from udeHocLai where mahs = ? and mahp = ? and Malop = ?", here);
    endStudyBegunThere(unit, students);
  }
}

}  // namespace

QHash<QString, Absences> recordedAbsences(const QStringList& students, const QString& unit) {
  QHash<QString, Absences> totals;
  for (const sql::Row row :
       StudentRows(students,
                   "select mahs, Loai, sum(SoTietVang) from udeDiemdanh where mahp = ? and SoTietVang > 0 "
                   "and mahs %1 group by mahs, Loai",
                   {unit}))
    for (const AbsenceKind& kind : kAbsenceKinds)
      if (row.text(1).trimmed().compare(QLatin1String(kind.code), Qt::CaseInsensitive) == 0)
        totals[row.text(0).trimmed()].*kind.count += row.integer(2);
  return totals;
}

QHash<QString, Absences> CapNhatTietVang(const QStringList& students, const QString& unit,
                                         const QHash<QString, Absences>& before) {
  sql::Transaction transaction(db());
  const QHash<QString, Absences> totals = recordedAbsences(students, unit);
  std::optional<QStringList> again;  // asked for only where somebody is registered
  QList<RegisterChange> changes;
  for (const QString& student : students)
    changes.append({student, unit, [&, student](RegisterEntry& entry) {
                      Absences all = entry.absences;
                      all += totals.value(student);
                      if (entry.restudy && !again) again = studyAgainInClass(unit, students);
                      entry.recount(all - before.value(student), again && !again->contains(student));
                    }});
  saveRegister(changes);
  transaction.commit();
  return totals;
}

void moveRolls(const QList<MovedRoll>& rolls, Along more) {
  sql::Transaction transaction(db());
  std::vector<RegisterEntry> taken(rolls.size());
  QList<sql::Params> records;
  QList<RegisterChange> changes;
  for (qsizetype i = 0; i < rolls.size(); ++i) {
    const auto& [student, from, to, keepsBefore] = rolls[i];
    RegisterEntry& part = taken[i];
    records += {to, student, from};
    changes.append(
        {student, from, [&part, more, keepsBefore, fromLeft = isLeftRoll(from)](RegisterEntry& left) {
           const Absences before = keepsBefore ? left.missedBefore : Absences();
           part.absences = std::exchange(left.absences, before) - before;
           part.missedBefore = std::exchange(left.missedBefore, before) - before;
           part.restudy = left.restudy;
           if (fromLeft) left.restudy.reset();
           if (more == Along::Retake) part.retake = std::exchange(left.retake, std::nullopt);
           if (more == Along::Deferral && left.state == Process::Deferred)
             part.state = std::exchange(left.state, Process::Normal);
         }});
    // Meanwhile he may have begun to study it again, or do so no more.
    changes.append({student, to, [&part, toLeft = isLeftRoll(to)](RegisterEntry& joined) {
                      if (toLeft && part.restudy) joined.restudy.emplace();
                      joined.absences += part.restudy && !joined.restudy ? part.missedBefore : part.absences;
                      if (joined.restudy)
                        joined.missedBefore += part.restudy ? part.missedBefore : part.absences;
                      if (part.retake) joined.retake = part.retake;
                      if (joined.state == Process::Normal) joined.state = part.state;
                    }});
  }
  db().execMany("update udeDiemdanh set mahp = ? where mahs = ? and mahp = ?", records);
  saveRegister(changes);
  transaction.commit();
}

ClassRolls::ClassRolls(QStringList students, const QString& classCode) {
  students.removeIf([&](const QString& student) {
    return isApplicant(student) || isApplicant(classCode) || isSameIntake(student, classCode);
  });
  for (const StudentMarks& student : loadMarks(students)) open_.insert(student.code, openUnitsOf(student));
}

void ClassRolls::follow(const QHash<QString, QString>& newCodes) const {
  QHash<QString, QString> old;  // by the new ones
  for (const auto& [from, to] : newCodes.asKeyValueRange())
    if (open_.contains(from)) old.insert(to, from);
  if (old.isEmpty()) return;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  lockMarks(old.keys());
  MarkBook book = loadMarks(old.keys());
  QList<Repeater> again;
  for (const StudentMarks& student : book)
    for (const QString& unit : openUnitsOf(student) - open_.value(old.value(student.code)))
      if (missedTooMuch(student, unit) && !studiesAgain(student, unit) && !isRestudied(student, unit))
        again.append({.student = student.code, .unit = unit});
  if (!again.isEmpty()) {
    studyAgainWithClass(again);
    book = loadMarks(old.keys());
  }
  const StudyRegister entries(old.keys());
  QHash<QString, QSet<QString>> kept;  // units and left rolls, by student
  for (const QString& student : old.keys())
    for (const QString& key : entries.entriesOf(student).keys()) kept[student] += key;
  for (const sql::Row row :
       StudentRows(old.keys(), "select distinct mahs, mahp from udeDiemdanh where mahs %1"))
    kept[row.text(0).trimmed()] += row.text(1).trimmed();
  QList<MovedRoll> leaving, examined, returning;
  std::map<QString, QStringList> ending;  // by unit
  for (const StudentMarks& student : book) {
    const QString from = old.value(student.code);
    const QSet<QString> keys = kept.value(student.code), ahead = openUnitsOf(student),
                        open = open_.value(from) + ahead;
    for (const QString& unit : open) {
      const QString roll = leftRoll(unit, student.code);
      const bool isBarred = missedTooMuch(student, unit);
      // By a study that he has begun again, or by the first one after that was taken back.
      const bool staysBarred = isBarred && !studiesAgain(student, unit) &&
                               (isRestudied(student, unit) || entries.entry(student.code, roll).restudy);
      if (keys.contains(unit) && !staysBarred)
        (sittingsOf(student, unit) > 0 ? examined : leaving)
            .append({student.code, unit, leftRoll(unit, from), isBarred});
      if (keys.contains(roll)) returning.append({student.code, roll, unit});
      if (isBarred && studiesAgain(student, unit) && !ahead.contains(unit)) ending[unit] += student.code;
    }
    for (const auto& [term, course] : student.rules->plan) {
      const ProcessEntry entry = student.process.value(course.code);
      if (!open.contains(course.code) || entry.restudied || entry.studiesAgain ||
          missedTooMuch(student, course.code))
        continue;
      for (const QString& key : keys)
        if (isGroup(key) && key.startsWith(course.code) &&
            isBefore(termOfGroup(key, {}), termOfClass(student.code, term)))
          leaving.append({student.code, key, leftRoll(course.code, from)});
    }
  }
  moveRolls(leaving, Along::Deferral);
  moveRolls(examined, Along::Nothing);
  endStudiesWithClass(ending);
  moveRolls(returning, Along::Deferral);
  transaction.commit();
}

QString leftRoll(const QString& unit, const QString& classCode) {
  return unit + classCode.mid(kUnitCode, kClassCode - kUnitCode);
}

bool isLeftRoll(const QString& key) { return key.size() == kCourseUnitCode + kClassCode - kUnitCode; }

QMap<QDate, int> DemTietVangTheoNgay(const QString& unit, const QString& classCode) {
  const Condition whose =
      isGroup(classCode) ? Condition{"mahp = ?", {classCode.trimmed()}}
                         : Condition{"mahp = ? and mahs like ?", {unit, classCode.left(kClassCode) + '%'}};
  QMap<QDate, int> students;
  for (const sql::Row row : db().query("select ngay, count(distinct mahs) from udeDiemdanh where " +
                                           whose.sql + " and SoTietVang > 0 group by ngay",
                                       whose.values))
    students[row.date(0)] += row.integer(1);
  return students;
}

}  // namespace grades
