#pragma once
#include <QString>

namespace catalog {

/// Students whose codes begin with the code of a class or major.
int studentsUnder(const QString& code);

/// Deletes these students with all that hangs on them. Refused for all while fees were collected for one.
void deleteStudentsUnder(const QString& code);

}  // namespace catalog
