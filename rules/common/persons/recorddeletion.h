#pragma once
#include <QStringList>

// Deletions of whole records. Each is one action: everything goes, or nothing does and the failure is thrown.

/// Deletes students, official or applicants, with every row that hangs on their codes. Whoever has paid
/// stays; what comes back says so, one text for each of them. Throws when some are outside the user's scope,
/// as they can be in a class or major that is deleted whole.
[[nodiscard]] QStringList DeleteHoSoSV(const QStringList& students);

/// Cancels what a student has in a course unit: marks, attendance, exemptions, re-studies and study groups.
void DeleteSVChildren(const QString& student, const QString& courseUnit);

/// Deletes staff with their rights and settings, so that nobody inherits them with the code. Throws when the
/// administrator is among them.
void DeleteHoSoGV(const QStringList& staff);
