#include "program/common/rights.h"

#include "program/common/database.h"
#include "program/common/session.h"

namespace {

int rightsOf(const QString& staffCode, const QString& menuKey) {
  if (gIsAdmin) return Right::All;
  return int(db().value("select quyen from udeRights where mahs = ? and menukey = ?", {staffCode, menuKey})
                 .integer());
}

}  // namespace

int GetRight(const QString& menuKey) { return rightsOf(gMaHs, menuKey); }
int GetRightTKB(const QString& menuKey) { return rightsOf(gMaHs + "TKB", menuKey); }
