#include "rules/grades/register/absences.h"

#include "rules/common/codes.h"
#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/unitsheet.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/register/studyterms.h"
#include "sql/lock.h"

namespace grades {
namespace {

using StudentsByUnit = std::map<QString, QStringList>;

/// Those whose final marks pass but for what they missed.
StudentsByUnit barredByAbsences(const MarkBook& book) {
  StudentsByUnit barred;
  QStringList units, students;
  for (const StudentMarks& student : book)
    for (const QString& unit : student.units.keys())
      if (GetDiemMon(student, unit, MarkKind::Final, studiesAgain(student, unit)).result.contains('%')) {
        barred[unit] += student.code;
        units += unit;
        students += student.code;
      }
  if (barred.empty()) return barred;
  units.removeDuplicates();
  students.removeDuplicates();
  const SheetData data(units, {}, students);
  for (auto& [unit, ofUnit] : barred) {
    const UnitSheet sheet(data, unit, {}, ofUnit, false);
    ofUnit.removeIf(
        [&](const QString& student) { return sheet.line(student).verdict.outcome != Outcome::Passed; });
  }
  return barred;
}

/// These have come back to the class whose rolls made them study units again when they left it. Who has done
/// nothing for that since is registered as he was.
void endStudiesBegunByLeaving(const StudentsByUnit& students, const StudyRegister& entries) {
  QList<RegisterChange> ended;
  for (const auto& [unit, ofUnit] : students) {
    const QHash<QString, StudyPlaces> places = placesOf(unit, ofUnit);
    for (const QString& student : ofUnit) {
      const QString roll = leftRoll(unit, student);
      const std::optional<Registration> before = entries.entry(student, roll).restudy;
      const auto isHere = [&](const QString& owner) { return owner == student.left(kClassCode); };
      if (!std::ranges::all_of(places.value(student).owners, isHere) ||
          entries.entry(student, unit).restudy != before.value_or(Registration()))
        continue;
      ended.append({student, roll, [](RegisterEntry& left) { left.state = Process::Normal; }});
      ended.append({student, unit, [wasRegistered = before.has_value()](RegisterEntry& entry) {
                      entry.restudy.reset();
                      if (wasRegistered) entry.further = Further::Yes;
                    }});
    }
  }
  saveRegister(ended);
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
    const auto& [student, from, to, barring] = rolls[i];
    RegisterEntry& part = taken[i];
    records += {to, student, from};
    changes.append({student, from, [&part, more, fromLeft = isLeftRoll(from)](RegisterEntry& left) {
                      part.absences = std::exchange(left.absences, {});
                      part.missedBefore = std::exchange(left.missedBefore, {});
                      part.restudy = left.restudy;
                      if (fromLeft) left.restudy.reset();
                      if (fromLeft && left.state == Process::Banned) {  // of a study before this one
                        left.state = Process::Normal;
                        part.restudy.reset();
                      }
                      if (more == Along::Retake) part.retake = std::exchange(left.retake, std::nullopt);
                      if (more == Along::Deferral && left.state == Process::Deferred)
                        part.state = std::exchange(left.state, Process::Normal);
                    }});
    // Meanwhile he may have begun to study it again, or do so no more.
    changes.append({student, to, [&part, barring, toLeft = isLeftRoll(to)](RegisterEntry& joined) {
                      if (toLeft && part.restudy) joined.restudy = part.restudy;
                      joined.absences += part.restudy && !joined.restudy ? part.missedBefore : part.absences;
                      if (joined.restudy)
                        joined.missedBefore += part.restudy ? part.missedBefore : part.absences;
                      if (part.retake) joined.retake = part.retake;
                      if (joined.state == Process::Normal) joined.state = part.state;
                      if (barring) joined.state = Process::Banned;
                    }});
    if (barring)
      changes.append({student, to.left(kCourseUnitCode), [](RegisterEntry& entry) {
                        if (!entry.restudy) entry.restudy.emplace();
                        entry.state = Process::Normal;
                        entry.further = Further::OnceFinished;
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
  const StudyRegister entries(old.keys());
  QHash<QString, QSet<QString>> kept;  // units and left rolls, by student
  for (const QString& student : old.keys())
    for (const QString& key : entries.entriesOf(student).keys()) kept[student] += key;
  for (const sql::Row row :
       StudentRows(old.keys(), "select distinct mahs, mahp from udeDiemdanh where mahs %1"))
    kept[row.text(0).trimmed()] += row.text(1).trimmed();
  const MarkBook book = loadMarks(old.keys());
  const StudentsByUnit barred = barredByAbsences(book);
  StudentsByUnit back;
  QList<MovedRoll> leaving, examined, returning;
  QList<sql::Params> places;
  for (const StudentMarks& student : book) {
    const QString from = old.value(student.code);
    const QSet<QString> keys = kept.value(student.code), ahead = openUnitsOf(student),
                        open = open_.value(from) + ahead;
    const auto leave = [&](QList<MovedRoll>& rolls, const QString& key, const QString& unit) {
      const auto ofUnit = barred.find(unit);
      const bool barring = ofUnit != barred.end() && ofUnit->second.contains(student.code);
      rolls.append({student.code, key, leftRoll(unit, from), barring});
      if (const sql::Params place{student.code, unit, student.code.left(kClassCode)};
          barring && ahead.contains(unit) && !places.contains(place))
        places += place;
    };
    for (const QString& unit : open) {
      if (keys.contains(unit)) leave(sittingsOf(student, unit) > 0 ? examined : leaving, unit, unit);
      const QString roll = leftRoll(unit, student.code);
      if (keys.contains(roll)) returning.append({student.code, roll, unit});
      if (entries.entry(student.code, roll).state == Process::Banned &&
          marksIn(student.marks(unit, studiesAgain(student, unit))).isEmpty())
        back[unit] += student.code;
    }
    for (const auto& [term, course] : student.rules->plan) {
      const ProcessEntry entry = student.process.value(course.code);
      if (!open.contains(course.code) || entry.restudied || entry.studiesAgain) continue;
      for (const QString& key : keys)
        if (isGroup(key) && key.startsWith(course.code) &&
            isBefore(termOfGroup(key, {}), termOfClass(student.code, term)))
          leave(leaving, key, course.code);
    }
  }
  moveRolls(leaving, Along::Deferral);
  moveRolls(examined, Along::Nothing);
  db().execMany("insert into udeHocLai (mahs, mahp, Malop) values (?, ?, ?)", places);
  endStudiesBegunByLeaving(back, entries);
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
