#include "rules/records/exemptions.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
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
    changes.append({student, wanted.unit, [wanted](grades::RegisterEntry& entry) {
                      if (!wanted.exempt && entry.state != Process::Exempt) return;
                      if (entry.state != Process::Exempt && entry.shown() != Process::Normal)
                        throw Refusal("Học phần " + GetHocPhanInfo(wanted.unit).name +
                                      " đang tạm hoãn, cấm thi hoặc học lại: chưa miễn thi được.");
                      entry.state = wanted.exempt ? Process::Exempt : Process::Normal;
                      entry.note = wanted.exempt ? wanted.reason : QString();
                    }});
  const QString remark = grades::saveRegister(changes);
  transaction.commit();
  return remark;
}

}  // namespace records
