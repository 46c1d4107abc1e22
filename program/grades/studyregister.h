#pragma once
#include "sql/recordset.h"

namespace grades {

/// The student's row among the entries of one course unit in the study-process register, added when missing.
int registerRow(sql::Recordset& entries, const QString& student, const QString& unit);

}  // namespace grades
