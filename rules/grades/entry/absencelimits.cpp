#include "rules/grades/entry/absencelimits.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/levels.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"
#include "rules/grades/entry/recompute.h"

namespace grades {
namespace {

Condition ofPair(const QString& levelAndMode) { return {"substring(mahs, 9, 2) = ?", {levelAndMode}}; }

}  // namespace

void changeAbsenceRules(const Regulation& regulation, const AbsenceRules& rules) {
  sql::Transaction transaction(db());
  QStringList majors = markedMajors();
  majors.removeIf([&](const QString& major) { return IsQuyDinhMoi(major) != regulation.isNew; });
  lockMarks(majors);  // before the settings
  saveAbsenceRules(regulation, rules);
  judgeAnew(majors, ofPair(QString::number(regulation.pair())), Graduates::Keep);
  transaction.commit();
}

void countAbsences(const QString& owner, bool counted) {
  sql::Transaction transaction(db());
  requireAdministrator();
  const QStringList majors = markedMajors();
  lockMarks(majors);  // before the settings
  SetConfig(absenceSetting(owner), counted ? "1" : "0");
  judgeAnew(majors,
            owner.size() == kClassCode
                ? ofPair(levelAndMode(owner))
                : Condition{"exists (select 1 from udeLopHocPhanCT g where g.mahs = m.mahs and "
                            "left(g.malopHP, 7) = m.mahp)"},
            Graduates::Keep);
  transaction.commit();
}

}  // namespace grades
