#pragma once
#include <QList>
#include <QStringList>

// What follows students whose codes change: marks lie in a table of the student's major.

struct CodeChange {
  QString from, to;
};

/// Inside a transaction, before marks are read in order to be written: waits for whoever else writes the
/// marks of the majors that these students or classes belong to.
void lockMarks(const QStringList& codes);

/// Writes, though its name says "get": copies the mark rows of the old codes, or `which` of them, under the
/// new ones, into the tables of the new majors. The old rows stay. One statement for each pair of majors.
void GetDiemRowId(const QList<CodeChange>& students, const QString& which = "1 = 1");

/// Writes, too: gives the new class the tests that were added for the old one, as far as it lacks them. In
/// another major, whose table they aren't in, also those of the old major and of the new class's study
/// groups.
void GetMaHeSo(const QString& newStudent, const QString& oldStudent);
