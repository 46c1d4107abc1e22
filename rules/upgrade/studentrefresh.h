#pragma once
#include <QStringList>

#include "sql/connection.h"

namespace upgrade {

/// Student records whose code is not of 12 characters; they came from old imports and stand in no class.
/// Those with receipts are left out: they are never removed.
QStringList shortStudentCodes(sql::Connection& connection);
/// Deletes those records with all rows that hang on them, and says so in the audit trail.
void removeStudents(sql::Connection& connection, const QStringList& codes);

/// Brings the columns up to date that admissions statistics count by: place codes of addresses, the class's
/// cohort, the major's official code and managing faculty, whether fees were paid. Also removes lessons
/// without a timetable row. `cohortYear` (two digits) limits the addresses. Returns the majors that lack the
/// official code or the faculty, as "name - code"; their students are left unchanged. One transaction.
QStringList refreshStudentRecords(sql::Connection& connection, const QString& cohortYear = {});

/// Code of the district that an address ends with, else of the province, else "".
class PlaceFinder {
 public:
  explicit PlaceFinder(sql::Connection& connection);
  QString codeOf(const QString& address) const;

 private:
  QHash<QString, QString> provinces_;  ///< by name
  QHash<QString, QString> districts_;  ///< by name and province code
};

}  // namespace upgrade
