#pragma once
#include <optional>

#include "rules/common/joining.h"

namespace administration {

/// What the administrator sees of a person's login. Passwords can be replaced, never read.
struct Account {
  QString staff;  ///< staff code
  QString name;
  QString position;
  QString account;      ///< in capitals; empty: cannot log in
  QString seenAccount;  ///< as it was read
  QString scope;        ///< as it is stored (accountscope.h)
  bool hasPassword = false;
  bool hasWebPassword = false;
  // Rights that saving leaves alone when they are nothing.
  std::optional<bool> timetable;    ///< may sign in to the timetable program
  std::optional<bool> entersMarks;  ///< of the classes taught
};

/// The staff whose codes begin with a unit's, in the unit's order.
QList<Account> loadAccounts(const QString& unit);

/// A scope as people read it: "Toàn trường", "Giảng viên", names of units and cohorts.
QString scopeName(const QString& stored);

/// The accounts of the whole school, in capitals.
QStringList knownAccounts();

/// Accounts for people who have none: the staff code, or the name without accents, with a number when `taken`
/// holds it.
QString accountFromName(const QString& name, const QStringList& taken);

/// A password that was just made. It is nowhere to be read afterwards.
struct NewPassword {
  QString staff;
  QString name;
  QString account;
  QString password;
};

/// Somebody else has the account already.
struct AccountTaken : std::runtime_error {
  AccountTaken(QString staff, const QString& account)
      : std::runtime_error(("Tài khoản '" + account + "' đã có người sử dụng").toStdString()),
        staff(std::move(staff)) {}
  QString staff;
};

/// Stores the list in one transaction, without the scopes. Who has an account and no password gets a new one,
/// which must be changed at the next login; who loses the account loses both passwords with it. Throws
/// `AccountTaken`.
QList<NewPassword> saveAccounts(QList<Account>& accounts);

enum class PasswordFor : quint8 { Program, WebPortal };
/// New random passwords for those of the staff who have an account.
QList<NewPassword> replacePasswords(const QStringList& staff, PasswordFor where);

/// True until the current user has changed a password that the administrator made.
bool mustChangePassword();
/// Throws std::runtime_error with the text to show when the old password is wrong or the new one is no
/// change.
void changeOwnPassword(const QString& old, const QString& fresh);

}  // namespace administration
