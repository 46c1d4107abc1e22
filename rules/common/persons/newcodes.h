#pragma once
#include <QStringList>

// The next free codes for new records.

/// Codes for new students of a class, or for students who move into it: 01 to 99, then 0A to 9Z, A0 to Z9, AA
/// to ZZ. Fewer than asked for, down to none, when the class has no more; archived records keep theirs.
/// Only proposals, unless they are read after `lockStudentCodes`.
QStringList nextStudentCodes(const QString& classCode, int count);
/// The first of them, or empty.
QString NextMaHs(const QString& classCode);

/// Inside a transaction: nobody else gives out codes of the class until it ends.
void lockStudentCodes(const QString& classCode);

/// Next free staff codes of a unit: of "101" they are 1010001 to 1010099. Counts archived staff and the new
/// rows of a list that are not saved yet. Fewer than asked for when the unit has no more.
QStringList nextStaffCodes(const QString& unit, int count, const QStringList& unsaved = {});
/// The first of them, or empty.
QString PadBoPhanMa(const QString& unit, const QStringList& unsaved = {});
/// Prefix and the first number from 1 to 999 that none of the codes `taken` has at its end, with leading
/// zeros. Their last character doesn't count with `dropLast`, as in the codes of course units.
QString FormatBoPhanMa(const QString& prefix, const QStringList& taken, int width, bool dropLast = false);
