#pragma once
#include "rules/statistics/search.h"
#include "rules/statistics/table.h"

// How many records have each value of a field.

namespace statistics {

/// Ticks and fields that hold codes.
QList<RecordField> countableFields(Persons persons);
/// For a drop-down list, in their order.
ui::ComboItems fieldChoices(const QList<RecordField>& fields);

/// Whom a row of a count stands for, among all that were counted.
struct Counted {
  QString unit;                       ///< empty: of any
  std::optional<ConditionRow> value;  ///< nothing: with any
};
struct FieldCount {
  Table table;
  QList<Counted> counted;  ///< for each of its rows
};
/// Empty texts count as no value, an empty tick as "no".
FieldCount countByField(Persons persons, const Condition& where, const RecordField& field, bool perUnit);

/// Students whose unit isn't hidden and whose major and class haven't ended.
Condition inRunningClasses();

}  // namespace statistics
