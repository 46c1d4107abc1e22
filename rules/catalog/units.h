#pragma once
#include "rules/common/editedlist.h"
#include "rules/common/replacing.h"

// The school's organisation: faculties and offices have codes of three characters, their departments two
// digits more, 01 to 99. Staff, majors and course units begin with the three characters of their unit.

namespace catalog {

/// Every faculty and office, followed by its departments.
sql::Recordset loadUnits();

/// Refuses changes of units beyond the user's scope.
void saveUnits(const sql::Recordset& seen, sql::Recordset& units, const Lines& lines,
               const Replacing& replacing = {});

struct Faculty {
  QString code, name;
};
/// The faculties that train or teach, in the school's order.
QList<Faculty> trainingFaculties();

/// Codes of the staff records.
QStringList staffOfUnit(const QString& code);

/// Deletes a unit and its staff records. Refused while departments, majors or course units belong to it.
void deleteUnit(const QString& code);

}  // namespace catalog
