#pragma once
#include <QMultiHash>

#include "rules/records/fieldedits.h"

// The numbers of application files (`sohs`), each given once in an intake year. Photos are named after them,
// so that whoever had somebody else's number would have his face.

namespace records {

/// Somebody who has a file number.
struct FileHolder {
  qint64 record = 0;
  QString code, name;
};
/// By `fileNumberKey`.
QMultiHash<QString, FileHolder> holdersOfFileNumbers(const QList<double>& numbers);
/// Why nobody else gets the number. Of a holder outside the user's scope only the group is named.
QString whyTaken(double number, const FileHolder& holder);
QString fileNumberKey(double number, const QString& code);

/// Inside the transaction that stores records of students or applicants: refuses a new number that is taken.
/// New records belong to the class.
void refuseFileNumbers(const Edits& edits, const QList<int>& changed, const QString& classCode);

}  // namespace records
