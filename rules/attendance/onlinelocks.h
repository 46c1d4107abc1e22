#pragma once
#include <QDate>
#include <QMap>

// The days on which the entry of conduct marks on the web closes, for each class and term. The web site reads
// them; nothing in this program depends on them.

namespace attendance {

inline constexpr int kOnlineTerms = 10;
using LockDates = QMap<int, QDate>;  ///< by term

struct LockedClass {
  QString code, name, cohort;
  QDate begins, ends;
  LockDates dates;
};
struct LockedMajor {
  QString name;  ///< with its description
  QList<LockedClass> classes;
};
struct LockedFaculty {
  QString code, name;
  QList<LockedMajor> majors;
};
/// The training faculties within the user's scope, with those running classes under a node of the tree that
/// the main window's cohorts let pass. Majors without such classes are left out.
QList<LockedFaculty> loadOnlineLocks(const QString& node);

/// Stores the dates that are named, by class; an invalid one clears. Afterwards these classes have a row for
/// every term.
void saveOnlineLocks(const QMap<QString, LockDates>& changed);

}  // namespace attendance
