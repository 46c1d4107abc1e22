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

/// Among the students those whose classes lack the unit in their study plans, each with the code of another
/// one of the same name there, or an empty one. Classes without a plan lack nothing, nor do those with a unit
/// that this one may stand for. Who takes it in a study group, with another class or by the register isn't
/// among them.
QHash<QString, QString> lackingInPlan(const QString& unit, const QStringList& students);
/// Whether one of the classes has it there.
bool isPlannedIn(const QStringList& classes, const QString& unit);
