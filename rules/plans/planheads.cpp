#include "rules/plans/planheads.h"

#include "rules/common/database.h"
#include "rules/common/lookups/runningyear.h"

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
  QDate last;  // that was typed, of the term before
  QList<PlanHead> heads = planHeads();
  heads.removeIf([](const PlanHead& head) { return head.code.size() != kPlanCode; });
  for (PlanHead& head : heads) {
    // Trades may have a plan of their own for the term.
    const auto hasItsDay = [term = head.code.left(kYearAndTerm)](const PlanHead& other) {
      return other.begins.isValid() && other.code.startsWith(term);
    };
    const QDate typed = std::max(head.begins, head.ends);
    if (head.term() <= "2" && std::ranges::none_of(heads, hasItsDay))
      head.begins = std::max(firstDayOfTerm(head.year(), head.term().toInt()), last.addDays(1));
    if (head.begins.isValid()) last = typed;
    if (head.begins <= day && head.begins > found.begins) found = head;
  }
  return found;
}

}  // namespace plans
