#include "rules/common/requireright.h"

#include "rules/common/codes.h"
#include "rules/common/currentuser.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"

void requireRight(const QString& command, int bits) { requireAmong(GetRight(command), bits); }

void requireAmong(int rights, int bits) {
  if (!allows(rights, bits)) throw Refusal("Bạn không có quyền thực hiện chức năng này");
}

void requireAdministrator() { requireAmong(isAdministrator() ? Right::All : Right::None, Right::All); }

void requireScope(const QString& code) {
  if (!maySee(code)) throw Refusal("Mã " + code + " không thuộc phạm vi quản lý của bạn.");
}

void requireKeeping(const QString& code) {
  if (!mayKeep(code)) throw Refusal("Mã " + code + " không thuộc phạm vi quản lý của bạn.");
}

void requireStudents(const QStringList& students) {
  for (const QString& student : students) {
    requireScope(student);
    if (!mayChange(student))
      throw Refusal("Hồ sơ của lớp " + GetLopHPInfo(student.left(kClassCode)) + " đã khóa, không sửa được.");
  }
}

void requireApplicants(const QStringList& people) {
  for (const QString& person : people) isApplicant(person) ? requireScope(person) : requireStudents({person});
}

void requireStaff(const QStringList& staff) {
  for (const QString& code : staff)
    if (!maySeeStaff(code)) throw Refusal("Hồ sơ " + code + " nằm ngoài phạm vi quản lý của bạn.");
}
