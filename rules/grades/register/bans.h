#pragma once
#include <QSet>

#include "rules/grades/register/studyregister.h"

// Who is banned from a course unit's exam. Exam lists, mark sheets and papers all ask here: the state in the
// register alone doesn't tell it.

namespace grades {

/// The students who are banned from a unit's exam. Who is registered for its retake is banned only until
/// the exam is over. If he studies the unit again, that is the new one.
QSet<QString> bannedFrom(const QString& unit, const QStringList& students);
/// The same of students whose whole register has been read.
QSet<QString> bannedFrom(const QString& unit, const QStringList& students, const StudyRegister& entries);

/// Of students who study the unit again those who have the new exam still before them. It is over once as
/// many have sat it as wait for it.
QSet<QString> awaitingNewExam(const QString& unit, const QStringList& students);

/// Under what somebody is registered to sit a unit's exam again: the unit, or study groups in which he takes
/// it.
QStringList retakesOf(const QString& student, const QString& unit, const StudyRegister& entries);

}  // namespace grades
