#include "rules/plans/planheads.h"

#include "rules/common/database.h"

namespace plans {

QList<PlanHead> planHeads() {
  QList<PlanHead> heads;
  // The course units of a registration list stand in the same table, behind their head.
  for (const sql::Row row :
       db().query("select idcode, NgayBD, NgayKt, Ghichu from udeKehoach order by idcode, MaHocPhan, ID"))
    if (heads.isEmpty() || heads.last().code != row.text("idcode"))
      heads.append({row.text("idcode"), row.date("NgayBD"), row.date("NgayKt"), row.text("Ghichu")});
  return heads;
}

PlanHead planAt(QDate day) {
  PlanHead found;
  for (const PlanHead& head : planHeads())
    if (head.code.size() == kPlanCode && head.begins.isValid() && head.begins <= day &&
        head.begins > found.begins)
      found = head;
  return found;
}

}  // namespace plans
