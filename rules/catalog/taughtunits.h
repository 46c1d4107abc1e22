#pragma once
#include <QHash>
#include <QMap>
#include <QSet>
#include <QStringList>

namespace catalog {

/// What some classes are being taught, or were. These are course units in which most of a class have marks,
/// and rows of the school's plan in a term that has begun, if they have a teacher or are ticked as finished.
/// A tool that works on many units leaves them in their term; only somebody who corrects one by hand moves
/// it.
class TaughtUnits {
 public:
  /// The number of statements depends on the majors only.
  explicit TaughtUnits(const QStringList& classes);
  /// In that term, counted from the class's first.
  bool contains(const QString& classCode, const QString& unit, int term) const;
  /// By the school's plan alone: marks don't tell in which term they were given.
  bool isPlanned(const QString& classCode, const QString& unit, int term) const;

 private:
  QSet<QString> withMarks_;
  QHash<QString, QSet<int>> terms_;  ///< those of the plan rows
};

/// Names of units that a tool has left in the plans of other terms, by class.
using StayingUnits = QMap<QString, QStringList>;
/// What the user is told about them.
QString stayingText(const StayingUnits& units);

}  // namespace catalog
