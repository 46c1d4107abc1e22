#include "rules/records/access.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"

namespace records {

QString commandOf(const QString& code) { return code.size() < kClassCode ? kStaffList : kStudentList; }

void requireStudents(const QStringList& students) {
  for (const QString& student : students) {
    requireScope(student);
    if (!mayChange(student))
      throw Refusal("Hồ sơ của lớp " + GetLopHPInfo(student.left(kClassCode)) + " đã khóa, không sửa được.");
  }
}

void requireClass(const QString& classCode) { requireStudents({classCode}); }

void requireStaff(const QStringList& staff) {
  for (const QString& code : staff)
    if (!maySeeStaff(code)) throw Refusal("Hồ sơ " + code + " nằm ngoài phạm vi quản lý của bạn.");
}

void requireRecord(const QString& code, int bits) {
  requireRight(commandOf(code), bits);
  code.size() < kClassCode ? requireStaff({code}) : requireStudents({code});
}

}  // namespace records
