#pragma once
#include <QDate>
#include <QHash>

#include "rules/common/condition.h"

// A plan row says that a class studies a course unit in a plan; its shares say who teaches how much of it.
// The weekly timetable rows that stand in the same table are never among them.
//
// Conditions name the plan row `w`. Readers leave the user's scope to the caller:
//
//     planRows(ofPlan("20251") && ofClasses("10101") && visibleCodes("w.Malop"))

namespace plans {

struct PlanRow {
  qint64 id = 0;
  QString plan;
  QString classCode;  ///< or a study group
  QString unit;
  QString teacher;  ///< the main one
  QDate begins, ends;
  int room = 0;  ///< its ID
  bool taught = false, handedOver = false, webLocked = false, completed = false;
  QDate testDate, examDate;
  QString testRoom, testTime, examRooms, examTime;
  QString note;
};

struct Share {
  qint64 id = 0;
  qint64 planRow = 0;
  QString teacher;
  double theory = 0, practice = 0;
  double students = 0;
  double setting = 0, invigilating = 0, marking = 0, other = 0;  ///< hours for the exam and the rest
  QStringList columns;                                           ///< the mark columns that the teacher enters
  bool mayAddColumns = false;
  QString note;

  double hours() const { return theory + practice; }
};

/// Plans whose codes begin so: a school year, a term, one plan.
Condition ofPlan(const QString& prefix);
/// Classes whose codes begin so.
Condition ofClasses(const QString& prefix);
/// What the user may see of the classes under a node of the tree; a cohort has its `classes` listed.
struct Node {
  QString code;
  QStringList classes;
};
Condition ofNode(const Node& node);
Condition ofClassAndUnit(const QString& classCode, const QString& unit);
/// The teacher has a share in it.
Condition taughtBy(const QString& teacher);
Condition completed(bool is);

/// By plan, class and unit. One statement.
QList<PlanRow> planRows(const Condition& where);
/// Throws a refusal when it was deleted meanwhile.
PlanRow planRow(qint64 id);
/// Refuses a row that has gone to another plan since it was listed: nobody means it there.
void requireInPlan(const PlanRow& row, const QString& listed);
/// The shares of those rows in the order in which they were made, by plan row. One statement.
QHash<qint64, QList<Share>> sharesOf(const Condition& where);

/// The number of students by class where the classes' codes begin so, with or without the archived ones. One
/// statement.
QHash<QString, int> classSizes(const QString& prefix, bool withArchived = false);

/// Who teaches a unit to a class in the latest plan that has it: the main teacher first, each once.
QStringList teachersOf(const QString& classCode, const QString& unit);

/// Whether teaching hours were counted by this rule for standard hours. For windows that keep such rules,
/// which this program hasn't; nothing else calls it.
bool QuyChuanDaDung(const QString& rule);

}  // namespace plans
