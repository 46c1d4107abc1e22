#include "rules/grades/register/absences.h"

#include "rules/common/codes.h"
#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/register/studyterms.h"
#include "sql/lock.h"

namespace grades {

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
    const auto& [student, from, to] = rolls[i];
    RegisterEntry& part = taken[i];
    records += {to, student, from};
    changes.append({student, from, [&part, more, fromLeft = isLeftRoll(from)](RegisterEntry& left) {
                      part.absences = std::exchange(left.absences, {});
                      part.missedBefore = std::exchange(left.missedBefore, {});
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
  QHash<QString, QSet<QString>> kept;  // units and left rolls, by student
  for (const char* table : {"udeDiemdanh", "udeMienThi"})
    for (const sql::Row row : StudentRows(
             old.keys(), QString("select distinct mahs, mahp from %1 where mahs %2").arg(table, "%1")))
      kept[row.text(0).trimmed()] += row.text(1).trimmed();
  QList<MovedRoll> leaving, examined, returning;
  for (const StudentMarks& student : loadMarks(old.keys())) {
    const QString from = old.value(student.code);
    const QSet<QString> keys = kept.value(student.code), open = open_.value(from) + openUnitsOf(student);
    for (const QString& unit : open) {
      if (keys.contains(unit))
        (sittingsOf(student, unit) > 0 ? examined : leaving)
            .append({student.code, unit, leftRoll(unit, from)});
      if (const QString roll = leftRoll(unit, student.code); keys.contains(roll))
        returning.append({student.code, roll, unit});
    }
    for (const auto& [term, course] : student.rules->plan) {
      const ProcessEntry entry = student.process.value(course.code);
      if (!open.contains(course.code) || entry.restudied || entry.studiesAgain) continue;
      for (const QString& key : keys)
        if (isGroup(key) && key.startsWith(course.code) &&
            isBefore(termOfGroup(key, {}), termOfClass(student.code, term)))
          leaving.append({student.code, key, leftRoll(course.code, from)});
    }
  }
  moveRolls(leaving, Along::Deferral);
  moveRolls(examined, Along::Nothing);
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
