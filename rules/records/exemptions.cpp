#include "rules/records/exemptions.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "rules/grades/register/studyplaces.h"
#include "rules/grades/register/studyregister.h"
#include "rules/records/access.h"
#include "sql/lock.h"

namespace records {

QString saveExemptions(const QString& student, const QList<Exemption>& exemptions) {
  using grades::Process;
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "study register");
  requireRight(kStudentList, Right::Edit);
  lockMarks({student});
  requireMeant(Purpose::Person, {student});
  QList<grades::RegisterChange> changes;
  for (const Exemption& wanted : exemptions)
    changes.append({student, wanted.unit, [student, wanted](grades::RegisterEntry& entry) {
                      if (!wanted.exempt && entry.state != Process::Exempt) return;
                      if (entry.state != Process::Exempt && entry.state != Process::Normal)
                        throw Refusal("Học phần " + GetHocPhanInfo(wanted.unit).name +
                                      " đang tạm hoãn hoặc cấm thi: chưa miễn thi được.");
                      if (wanted.exempt && entry.restudy &&
                          grades::haveBegun(wanted.unit, {student}).isEmpty())
                        entry.restudy.reset();
                      entry.state = wanted.exempt ? Process::Exempt : Process::Normal;
                      entry.note = wanted.exempt ? wanted.reason : QString();
                    }});
  const QString remark = grades::saveRegister(changes);
  transaction.commit();
  return remark;
}

}  // namespace records
