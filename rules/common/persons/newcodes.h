#pragma once
#include <QHash>
#include <QSet>
#include <QStringList>

#include "rules/common/codeplaces.h"

/// The codes that nobody has, of a class, a unit's staff or a course unit's groups of one year. They are read
/// when this is made: inside a transaction after its lock, or for a proposal.
///
/// A code that somebody gave up rests. Windows which are still open show him there, and what they write,
/// delete or print must not meet a stranger. So others get it only when no other is left, the longest rested
/// first, and who comes back gets the one that he had there.
class FreeCodes {
 public:
  /// `start`: a class "1010123A21", a unit "101" or section "10105", a course unit and year "101000125".
  FreeCodes(CodeOf owner, const QString& start);

  /// For new ones, beside the codes of a list's unsaved rows: a class's numbers 01 to 99, then 0A to 9Z, A0
  /// to Z9, AA to ZZ; of staff and groups only 99. Fewer than asked for, down to none, when there are no
  /// more.
  QStringList next(qsizetype count, const QStringList& unsaved = {}) const;
  /// For new records whose users chose codes: each keeps his own if it is free, the others get the next.
  /// Empty where there are no more.
  QStringList forNew(const QStringList& chosen) const;
  /// For people who move here, in their order; fewer when there are no more. `passedOver` of the next codes
  /// are left out.
  QStringList forMovers(const QStringList& people, qsizetype passedOver = 0) const;

  bool isTaken(const QString& code) const;

 private:
  struct Rest {
    qsizetype since;  ///< the place in the order of resting, from 1
    QString owner;    ///< whose it was, by his code of today
  };
  QSet<QString> taken_;
  QHash<QString, Rest> resting_;
  QStringList free_;  ///< as they are given out
};

// The next ones for new records, or fewer. Archived records keep theirs.
inline QStringList nextStudentCodes(const QString& classCode, int count) {
  return FreeCodes(CodeOf::Student, classCode).next(count);
}
inline QString NextMaHs(const QString& classCode) { return nextStudentCodes(classCode, 1).value(0); }
/// Beside the codes of new rows of a list that aren't saved yet.
inline QString PadBoPhanMa(const QString& unit, const QStringList& unsaved = {}) {
  return FreeCodes(CodeOf::Staff, unit).next(1, unsaved).value(0);
}

/// Inside a transaction: nobody else gives out codes of the class until it ends.
void lockStudentCodes(const QString& classCode);

/// Prefix and the first number from 1 to 999 that none of the codes `taken` has at its end, with leading
/// zeros. Their last character doesn't count with `dropLast`, as in the codes of course units.
QString FormatBoPhanMa(const QString& prefix, const QStringList& taken, int width, bool dropLast = false);
