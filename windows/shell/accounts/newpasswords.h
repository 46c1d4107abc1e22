#pragma once
#include "rules/administration/accounts.h"

namespace shell {

/// Shows passwords that were just made, to be printed and handed over; nothing when there are none. They are
/// gone when the list is closed.
void showNewPasswords(const QList<administration::NewPassword>& passwords);

}  // namespace shell
