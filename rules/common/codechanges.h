#pragma once
#include <QMap>

#include "rules/common/codeplaces.h"
#include "rules/common/persons/markcopies.h"
#include "sql/connection.h"

// What becomes of the places of a code (codeplaces.h) when its owner goes or gets another one. It is part of
// the caller's transaction, but for the databases beside the school's: they follow when that is stored. One
// that can't be reached is told to the user and stops nothing.

/// Takes codes out of everything that their next owners would come into, the old owners' records first.
void deleteCodes(CodeOf owner, const QStringList& codes);

/// Whether it stands in another database in place of a code whose owner was deleted.
bool isNobody(const QString& code);

/// Puts new codes in place of old ones; the caller leaves out the places that don't follow this time. Marks,
/// whose tables go by majors, move apart (persons/markcopies.h).
void changeCodes(const QList<CodePlace>& places, const QList<CodeChange>& changes);
/// The same in the other databases, at once, for whoever has stored the school's part. Gives what to tell the
/// user.
QStringList changeCodesBeside(const QList<CodePlace>& places, const QList<CodeChange>& changes);

/// Where codes stand, in the places' own words: "điểm (1612)". A few statements tell it of many; codes that
/// stand nowhere are left out.
QMap<QString, QStringList> usesOf(QList<CodePlace> places, const QStringList& codes);
QStringList usesOf(const QList<CodePlace>& places, const QString& code);

/// A code that its owner's record gave up, so that it rests: windows that are still open show him there.
struct RestingCode {
  QString code;
  QString owner;  ///< his code of today; empty when he is gone
};
/// The resting codes that begin so, where "_" is any sign, the longest rested first. Some may be somebody's
/// again, even twice: whoever gives out codes reads the records before.
QList<RestingCode> restingCodes(CodeOf owner, const QString& start);

/// Students begin anew under the new codes, and archived records keep the old ones, which rest all the same.
void restInArchive(const QList<CodeChange>& students);
/// The opposite, for those who have come back to their old records and studied on there.
void forgetRest(const QStringList& students);

/// The codes that begin so, where "_" is any sign, in the columns that a deletion treats this way. `Withheld`
/// gives those that must not be given out again.
QStringList codesWhere(CodeOf owner, CodePlace::Deletion deletion, const QString& start);

/// Deletes what a condition finds, once for each row of values, with all that hangs on it: lessons and shares
/// on plan rows, candidates on exams. Gives the number of rows without these.
qint64 deleteRows(sql::Connection& connection, const QString& table, const QString& condition,
                  const QList<sql::Params>& values);
