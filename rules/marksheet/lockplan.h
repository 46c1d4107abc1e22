#pragma once
#include <QSet>

#include "rules/common/joining.h"
#include "rules/marksheet/columnlocks.h"

// Which mark columns of a training plan are open, teacher by teacher.

namespace marksheet {

/// A teacher's part in a plan row, or the row itself where nobody teaches it yet.
struct Assignment {
  qint64 share = 0;  ///< 0 without a teacher
  QString plan, owner, unit;
  QString teacher, position;
  double theory = 0, practice = 0, students = 0;
  bool addsTests = false;
  QString enteredOnline;
  QList<LockableColumn> columns;
  QSet<QString> locked;
  bool operator==(const Assignment&) const = default;
};

struct PlanChoice {
  QString plan;  ///< may be empty for a class
  QString node;  ///< a unit, major or class
  QString unit;  ///< empty takes all
  /// Under a faculty, its course units in place of its classes.
  bool byUnit = false;
  grades::Study study = grades::Study::First;
};
/// Within the user's scope, by class. The number of statements depends on the majors only.
QList<Assignment> loadAssignments(const PlanChoice& choice);

/// Locks of the first study set a teacher's columns aside. Nothing is stored for a share that has gone to
/// another teacher or plan since it was read.
void saveAssignments(QList<Edited<Assignment>>& edits, grades::Study study);

}  // namespace marksheet
