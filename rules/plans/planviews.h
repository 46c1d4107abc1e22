#pragma once
#include <QSet>
#include <array>

#include "rules/plans/planrows.h"

// Plan rows as the windows list them. Every list keeps to the user's scope and takes the same few statements
// for one class as for the whole school.

namespace plans {

struct PlanView {
  enum class By : bool { Unit, Class };
  By by = By::Unit;
  bool completed = false;
  bool admission = false;  ///< rows of an intake plan only
  /// By unit its code is the beginning of the units' codes, by class of the classes'.
  Node node;
  QString plans;  ///< a plan's code, or a year and "___"
  /// With both, what runs on any of these days, of whatever plan.
  QDate from, to;

  bool byDates() const { return from.isValid() && to.isValid(); }
};

struct ListedRow : PlanRow {
  int students = 0;
  bool paid = false;  ///< a lesson of the class and unit has its price
};
/// Of classes, not of study groups. By plan (unless by dates), then by the unit's name and the class, or by
/// class and the order of its own study plan; units that this has no longer come last.
QList<ListedRow> listPlan(const PlanView& view);

/// Periods of the timetable up to a day, of all plans, by class code + unit, for what the view shows. Lessons
/// without a date count.
QHash<QString, int> periodsTaught(const PlanView& view, QDate until);

/// The note on a plan, or on a year and "___", for a node of the tree.
QString planNote(const QString& plans, const QString& node);

/// What a teacher takes of a plan row. It counts also where the class is outside the user's scope; then
/// neither the class and its unit nor the row's ID are told.
struct Assignment {
  PlanRow row;
  Share share;

  bool isHidden() const { return row.classCode.isEmpty(); }
};
/// By the teacher's name and the class, hidden ones last, without supplementary rows; of one teacher or of
/// all.
QList<Assignment> assignmentsOf(const QString& plan, bool completed, const QString& teacher = {});

/// Of the open classes, by cohort, class and the unit's name. `examDate` is that of the exam that is set.
QList<PlanRow> progressRows(const Node& node, const QString& plans);
/// For January to December, the last two digits of the years in which a span of days touches the month.
std::array<QString, 12> monthMarks(QDate begins, QDate ends);

}  // namespace plans
