#include "program/grades/studyregister.h"

int grades::registerRow(sql::Recordset& entries, const QString& student, const QString& unit) {
  int row = entries.find("mahs", student);
  if (row >= 0) return row;
  row = entries.addRow();
  entries.set(row, "mahs", student);
  entries.set(row, "mahp", unit);
  return row;
}
