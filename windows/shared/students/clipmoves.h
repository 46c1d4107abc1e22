#pragma once
#include "rules/common/persons/studentmoves.h"
#include "rules/records/missedexams.h"

// Moves of the program clipboard's students, with their questions. They need the right to edit in `command`,
// and give false when the user said no.

/// Into a class.
bool AddToClipboardList(const QString& classCode, const QString& command);
/// Into an applicant group; the history says what `happened`.
bool ChangeMaHs(const QString& group, const QString& command, const QString& happened);

/// Who moved into a later cohort may repeat what his new class hasn't finished; `command` moved them.
void askWhoRepeats(const MoveResult& move, const QString& command);

/// The first of them, each on a line.
inline constexpr int kNamesShown = 25;
QString namesOf(const QStringList& students);

/// Lets open lists and the trees follow a move, and says `done`, or who could not be moved. Who moves within
/// his major while he is archived stays so, and is named.
void tellOfMove(const MoveResult& result, const QString& done);

/// Asks before archived students study again, naming them with the archive's reasons; Return says no.
bool askWhoComesBack(const QString& question, const QStringList& students);
/// Once they are back, by `command`: names the exams that their classes have had without them, and defers
/// these.
void askWhoMissedExams(const records::DaysOfLeaving& left, const QString& command);
