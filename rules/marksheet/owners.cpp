#include "rules/marksheet/owners.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "sql/columntexts.h"

namespace marksheet {

QStringList everybodyOf(const QString& owner, const QString& unit) {
  const sql::Recordset rows =
      isGroup(owner) ? db().query("select mahs from udeLopHocPhanCT where malopHP = ? order by mahs", {owner})
                     : db().query(
                           "select mahs from udeHosoSV where mahs like ? union "
                           "select mahs from udeHocLai where Malop = ? and mahp = ?",
                           {owner + '%', owner, unit});
  return sql::codesIn(rows);
}

void refuseFor(const QString& reason) {
  if (!reason.isEmpty()) throw Refusal(reason);
}

}  // namespace marksheet
