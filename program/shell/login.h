#pragma once
#include <QString>

namespace shell {

/// Checks account and password against the staff records and makes the person the current user. Throws
/// std::runtime_error with the text to show when they don't fit; an account without a password never opens.
void logIn(const QString& account, const QString& password);

/// Reads the institution's names and address and the program-wide options.
void loadSchool();

}  // namespace shell
