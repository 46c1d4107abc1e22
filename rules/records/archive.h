#pragma once
#include <QDate>
#include <QStringList>
#include <optional>

#include "rules/common/persons/meantfor.h"

// Students who stop or finish are archived, never deleted: their records keep their codes, and with them
// marks, fees and history. Each function is one transaction with a fixed number of statements, and throws a
// `Refusal` without the right to edit in `command`, outside the user's scope, or where records are locked.

namespace records {

struct Archiving {
  QString command = "ql_sv";  ///< of the window that asks
  QString reason;             ///< category "LD"
  QDate day;
  QString note;  ///< joins the record's earlier archive notes

  // The year of the archive, `namLB`; it stays as it is without either.
  QString schoolYear;            ///< "2024-2025"
  std::optional<int> studyYear;  ///< counted on from each student's cohort: 2 of cohort 18 is "2020"

  /// The line in the study history. By default it is one of now, "Chuyển hồ sơ vào nhóm: " and the reason,
  /// with the note and who did it. With a text here it is one of `day`, signed as `AddQTHT2` does.
  QString history;

  QSet<QString> anyway;  ///< those whom the user wants to archive though `notForArchiving` names them
};
/// Who would lose the reason that the archive has him for, or be archived as a graduate without being one.
Remarks notForArchiving(const QStringList& students, const QString& reason);

struct Archived {
  QStringList students;
  QStringList unknown;  ///< codes that no student has
};
/// Leaves out and names whom `notForArchiving` does. Whoever is archived for this reason already gets the new
/// day; history and note take each move once.
Archived archiveStudents(const QStringList& students, const Archiving& archiving);

/// Category "LD"; empty for somebody who isn't archived.
QString archiveReason(const QString& student);

/// Back to studying, with a line in the history. The archive notes stay. Gives back the unknown codes.
///
/// The old code of who changed his major comes back only alone, which takes a slip back. Among several he is
/// left out and named, so that he doesn't study twice.
QStringList returnStudents(const QStringList& students, const QString& note = {},
                           const QString& command = "ql_sv");

}  // namespace records
