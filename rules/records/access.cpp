#include "rules/records/access.h"

#include "rules/common/codes.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"

namespace records {

QString commandOf(const QString& code) { return code.size() < kClassCode ? kStaffList : kStudentList; }

void requireClass(const QString& classCode) { requireStudents({classCode}); }

void requireRecord(const QString& code, int bits) {
  requireRight(commandOf(code), bits);
  if (code.size() < kClassCode) return requireStaff({code});
  requireStudents({code});
  lockMarks({code});  // nobody changes his major meanwhile
  requireMeant(Purpose::Person, {code});
}

}  // namespace records
