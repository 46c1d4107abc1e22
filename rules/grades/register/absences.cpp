#include "rules/grades/register/absences.h"

#include "rules/common/codes.h"
#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/persons/studentrows.h"
#include "rules/grades/register/studyplaces.h"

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
                      const Absences old = before.value(student);
                      Absences all = totals.value(student);
                      for (const AbsenceKind& kind : kAbsenceKinds)
                        all.*kind.count += std::max(entry.absences.*kind.count - old.*kind.count, 0);
                      if (entry.restudy && !again) again = studyAgainInClass(unit, students);
                      entry.recount(all, again && !again->contains(student));
                    }});
  saveRegister(changes);
  transaction.commit();
  return totals;
}

QMap<QDate, int> DemTietVangTheoNgay(const QString& unit, const QString& classCode) {
  const Condition whose =
      isGroup(classCode) ? Condition{"mahp = ?", {classCode.trimmed()}}
                         : Condition{"mahp = ? and mahs like ?", {unit, classCode.left(kClassCode) + '%'}};
  QMap<QDate, int> entries;
  for (const sql::Row row : db().query(
           "select ngay, count(*) from udeDiemdanh where " + whose.sql + " and SoTietVang > 0 group by ngay",
           whose.values))
    entries[row.date(0)] += row.integer(1);
  return entries;
}

}  // namespace grades
