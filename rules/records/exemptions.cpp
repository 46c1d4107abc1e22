#include "rules/records/exemptions.h"

#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/grades/register/studyregister.h"
#include "rules/records/access.h"

namespace records {

QString saveExemptions(const QString& student, const QList<Exemption>& exemptions) {
  using grades::Process;
  requireRight(kStudentList, Right::Edit);
  QList<grades::RegisterChange> changes;
  for (const Exemption& wanted : exemptions)
    changes.append({student, wanted.unit, [wanted](grades::RegisterEntry& entry) {
                      if (!wanted.exempt && entry.state != Process::Exempt) return;
                      if (entry.state != Process::Exempt && entry.state != Process::Normal)
                        throw Refusal("Học phần " + GetHocPhanInfo(wanted.unit).name +
                                      " đang tạm hoãn, cấm thi hoặc học lại: chưa miễn thi được.");
                      entry.state = wanted.exempt ? Process::Exempt : Process::Normal;
                      entry.note = wanted.exempt ? wanted.reason : QString();
                    }});
  return grades::saveRegister(changes);
}

}  // namespace records
