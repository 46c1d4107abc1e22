#pragma once
#include <QString>

namespace shell {

/// Checks account and password against the staff records and makes the person the current user. Throws
/// std::runtime_error with the text to show when they don't fit; an account without a password never opens.
void logIn(const QString& account, const QString& password);

/// Reads the institution's names and address and the program-wide options, and hands the reports and the next
/// start what they show of them. At the login, and whenever the options are saved.
void loadSchool();

/// The user begins to work: everything that depends on him and the school is read, and he counts as signed
/// in. A constant number of statements, whatever the school's size.
void openSession();
/// The user ends his work. What fails here is logged; nothing keeps the program open.
void closeSession();

/// What to tell somebody whose program is older or newer than the administrator's; empty when they are the
/// same.
QString versionAdvice(const QString& own, const QString& administrators);
/// Notes the version that the current user works with and gives the advice for it.
QString noteVersion();

}  // namespace shell
