#pragma once
#include "rules/common/editedlist.h"
#include "rules/common/replacing.h"
#include "widgets/comboitem.h"

// A course unit's code has seven characters and begins with the code of the faculty that teaches it.

namespace catalog {

sql::Recordset loadCourseUnits(const QString& faculty);
/// The whole row of one unit; empty for an unknown code.
sql::Recordset loadCourseUnit(const QString& code);
/// All units by name. Columns: code.
ui::ComboItems courseUnitItems();

/// Of these codes, those that a course unit of any faculty has.
QStringList knownCourseUnits(const QStringList& codes);

/// Free codes for new units of a faculty, beside those that unsaved rows hold.
QStringList freeCourseUnitCodes(const QString& faculty, int count, const QStringList& unsaved);

/// Stores the list of a faculty, whose code all units begin with. New units get the school's usual form of
/// exam. The code of a unit changes only while nothing uses it. Throws `WouldReplace` for another name or
/// other credits on the papers of graduates, and for what changes averages of who studies.
void saveCourseUnits(const sql::Recordset& seen, sql::Recordset& units, const Lines& lines,
                     const QString& faculty, const Replacing& replacing = {});

/// Deletes units that nothing uses; refused for all when one is in use.
void deleteCourseUnits(const QStringList& codes);

/// A major whose curriculum has a course unit, as itself or in place of another.
struct MajorWithUnit {
  QString faculty, major;  ///< codes
  QString name, description;
  int term = 0;
};
QList<MajorWithUnit> majorsWithUnit(const QString& code);

}  // namespace catalog
