#pragma once
#include <QScopedValueRollback>
#include <QSet>
#include <QStringList>

#include "rules/common/condition.h"

/// A student as every list of a class or a group shows one.
struct ListedStudent {
  QString code, name;
  QString number;  ///< what people see in place of the code
  QString birthDate, birthplace;
  bool takesGeneral = false;
  bool archived = false;
  QString archiveReason;  ///< category "LD"
};

/// The students of a unit, major, class or study group, by class and the order in it, with one statement:
/// those within the user's scope whom the main window's filters let pass, as `BuildHoSoFilter` tells.
/// `narrowed` is a condition on `udeHoSoSV`.
QList<ListedStudent> listStudents(const QString& code, const Condition& narrowed = {});
/// The conditions of that list, by which its title says whether the scope leaves somebody out (`withScope`).
/// Who has cancelled a study group is on no list of it but those of its records and members.
Condition listedIn(const QString& code, const Condition& narrowed = {}, bool withCancelled = false);
/// For a window that lists the cohort it was opened for: until the block ends these are the chosen classes,
/// whatever the tree has chosen by now. Where that is the same cohort, the tree knows its classes better.
/// Without any the whole major is listed.
[[nodiscard]] QScopedValueRollback<QStringList> keepCohort(const QStringList& classes);
/// The same of several classes, whatever cohorts are chosen in the tree or ticked above it; a whole major is
/// narrowed to the ticked ones.
QList<ListedStudent> listStudentsOfClasses(const QStringList& classes, const Condition& narrowed = {});

/// Who has cancelled the study group.
QSet<QString> whoCancelled(const QString& group);

/// Without those of whom a list knows only the number.
QStringList codesOf(const QList<ListedStudent>& students);
