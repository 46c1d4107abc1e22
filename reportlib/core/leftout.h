#pragma once
#include "reportlib/core/member.h"
#include "rules/common/persons/meantfor.h"

// A paper is asked for whole lists, in which somebody may stand for whom it isn't meant. Remarks name him.

/// Takes these out of a paper's people and gives the remarks, "Không in vì ...: Lê An (SV01)". One who is
/// asked for alone stays.
QStringList leaveOffPaper(QStringList& people, const Remarks& notMeant);
/// The remarks on those whom a paper has all the same, "Vẫn in, dù ...", and on those whom it hasn't.
QStringList stillPrinted(const Remarks& listed);
QStringList notPrinted(const Remarks& leftOut);
inline const QString kOwesTuition = QStringLiteral("còn nợ học phí");

/// Prints for those of a comma list for whom it is meant. One alone gets his paper all the same, but for a
/// letter of admission. An empty code stays: on a sheet of cards it is an empty place.
Printout printFor(Purpose purpose, const QString& VstrCode,
                  const std::function<Printout(const QString& codes)>& print);
