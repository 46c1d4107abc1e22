#include "rules/records/access.h"

#include "rules/common/codes.h"

namespace records {

QString commandOf(const QString& code) { return code.size() < kClassCode ? kStaffList : kStudentList; }

void requireClass(const QString& classCode) { requireStudents({classCode}); }

void requireRecord(const QString& code, int bits) {
  requireRight(commandOf(code), bits);
  code.size() < kClassCode ? requireStaff({code}) : requireStudents({code});
}

}  // namespace records
