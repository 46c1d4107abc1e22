#pragma once
#include "sql/recordset.h"

// What a teacher teaches by the school's training plans.

namespace catalog {

/// A row for each class by the name of its unit (`TenHP`, `credits`), with those who haven't left
/// (`students`).
sql::Recordset loadTeacherPlan(const QString& teacher, bool finished);

}  // namespace catalog
