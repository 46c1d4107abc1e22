#pragma once
#include <QList>
#include <QString>

#include "sql/connection.h"

/// Makes schools, on a server or in an embedded file.
namespace school {

/// Tables, views, categories, settings and the account ADMIN, which has no password yet and so cannot log in.
/// The database must be empty. One transaction.
void createEmpty(sql::Connection& connection);

/// An account of the sample that may log in once it has a password.
struct Account {
  QString name;
  QString role;
};

/// Fills an empty school with believable people, classes, plans and marks; the same seed gives the same
/// school. One transaction. `students` are those in classes; applicants come on top.
QList<Account> fillSample(sql::Connection& connection, int students, quint32 seed = 1);

/// Sets a login password. Throws when no member of staff has the account.
void setPassword(sql::Connection& connection, const QString& account, const QString& password);

}  // namespace school
