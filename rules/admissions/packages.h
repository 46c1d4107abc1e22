#pragma once
#include "rules/common/condition.h"
#include "rules/common/editedlist.h"
#include "widgets/comboitem.h"

// The admissions plan: ranges of file numbers that are handed out for an intake year, mostly to one school.
// An applicant belongs to the package of the year in the code whose range holds the file number.

namespace admissions {

inline constexpr char kPackagesCommand[] = "ts_goi";

sql::Recordset LoadGoiHS(int year);
/// All or nothing; new ones become packages of the year.
void SaveGoiHS(int year, sql::Recordset& packages);
/// Refuses a package that anybody belongs to; `deletePackage` does so by itself.
void requireUnused(qint64 package);
void deletePackage(qint64 package);

/// The packages of a year by their ranges; the number is the package's. Columns: information, year.
ui::ComboItems packageItems(int year);
/// The records (`udeHoSoSV`) that belong to one.
Condition inPackage(qint64 package);

}  // namespace admissions
