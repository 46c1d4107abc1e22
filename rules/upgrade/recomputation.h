#pragma once
#include <QDateTime>

#include "rules/grades/entry/recompute.h"
#include "rules/grades/results/results.h"

// Marks and results that are computed anew for many classes: after a change of a formula, or after marks came
// in over the web. Each class is one transaction, so a run that was cut off leaves whole classes.

namespace upgrade {

/// `Right::Edit` for those who hold it on the command or on mark entry, else none.
int markRights(const QString& command);
/// Refuses the others.
void requireMarkRights(const QString& command);

/// Whether neither the user's scope nor the cohorts and kinds of records ticked in the main window leave
/// somebody who studies out of the lists.
bool listsWholeSchool();

/// One course unit of a class, whose marks may be computed anew.
struct ClassUnit {
  QString classCode;  ///< or a course-unit group
  QString unit;
  QString caption;
  QString enteredAt;  ///< when the marks were entered online, as the web wrote it
  bool ticked = true;
};
struct ClassUnitGroup {
  QString heading;
  QList<ClassUnit> items;
};
using ClassUnitList = QList<ClassUnitGroup>;

/// Which classes are looked at.
struct Candidates {
  QString plan;  ///< code of a training plan
  QString node;  ///< beginning of the class codes: a unit, a major, a cohort or a class; empty for all
  bool withFinished = false;  ///< also units that the class has completed
};

// Units with an elementary formula are only among those entered online: upkeep leaves their marks alone.

/// What a plan teaches, by course unit. Under a faculty: the units that are its own.
ClassUnitList unitsOfPlan(const Candidates& candidates);
/// What each class studies in the plan's term, by class.
ClassUnitList unitsOfTerm(const Candidates& candidates);
/// The whole curriculum of a major or of a class's major, by course unit.
ClassUnitList unitsOfCurriculum(const Candidates& candidates);
/// What was entered online since the minute of a moment, by course unit. Entries without a readable time are
/// not ticked.
ClassUnitList unitsEnteredOnline(const QDateTime& since);

struct Recomputed {
  int students = 0;
  int changedMarks = 0;
  QList<grades::FormulaFailure> failures;
};
/// Computes the units' marks of the students of classes and course-unit groups, as far as the main window's
/// lists show them. Each major is one transaction. Of `unitsEnteredOnline` they are `fromWeb`, as
/// `grades::TinhLaiDiemLop` takes it.
Recomputed recomputeClasses(const QHash<QString, QStringList>& unitsOfClass, bool withSetAside,
                            bool withGraduates = true, bool fromWeb = false);
/// How many of those students are graduates, whose papers tell their marks as they are.
int graduatesIn(const QHash<QString, QStringList>& unitsOfClass);

struct Reclassified {
  int classes = 0;
  int students = 0;
  int changed = 0;
  grades::OpenClasses open;  ///< skipped, since the period isn't over
};
/// Computes the stored results of the students, major by major, by the rights on the command.
Reclassified reclassify(const QStringList& students, grades::ResultKind kind, int number,
                        const QString& command = "cc_cn");

}  // namespace upgrade
