#pragma once
#include "rules/common/replacing.h"
#include "widgets/comboitem.h"

// Results of a quiz become marks of the school.

namespace online {

/// Where the results of a course can go: the typed components of its unit's formula, or the attempts at a
/// graduation subject. The key holds the component, blanks and its weight.
ui::ComboItems LoadMarkColumns(const QString& courseCode);
/// The component in such a key.
QString componentOf(const QString& key);

struct QuizMark {
  QString student;
  double mark = 0;
};
/// Stores them through the mark store. Those that locks or the user's rights keep out are passed over, and so
/// is who has passed and has no mark of the retake that the column is for; the answer has the reason for each.
/// One mark above 10 shows that all are on another scale: nothing is stored.
/// Throws `WouldReplace` for who has another mark there.
QStringList TransferQuizMarks(const QString& courseCode, const QString& columnKey,
                              const QList<QuizMark>& marks, const Replacing& replacing = {});

}  // namespace online
