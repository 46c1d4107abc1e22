#pragma once
#include "rules/common/condition.h"
#include "rules/common/persons/meantfor.h"

// Who takes a course unit. General education is only for those who left school without it, or have joined a
// study group of it: mark sheets, exams and papers list nobody else.

/// As a condition on `udeHoSoSV`.
Condition takersOf(const QString& unit);
/// The others of some students, with the reason.
Remarks notTaking(const QString& unit, const QStringList& students);
/// The same of classes in which others are ticked as taking general education. While nobody is, the school
/// hasn't told yet who does.
Remarks besideTakers(const QString& unit, const QStringList& students);

/// Under which code the study plans of these students' classes have the unit, by the `lookupKey` of the class:
/// its own, also for one that it may stand for, else that of another one of the same name. Empty where a plan
/// has neither; classes without a plan are missing.
QHash<QString, QString> codesInPlans(const QString& unit, const QStringList& students);
/// The students whose classes have a plan, but not this unit in it, each with that code. Who takes it in a
/// study group, with another class or by the register isn't among them.
QHash<QString, QString> lackingInPlan(const QString& unit, const QStringList& students);
