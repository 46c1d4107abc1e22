#include "rules/plans/planheads.h"

#include "rules/common/database.h"
#include "rules/common/lookups/schoolweeks.h"
#include "system/clock.h"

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

void TaoTuanKeHoach(const QString& plan) {
  const QList<PlanHead> heads = planHeads();
  const auto head = std::ranges::find(heads, plan, &PlanHead::code);
  if (plan.isEmpty() || head == heads.end()) return;
  const QDate begins = head->begins.isValid() ? head->begins : sys::today();
  writeWeeks(plan, begins, head->ends.isValid() ? head->ends : begins.addMonths(12));
}

}  // namespace plans
