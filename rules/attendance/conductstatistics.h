#pragma once
#include <QMap>

#include "rules/grades/standing/averages.h"

// How many students of each class have a conduct mark in each rank. A class is counted by the ranks of its
// own regulation.

namespace attendance {

struct ConductCount {
  QString classCode, name;
  int students = 0;
  QHash<QString, int> ranks;  ///< by the rank's code; somebody without a mark is in none
};

struct ClassChoice {
  int level = 0, mode = 0;  ///< 0 for all
  QString cohort;           ///< two digits; empty for those from the oldest running one to this year's
};
/// The classes with students within the user's scope, by cohort; a fixed number of statements for each major.
QMap<QString, QList<ConductCount>> countConduct(const ClassChoice& choice, const grades::Period& period);

}  // namespace attendance
