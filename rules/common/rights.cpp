#include "rules/common/rights.h"

#include "rules/common/currentuser.h"
#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/common/teaching.h"

namespace {

/// All rights come at once, so that an action reads them once. Those of the timetable have their own holder.
int rightsOf(const QString& menuKey, const char* holder = "") {
  if (isAdministrator()) return Right::All;
  const auto same = [](const QString& one, const QString& other) {
    return one.trimmed().compare(other, Qt::CaseInsensitive) == 0;
  };
  const sql::Recordset rights = followCurrentUser();
  for (const sql::Row row : rights)
    if (same(row.text("menukey"), menuKey.trimmed()) && same(row.text("holder"), gMaHs + holder))
      return row.integer("quyen");
  return Right::None;
}

}  // namespace

int GetRight(const QString& menuKey) { return rightsOf(menuKey); }
int GetRightTKB(const QString& menuKey) { return rightsOf(menuKey, "TKB"); }

bool passesLocks() { return isAdministrator() || GetRight(EntryRight::kLocked) == 1; }

bool CanEnterGrades(const QString& staffCode, const QString& courseUnit, const QString& classCode) {
  return !db().query(QString("select top 1 1 from ") + kTaught +
                         " join udeRights on udeRights.mahs = taught.MaGV and menukey = 'nhapdiem' and quyen "
                         "= 1 "
                         "where taught.MaGV = ? and taught.mahp = ? and taught.Malop = ?",
                     {staffCode, courseUnit, classCode})
              .isEmpty();
}
