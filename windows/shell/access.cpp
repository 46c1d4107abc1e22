#include "windows/shell/access.h"

#include "rules/common/accountscope.h"
#include "rules/common/session.h"
#include "rules/common/visibility.h"

namespace shell {

bool isForTeachers(const QString& key) {
  const Command* command = CommandRegistry::instance().find(key);
  return command && command->audience >= Audience::Teachers;
}

bool mayGive(const Command& command) {
  if (gIsAdmin || command.audience == Audience::Everyone) return true;
  const AccountScope scope = userScope();
  if (command.audience == Audience::Admin || scope.isUnset()) return false;
  if (command.key.startsWith("xt_") && !maySee("2")) return false;  // about applicants
  return !scope.isOwnTeaching() || command.audience == Audience::Teachers;
}

}  // namespace shell
