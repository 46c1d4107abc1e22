#pragma once
#include "sql/connection.h"

/// Gives a record table a further column and the field dictionary its row, so that the record windows show
/// the field. It stands before all others there and in lists, until `udeSysFields.stt` gives it another
/// place. What is there already is left alone. `kind` as in `udeSysFields.Kieu`: "3" whole number, "4"
/// number, "11" yes or no, "135" date; anything else is a text of `size` characters, or the code of an item
/// when it names a category group. Nothing in the program calls these two: the upgrade takes a field's whole
/// line from the dictionary of a new school.
void AddSysField(sql::Connection& connection, const QString& field, const QString& caption, int size,
                 const QString& kind, const QString& table);
/// The same for the staff records.
void AddSysFieldGV(sql::Connection& connection, const QString& field, const QString& caption, int size,
                   const QString& kind);
