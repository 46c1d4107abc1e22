#include "rules/catalog/unitrights.h"

#include "rules/catalog/unitlist.h"
#include "rules/common/accountscope.h"
#include "rules/common/codes.h"
#include "rules/common/currentuser.h"
#include "rules/common/database.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"

bool mayEditUnit(const QString& command, const QString& classOrGroup, const QString& unit) {
  constexpr int kOwnTeachingOnly = 1;
  if (isAdministrator()) return true;
  const int rights = GetRight(command);
  if (!allows(rights, Right::Edit)) return false;
  if (allows(rights, kOwnTeachingOnly) && !CanEnterGrades(gMaHs, unit, classOrGroup)) return false;
  if (isGroup(classOrGroup)) return maySeeGroup(classOrGroup);
  return !unit.isEmpty() && maySee(classOrGroup) &&
         std::ranges::any_of(LoadHocPhanLop(classOrGroup, {.graduation = true}),
                             [&](const ui::ComboItem& item) { return unitInKey(item.key) == unit; });
}

bool maySeeGroup(const QString& group) {
  if (userScope().isOwnTeaching()) return GetLopGVDayAll().contains(group.trimmed());
  const Condition seen = visibleCodes("mahs");
  return seen.isEmpty() ||
         !db().query("select top 1 1 from udeLopHocPhanCT where malopHP = ? and " + seen.sql,
                     sql::Params{group.trimmed()} + seen.values)
              .isEmpty();
}
