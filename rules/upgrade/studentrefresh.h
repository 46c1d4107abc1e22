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

}  // namespace upgrade
