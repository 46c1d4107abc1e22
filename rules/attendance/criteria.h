#pragma once
#include "rules/common/joining.h"

// What conduct is assessed by. The school keeps one set of criteria, an item of the category "R1", for each
// grading regulation.

namespace attendance {

struct Criterion {
  QString code;  ///< reasons are kept under it
  QString text, details;
  double maximum = 0;
  int number = 0;  ///< its place on the sheet; the scores "D1" to "D5" are those of the places 1 to 5
  friend bool operator==(const Criterion&, const Criterion&) = default;
};

/// The set that a class or a student is assessed by.
QString criteriaSetOf(const QString& code);
/// In the order of the sheet.
QList<Criterion> loadCriteria(const QString& set);
/// The finer points of a set, where the school has some.
QList<Criterion> loadSubCriteria(const QString& set);

/// With the right to edit of `command`. Refuses other places once scores were given, since these would then
/// belong to other criteria.
void saveCriteria(const QString& set, QList<Edited<Criterion>>& criteria, const QString& command);

}  // namespace attendance
