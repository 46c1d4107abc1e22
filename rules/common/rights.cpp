#include "rules/common/rights.h"

#include "rules/common/database.h"
#include "rules/common/session.h"

namespace {

int rightsOf(const QString& staffCode, const QString& menuKey) {
  if (gIsAdmin) return Right::All;
  return int(db().value("select quyen from udeRights where mahs = ? and menukey = ?", {staffCode, menuKey})
                 .integer());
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
