#include "rules/common/rights.h"

#include "rules/common/database.h"
#include "rules/common/session.h"

namespace {

/// All rights come at once, so that an action reads them once.
int rightsOf(const QString& staffCode, const QString& menuKey) {
  if (gIsAdmin) return Right::All;
  for (const sql::Row row : db().query("select menukey, quyen from udeRights where mahs = ?", {staffCode}))
    if (row.text(0).trimmed().compare(menuKey.trimmed(), Qt::CaseInsensitive) == 0) return row.integer(1);
  return Right::None;
}

}  // namespace

int GetRight(const QString& menuKey) { return rightsOf(gMaHs, menuKey); }
int GetRightTKB(const QString& menuKey) { return rightsOf(gMaHs + "TKB", menuKey); }

bool CanEnterGrades(const QString& staffCode, const QString& courseUnit, const QString& classCode) {
  return !db().query(
                  "select top 1 1 from udeTKB_GV join udeTKB on udeTKB.ID = udeTKB_GV.makh "
                  "join udeRights on udeRights.mahs = udeTKB_GV.MaGV and menukey = 'nhapdiem' and quyen = 1 "
                  "where udeTKB_GV.MaGV = ? and udeTKB.mahp = ? and udeTKB.Malop = ?",
                  {staffCode, courseUnit, classCode})
              .isEmpty();
}
