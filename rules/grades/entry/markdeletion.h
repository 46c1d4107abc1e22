#pragma once
#include <QString>

namespace grades {

/// Whoever deletes marks must be allowed to type each of them: refuses, naming the student, where the right,
/// the scope, a locked column, a finished unit or the archive stands against it. `unit` is a course unit or a
/// component of the graduation exam ("TN1"), `code` a student, a class or a major. Inside the transaction
/// that deletes.
void requireDeletableMarks(const QString& unit, const QString& code);

}  // namespace grades
