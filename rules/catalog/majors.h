#pragma once
#include "rules/common/editedlist.h"
#include "rules/common/replacing.h"

// A major's code is its faculty's and two characters; a specialisation's the major's and two more.

namespace catalog {

/// The majors and specialisations of a faculty.
sql::Recordset loadMajors(const QString& faculty);

/// Stores the list and makes the mark tables of new majors. Throws `WouldReplace` for another name on the
/// papers of graduates.
void saveMajors(const sql::Recordset& seen, sql::Recordset& majors, const Lines& lines,
                const QString& faculty, const Replacing& replacing = {});

/// The first code that is free beside these; empty when all 99 are used.
QString nextMajorCode(const QString& faculty, const QStringList& used);

/// What goes with a major when it is deleted.
struct MajorContents {
  int courseUnits = 0;  ///< in its curriculum
  int classes = 0;
  int students = 0;
  QStringList results;  ///< of the students, as `resultsOf` words them
};
/// A specialisation has no classes of its own.
MajorContents contentsOfMajor(const QString& code);

/// Deletes a major with its curriculum, classes and students. Refused while it has specialisations, or when
/// one of its students can't be deleted.
void deleteMajor(const QString& code);

}  // namespace catalog
