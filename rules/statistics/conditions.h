#pragma once
#include <QJsonArray>
#include <optional>

#include "rules/common/lookups/fieldkinds.h"

// Conditions that users put together from rows of field, operator and value. What is kept and passed around
// are always the rows; a statement is made from them anew each time, with checked names and bound values.

namespace statistics {

/// How a row follows those above it. "And" binds before "or"; the first row's joint doesn't count.
enum class Joint : quint8 { And, Or, AndNot };
enum class Comparison : quint8 {
  Equal,
  NotEqual,
  Greater,
  AtLeast,
  Less,
  AtMost,
  BeginsWith,  ///< of a place: it and all that lie in it
  EndsWith,
  Contains,
};
enum class DatePart : quint8 { Whole, Day, Month, Year };

/// The value of a category or a major that every record has: "Tất cả".
inline constexpr char kAnyValue[] = "*";

struct ConditionRow {
  Joint joint = Joint::And;
  int opens = 0;  ///< brackets before it
  QString field;  ///< column of the table
  DatePart part = DatePart::Whole;
  Comparison comparison = Comparison::Equal;
  /// A code, "1" or "0" for a tick, else as typed, dates with the day first. An empty one asks for the
  /// records that have none, with `NotEqual` for those that have one. An empty tick is "0", and so is an
  /// empty number.
  QString value;
  int closes = 0;  ///< brackets behind it

  friend bool operator==(const ConditionRow&, const ConditionRow&) = default;
};
using ConditionRows = QList<ConditionRow>;

/// The fields of a record table, or of one of its pages, that a condition may name: those in use, but no
/// password. `which` narrows them ("ViewList = 1").
QList<RecordField> searchableFields(const QString& table, const Condition& which = {});
/// As lists offer them.
QList<RecordField> byCaption(QList<RecordField> fields);
/// The operators that are offered for a field; the number is the `Comparison`.
ui::ComboItems comparisonItems(const RecordField& field);
/// The values to choose from; none for a field whose values are typed.
ui::ComboItems valueItems(const RecordField& field);

/// "Ngày tạo [Năm]".
QString fieldCaption(const RecordField& field, DatePart part);
/// A value as a condition or a count names it: "Nữ", "Có", the name behind a code.
QString valueCaption(const RecordField& field, const QString& value);
/// The row in words, without joint and brackets.
QString rowCaption(const RecordField& field, const ConditionRow& row);

/// What one row asks of its field, whose column is named with the table: true or false of every record, also
/// where the field was never filled in. Refuses a date that is none.
Condition testOf(const QString& table, const RecordField& field, const ConditionRow& row);
/// All rows, in one pair of brackets; of no rows the empty condition. Refuses brackets that don't match and
/// fields that aren't searchable.
Condition conditionOf(const QString& table, const ConditionRows& rows);
/// The rows, and one more that must hold whatever they say.
ConditionRows narrowed(ConditionRows rows, ConditionRow by);

QJsonArray storedForm(const ConditionRows& rows);
/// Nothing when it isn't what `storedForm` writes.
std::optional<ConditionRows> rowsFromStored(const QJsonArray& stored);

}  // namespace statistics
