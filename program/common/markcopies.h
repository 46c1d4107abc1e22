#pragma once
#include <QString>

// What follows a student whose code changes: marks lie in a table of the student's major.

/// Copies all mark rows of the old code under the new one, into the new major's table. The old rows stay.
void GetDiemRowId(const QString& oldStudent, const QString& newStudent);

/// Gives the new class the added test columns of the old one, as far as it lacks them.
void GetMaHeSo(const QString& newStudent, const QString& oldStudent);
