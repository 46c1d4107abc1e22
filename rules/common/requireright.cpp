#include "rules/common/requireright.h"

#include "rules/common/messages.h"
#include "rules/common/visibility.h"

void requireRight(const QString& command, int bits) {
  if (!allows(GetRight(command), bits)) throw Refusal("Bạn không có quyền thực hiện chức năng này");
}

void requireScope(const QString& code) {
  if (!maySee(code)) throw Refusal("Mã " + code + " không thuộc phạm vi quản lý của bạn.");
}
