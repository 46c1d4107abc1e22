#pragma once
#include "sql/recordset.h"

namespace sql {

/// The first column of all rows.
inline QStringList textsIn(const Recordset& rows) {
  QStringList texts;
  for (const Row row : rows) texts += row.text(0);
  return texts;
}

/// A column of all rows, by number or name, without the blanks that codes are padded with.
template <class Column = int>
QStringList codesIn(const Recordset& rows, Column column = 0) {
  QStringList codes;
  for (const Row row : rows) codes += row.text(column).trimmed();
  return codes;
}

}  // namespace sql
