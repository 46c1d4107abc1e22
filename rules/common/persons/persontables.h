#pragma once
#include <QStringList>

// Where rows of a person lie, keyed by the person's code in the column `mahs`. Moves and deletions go through
// these lists, so that nothing of a student stays behind for the next one with the same code. A new table
// with such a column belongs here; a test compares the lists with the schema. Partner companies (`UdeDoiTac`)
// have it too, but belong to everybody.
//
// Students' marks lie apart, in one table for each major: `markTable`.

/// Of students, the record first; tables that an older database lacks are left out.
QStringList studentTables();
/// Those with what a student paid: a payment is never copied.
QStringList feeTables();
/// Of staff, with their rights.
QStringList staffTables();

/// Bracketed name of the mark table for the major of any code; empty when the major has none.
QString markTable(const QString& code);
