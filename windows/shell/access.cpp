#include "windows/shell/access.h"

#include "rules/common/session.h"
#include "rules/common/visibility.h"

namespace shell {

bool isForTeachers(const QString& key) {
  const Command* command = CommandRegistry::instance().find(key);
  return command && command->audience >= Audience::Teachers;
}

bool mayGive(const Command& command) {
  if (gIsAdmin || command.audience == Audience::Everyone) return true;
  if (command.audience == Audience::Admin || gAccountRight.isEmpty()) return false;
  if (command.key.startsWith("xt_") && !maySee("2")) return false;  // about applicants
  return gAccountRight != "8888" || command.audience == Audience::Teachers;
}

}  // namespace shell
