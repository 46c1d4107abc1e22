#pragma once
#include "rules/common/joining.h"
#include "rules/common/persons/studentmoves.h"

// The archive of stopped students by class and school year ("2024-2025"), within the user's scope.

namespace records {

inline constexpr char kArchiveList[] = "ql_luutru";

struct ArchiveEntry {
  QString code, name, birthDate, birthplace;
  QString reason;  ///< category "LD"
  QDate day;
  QString note;
};
struct ArchiveClass {
  QString code, name;
  QList<ArchiveEntry> students;
};

// The running classes of a major by name; one that began after the school year has no students.
QList<ArchiveClass> studyingOf(const QString& major, const QString& schoolYear);
QList<ArchiveClass> archivedOf(const QString& major, const QString& schoolYear);
/// The classes of all majors that somebody left in the school year without graduating, also those that have
/// ended since.
QList<ArchiveClass> archivedIn(const QString& schoolYear);

/// Reason, day and note of students who are still archived.
void saveArchiveEntries(QList<Edited<ArchiveEntry>>& entries);

/// Brings archived students back to studying in a class; those of another class move there. Who cannot move
/// stays archived.
MoveResult XepLop(const QStringList& students, const QString& classCode);

}  // namespace records
