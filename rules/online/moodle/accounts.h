#pragma once
#include <QStringList>

// Students' accounts, and the courses that they are enrolled in. The number of statements doesn't depend on
// the number of accounts.

namespace moodle {

struct Account {
  qint64 id = 0;
  QString student;
  QString username;
  QString name;
  QString lastAddress;
};

/// The accounts of a node of the tree or of a study group that the user may see, by class and order in it; of
/// a cohort only those of its `classes`.
QList<Account> accountsUnder(const QString& code, const QStringList& classes = {});

/// What new and reset accounts log in with: the school's first web password.
QString firstPassword();

/// Gives each student an account, named by his number. Who has left the school is left out and named.
/// - One that he has already gets name, class and order anew and keeps its password. So does one with his
///   account name that is nobody's.
/// - After another number it is called by that, if nobody has the name there.
/// - Where the name is somebody else's, be it a student or one of the site's own people, he gets a free one.
///   These accounts are given back.
QList<Account> PushStudentAccounts(QStringList students);
void DeleteMoodleAccounts(const QList<qint64>& accounts);
void resetPasswords(const QList<qint64>& accounts);
/// Of any account, also one that is no student's; so only the administrator may.
void ResetMoodlePassword(const QString& username);

/// Students' accounts that hold a role in the course.
QList<Account> accountsIn(qint64 course);
/// Those who hold a role there already are passed over.
void enrol(qint64 course, const QList<qint64>& accounts);
/// Takes one role and one enrolment from each.
void unenrol(qint64 course, const QList<qint64>& accounts);

}  // namespace moodle
