#include "rules/attendance/onlinelocks.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/chosencohorts.h"
#include "rules/common/requireright.h"
#include "rules/common/visibility.h"
#include "sql/lock.h"

namespace attendance {
namespace {

/// By major.
QHash<QString, QList<LockedClass>> classesUnder(const QString& node) {
  QHash<QString, LockDates> dates;
  for (const sql::Row row :
       db().query("select Malop, HocKy, NGAYLOCK from udeDiemLock_RL where Malop like ?", {node + '%'}))
    dates[row.text(0).trimmed()].insert(row.integer(1), row.date(2));
  QHash<QString, QList<LockedClass>> classes;
  for (const sql::Row row :
       db().query("select Malop, tenLop, khoa, NgayBD, NgayKt from udeLop where Malop like ? "
                  "and isnull(ketthuc, 0) = 0 order by Malop",
                  {node + '%'})) {
    const QString code = row.text(0).trimmed();
    const LockedClass one{code, row.text(1), row.text(2), row.date(3), row.date(4), dates.value(code)};
    if (maySee(code) && isInCohorts(gListChoice.cohorts, code, one.cohort))
      classes[code.left(kMajorCode)] += one;
  }
  return classes;
}

}  // namespace

QList<LockedFaculty> loadOnlineLocks(const QString& node) {
  QList<LockedFaculty> faculties;
  if (node.isEmpty()) return faculties;
  const QHash<QString, QList<LockedClass>> classes = classesUnder(node);
  const sql::Recordset majors = db().query(
      "select manganh from udeNganh where len(manganh) = 5 and isnull(ketthuc, 0) = 0 order by stt, manganh");
  for (const sql::Row unit : db().query("select madv, tendv from udeDonvi where madv like ? and len(madv) = "
                                        "3 and isDaoTao = 1 order by stt, madv",
                                        {node.left(1) + '%'})) {
    LockedFaculty faculty{unit.text(0).trimmed(), unit.text(1), {}};
    for (const sql::Row row : majors)
      if (const QString major = row.text(0).trimmed();
          major.startsWith(faculty.code) && classes.contains(major))
        faculty.majors.append({GetTenNganh(major, true), classes[major]});
    if (maySee(faculty.code)) faculties += faculty;
  }
  return faculties;
}

void saveOnlineLocks(const QMap<QString, LockDates>& changed) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "online conduct");
  requireRight("rl_quantri", Right::Edit);
  for (const sql::InList& some : sql::inLists(changed.keys())) {
    sql::Recordset stored =
        db().query("select * from udeDiemLock_RL where Malop in " + some.sql, some.values);
    QHash<std::pair<QString, int>, int> rows;
    for (const sql::Row row : stored)
      rows.insert({row.text("Malop").trimmed(), row.integer("HocKy")}, row.index());
    for (const sql::Value& value : some.values) {
      const QString classCode = value.text();
      requireScope(classCode);
      for (int term = 1; term <= kOnlineTerms; ++term) {
        int row = rows.value({classCode, term}, -1);
        if (row < 0) {
          row = stored.addRow();
          stored.set(row, "Malop", classCode);
          stored.set(row, "HocKy", term);
        }
        if (changed[classCode].contains(term)) stored.set(row, "NGAYLOCK", changed[classCode][term]);
      }
    }
    stored.update();
  }
  transaction.commit();
}

}  // namespace attendance
