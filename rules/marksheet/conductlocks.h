#pragma once
#include <QStringList>

// Which terms' conduct marks, and whose graduation marks, are closed (`udeLockRL`).

namespace marksheet {

struct ClassLocks {
  QString faculty, major, code, name;
  QStringList locked;  ///< term numbers and "TN"
  QString note;
};
/// The running classes of the running majors within the user's scope, by faculty and code. A `node` of 3 or 5
/// characters narrows them to that faculty or major.
QList<ClassLocks> loadConductLocks(const QString& node);

struct ConductLock {
  QString classCode, item;
  bool locked = false;
};
/// What isn't named stays as it is.
void saveConductLocks(const QList<ConductLock>& changes);

}  // namespace marksheet
