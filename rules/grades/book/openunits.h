#pragma once
#include "rules/grades/standing/averages.h"

// A term, a school year or the course isn't over while most of the class still has an exam before it. Until
// then there is no rank, no title and no study result for it, neither on the screen nor stored: a mark that
// nobody has yet is no failure. Once a unit is no longer open, the one student without a mark has failed it.

namespace grades {

/// What people tell of an exam that they sit together. Only those count whom the unit counts for. Until a
/// term is over, whoever had studied the unit when he came tells it only where there is nobody else: the exam
/// is then still to come if somebody repeats it, and not if they have brought its marks.
struct ExamCount {
  int examined = 0, waiting = 0, banned = 0;
  int repeating = 0, bringing = 0, gone = 0;  ///< had studied it when they came, or have left before it

  /// `units` are the planned one and those that may take its place.
  void add(const StudentMarks& student, const PlannedUnit& planned, const QStringList& units, bool hasSat);
  bool isToCome() const;
  bool isOver() const { return examined > 0 && !isToCome(); }
};

/// The planned units whose exam a class has still to come. An exam mark tells it or one brought from
/// elsewhere; where the unit has no exam, a final mark. Conditional units are among them, but keep no period
/// open.
QSet<QString> findOpenUnits(const ClassRules& rules, const std::vector<const StudentMarks*>& wholeClass);
/// The same of a unit and any people, by their places: classes or study groups. Who studies the unit again
/// has sat only the new exam.
QHash<QString, ExamCount> countExam(const QString& unit, const QHash<QString, QString>& places);

/// The units whose exam the student's class has still before it, with those that may take their place.
QSet<QString> openUnitsOf(const StudentMarks& student);

/// Whether he has come from an earlier intake, and has the exam of a unit that he studied there before him
/// once more.
bool repeatsWithClass(const StudentMarks& student, const QString& unit);

/// Whether the period has no results for the student: a unit that counts for him is open, or he left before
/// its end.
bool isOpen(const StudentMarks& student, Period period);

/// The students who have still to sit a unit's exam with their class.
QSet<QString> awaitingExam(const QStringList& students, const QString& unit);
/// The students who have marks in a unit and its exam behind them: whoever takes it now sits it once more, or
/// studies it again. Whose exam was deferred has it still before him.
QStringList haveFinished(const MarkBook& book, const QString& unit);

/// Whether all units that count for the student are open: some short courses never have marks.
bool isWithoutMarks(const StudentMarks& student);

/// Classes whose period isn't over, each with the names of the units that are open.
using OpenClasses = QMap<QString, QStringList>;
OpenClasses openClasses(const MarkBook& book, Period period);
/// A line for each class with names of its units, as far as a message has room.
QString unitLines(const QMap<QString, QStringList>& classes);
/// Why they have no results.
QString openText(const OpenClasses& classes);
/// The same at the end of another message; empty without such classes.
inline QString openNote(const OpenClasses& classes) {
  return classes.isEmpty() ? QString() : "\n\n" + openText(classes);
}

/// Among some students, those whose results aren't stored: who has an exam before him, and the others of his
/// class where most have. Graduates in the archive have none, whether they are in the book or not.
struct Waiting {
  QSet<QString> students;
  OpenClasses classes;
};
Waiting waitingAmong(const MarkBook& book, Period period);

}  // namespace grades
