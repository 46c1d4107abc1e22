#pragma once
#include <QList>

#include "sql/value.h"

/// What a WHERE clause asks, with its values, one for each "?". An empty one lets every row pass. They are
/// joined with `&&` and `anyOf`:
///
///     const Condition where = BuildHoSoFilter() && Condition{"left(udeHoSoSV.mahs, 10) = ?", {classCode}};
///     db().query("select * from udeHoSoSV where " + where.sql, where.values);
struct Condition {
  QString sql = "1 = 1";
  sql::Params values;

  bool isEmpty() const { return sql == "1 = 1"; }
};

inline Condition operator&&(const Condition& one, const Condition& other) {
  if (one.isEmpty()) return other;
  if (other.isEmpty()) return one;
  return {'(' + one.sql + " and " + other.sql + ')', one.values + other.values};
}

/// Rows that pass any of them; of no condition none.
inline Condition anyOf(const QList<Condition>& conditions) {
  if (conditions.isEmpty()) return {"1 = 0"};
  QStringList each;
  sql::Params values;
  for (const Condition& one : conditions) {
    if (one.isEmpty()) return {};
    each += one.sql;
    values += one.values;
  }
  return {'(' + each.join(" or ") + ')', values};
}
