#include "rules/common/persons/markcopies.h"

#include <QMap>
#include <set>

#include "rules/common/database.h"
#include "rules/common/persons/persontables.h"
#include "sql/lock.h"

void lockMarks(const QStringList& codes) {
  std::set<QString> majors;  // in one order for everybody
  for (const QString& code : codes) majors.insert(code.left(5));
  for (const QString& major : majors) sql::Lock lock(db(), "marks " + major);
}

void GetDiemRowId(const QList<CodeChange>& students) {
  const QString columns = "mahp, maheso, diem, diemK, ketqua, lan, viewWeb, _Ngay, _Name";
  QMap<std::pair<QString, QString>, QList<sql::Params>> ofMajors;
  for (const auto& [from, to] : students)
    if (db().tableExists("udediem" + from.left(5))) ofMajors[{from.left(5), to.left(5)}] += {to, from};
  for (const auto& [majors, codes] : ofMajors.asKeyValueRange())
    db().execMany("insert into " + markTable(majors.second) + " (mahs, " + columns + ") select ?, " +
                      columns + " from " + markTable(majors.first) + " where mahs = ?",
                  codes);
}

void GetMaHeSo(const QString& newStudent, const QString& oldStudent) {
  const QString newClass = newStudent.left(10), oldClass = oldStudent.left(10);
  db().exec("insert into " + markTable(newStudent) +
                " (mahs, mahp, maheso, lan) select ?, old.mahp, old.maheso, old.lan from " +
                markTable(oldStudent) +
                " old where old.mahs = ? and old.lan is not null and len(old.maheso) > 6 "
                "and not exists (select 1 from " +
                markTable(newStudent) +
                " known where known.mahs = ? and known.mahp = old.mahp and right(known.maheso, 5) = "
                "right(old.maheso, 5))",
            {newClass, oldClass, newClass});
}
