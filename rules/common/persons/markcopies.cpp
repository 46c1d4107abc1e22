#include "rules/common/persons/markcopies.h"

#include <QMap>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/addedtests.h"
#include "rules/common/texts/texts.h"
#include "sql/lock.h"

void lockMarks(const QStringList& codes) {
  for (const auto& [major, ofMajor] : byMajor(codes))  // in one order for everybody
    sql::Lock lock(db(), "marks " + major);
}

void GetDiemRowId(const QList<CodeChange>& students, const QString& which) {
  const QString columns = "mahp, maheso, diem, diemK, ketqua, lan, viewWeb, _Ngay, _Name";
  QMap<std::pair<QString, QString>, QList<sql::Params>> ofMajors;
  for (const auto& [from, to] : students)
    if (!markTable(from).isEmpty()) ofMajors[{from.left(kMajorCode), to.left(kMajorCode)}] += {to, from};
  for (const auto& [majors, codes] : ofMajors.asKeyValueRange())
    db().execMany("insert into " + markTable(majors.second) + " (mahs, " + columns + ") select ?, " +
                      columns + " from " + markTable(majors.first) + " where mahs = ? and " + which,
                  codes);
}

void GetMaHeSo(const QString& newStudent, const QString& oldStudent) {
  const QString newClass = newStudent.left(kClassCode), oldClass = oldStudent.left(kClassCode);
  const QString newMajor = newClass.left(kMajorCode), oldMajor = oldClass.left(kMajorCode);
  /// `owner` is an expression, and so is `from`, the old owners.
  const auto copy = [&](const QString& owner, const QString& from, const sql::Params& values) {
    const QString table = markTable(newMajor);
    db().exec("insert into " + table + " (mahs, mahp, maheso, lan) select " + owner +
                  ", old.mahp, old.maheso, old.lan from " + markTable(oldMajor) + " old where old.mahs " +
                  from + " and " + definesTest("old") + " and not exists (select 1 from " + table +
                  " known where known.mahs = " + owner +
                  " and known.mahp = old.mahp and right(known.maheso, 5) = right(old.maheso, 5))",
              values);
  };
  copy("?", "= ?", {newClass, oldClass, newClass});
  if (newMajor == oldMajor) return;
  copy("?", "= ?", {newClass, oldMajor, newClass});
  copy("old.mahs", "in (select malopHP from udeLopHocPhanCT where mahs like ?)",
       {LiteralPattern(newClass) + '%'});
}
