#pragma once
#include "rules/common/joining.h"
#include "rules/exams/rounds.h"

namespace exams {

/// Adds a round without an id, and gives the id. Of one that is held and stays so, only the start, the
/// duration and the ticks may change.
qint64 saveRound(Edited<Exam>& round);
/// How many students lose their seats with that: those of the classes that it takes out of a round which
/// hasn't been held.
int seatedInClassesLeaving(const Edited<Exam>& round);

/// With its candidates, all of whom must be within the user's scope. `command` and `bits` are the right that
/// it takes.
void deleteExam(qint64 id, const QString& command, int bits);

/// Databases from before there was a tick for "held" take their completed exams as held, once.
void holdCompletedOnce();

/// Class exams of the classes under a code, by classes and date. An invalid date leaves that end open.
QList<Exam> classExams(const QString& code, QDate from, QDate to, bool onlyComing);

/// Stores what the user changed in date, start, duration and ticks.
void reschedule(QList<Edited<Exam>>& exams);

}  // namespace exams
