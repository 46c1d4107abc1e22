#pragma once
#include <QMap>
#include <QStringList>

// Deletions of whole records. Each is one action: everything goes, or nothing does and the failure is thrown.

/// Deletes students, official or applicants, with every row that hangs on their codes. Whoever has changed
/// his major left a record behind, which gets back what had followed him. Anybody else who has paid stays;
/// what comes back says so, one text for each of them. Refuses as `requireDeletable` does.
[[nodiscard]] QStringList DeleteHoSoSV(const QStringList& students);

/// Before that, where something is to be read first: nobody else writes for the students, or for the records
/// that they left behind.
void lockRecords(const QStringList& students);

/// Alone or with their class or major, students are deleted by whoever may delete them in their own list:
/// with the right there, within the scope, from classes whose records are not locked. Locks on marks don't
/// count.
void requireDeletable(const QStringList& students);
/// What goes with students, such as "điểm (1612)" and "văn bằng (9)", for the question before.
QStringList resultsOf(const QStringList& students);
/// The old records that get back what had followed these students into another major, by their codes.
QMap<QString, QString> heirsOf(const QStringList& students);

/// Cancels what a student has in a course unit: marks, attendance, exemptions, re-studies and study groups.
void DeleteSVChildren(const QString& student, const QString& courseUnit);

/// Deletes staff with their rights and settings, so that nobody inherits them with the code. Throws when the
/// user may not delete them, or the administrator is among them.
void DeleteHoSoGV(const QStringList& staff);
/// What stays of them: their teaching, under codes that nobody else gets.
QStringList teachingLeftBy(const QStringList& staff);
