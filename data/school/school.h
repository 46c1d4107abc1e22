#pragma once
#include <QList>
#include <QString>

#include "sql/connection.h"

/// Makes schools, on a server or in an embedded file.
namespace school {

/// Tables, views, categories, settings and the account ADMIN, which has no password yet and so cannot log in.
/// The database must be empty. One transaction.
void createEmpty(sql::Connection& connection);

/// The empty tables of a database that the program reads beside the school's: "admissions" (applications of
/// the outside admissions site), "portal" (the school's web portal), "moodle" (online tests).
void createOutside(sql::Connection& connection, const QString& kind);

/// An account of the sample that may log in once it has a password.
struct Account {
  QString name;
  QString role;
};

/// Fills an empty school with believable people, classes, plans and marks; the same seed gives the same
/// school. One transaction. `students` are those in classes; applicants come on top.
QList<Account> fillSample(sql::Connection& connection, int students, quint32 seed = 1);

/// Lays into a folder what a sample school has beside its database, and names it in the school's settings:
/// photos, and the databases of the admissions site, the portal and the online tests as embedded files.
void addSurroundings(sql::Connection& connection, const QString& folder);

/// Sets a login password. Throws when no member of staff has the account.
void setPassword(sql::Connection& connection, const QString& account, const QString& password);

}  // namespace school
