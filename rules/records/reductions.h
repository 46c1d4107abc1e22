#pragma once
#include <QMap>

#include "rules/common/joining.h"

// The priority group that entitles a student to a fee reduction: one for each term, an item of category "DO".
// What it is worth is a matter of the fee rules (`GetMienGiam`).

namespace records {

struct Reduction {
  QString student;
  int term = 0;
  QString group;  ///< empty for none
  QString note;
};

/// By student and term; students without any are left out.
QHash<QString, QMap<int, Reduction>> reductionsOf(const QStringList& students);
/// Each is of one student and term; all or nothing, but for who has left the school: he gets none and is
/// named. Refuses a new note for who has no group.
void saveReductions(const QString& command, QList<Edited<Reduction>>& edits);
/// Who has no group in the term gets that of the term before. Of several cohorts, those for whom the term is
/// over keep what was decided then.
QList<Edited<Reduction>> reductionsToCarryOver(const QStringList& students, int term);

}  // namespace records
