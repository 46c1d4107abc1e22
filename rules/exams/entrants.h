#pragma once
#include <optional>

#include "rules/common/replacing.h"
#include "rules/exams/admission.h"
#include "rules/exams/numbering.h"
#include "rules/grades/book/marks.h"

// The students who are still to be numbered and placed in a round.
namespace exams {

struct Entrant {
  QString student;
  QString number;  ///< that he has in the round, else his latest one, from the record
  QString name, birthDate, birthplace;
  std::optional<double> mark;  ///< the best so far in the subject
  bool passed = false;         ///< with that
};

struct EntrantChoice {
  qint64 round = 0;
  QString subject;  ///< empty for all components of a graduation exam
  bool onlyUnplaced = false;
  bool withMarks = false;
  QSet<QString> renumbered = {};  ///< who gets the one in his record in place of that in the round
};

// Both leave out who isn't admitted to the subject, or outside the user's scope.
/// Of classes or whatever codes begin with, in this order, as far as the main window's filters pass them.
/// Cohorts that are ticked there narrow no classes. Classes whose study plans lack a course unit stay away
/// where others have it.
QList<Entrant> entrantsUnder(const QStringList& codes, const EntrantChoice& choice,
                             Remarks* remarks = nullptr);
/// The entrants among these students, in their order.
QList<Entrant> entrantsAmong(const QStringList& students, const EntrantChoice& choice,
                             Remarks* remarks = nullptr);

/// The best that students have so far in a course unit or a graduation component.
QHash<QString, grades::Mark> bestMarks(const QString& subject, const QStringList& students);

/// Numbers them in this order, in their records; who is placed already keeps the number there. Numbers of the
/// round's other candidates are passed over. Throws `WouldReplace` for who is placed with another number.
QStringList numberEntrants(qint64 round, const QStringList& students, const NumberPattern& pattern,
                           const Replacing& replacing = {});

}  // namespace exams
