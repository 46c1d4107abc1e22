#pragma once
#include "rules/common/persons/listedstudents.h"
#include "rules/common/replacing.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/records/archive.h"
#include "rules/transcripts/figures.h"

// Recognising a cohort: who is listed, what each has reached, and how that gets into the diploma register.
// Graduation mark and class are the transcript's, so that no diploma contradicts the sheet that goes with it.

namespace graduation {

inline constexpr char kRecognition[] = "ql_tot";

struct Cohort {
  QString major;
  QString year;  ///< of intake, two digits
  int level = 0, mode = 0;

  Regulation regulation() const;
};
/// The students of the cohort's running classes whom the main window's filters let pass, by class and the
/// order in it.
QList<ListedStudent> candidatesOf(const Cohort& cohort, const QString& onlyClass = {});
/// Who of the students is a man.
QSet<QString> menAmong(const QStringList& students);

/// Each rule shows its own figures.
using View = GraduationRule;

/// What a student has reached at the end of the course.
struct Standing {
  /// False under regulation 22 when no credit counts; nothing but the outcome is known then.
  bool counted = true;
  std::optional<double> average;
  QString rank;
  int conduct = 0;
  QString conductRank;
  double owed = 0;  ///< credits that are not passed; in the college view with the failed components
  /// How much had to be taken again, in the view's own words, and what it was.
  QString retakes, retakenUnits;

  struct Outcome : transcripts::Graduation {
    bool afterRetake = false;
  };
  /// Nothing where the class's graduation marks are locked against the user.
  std::optional<Outcome> outcome;
};
/// By student, with a fixed number of statements for each class.
QHash<QString, Standing> standingsOf(const QStringList& students, View view);

/// Those whose course isn't over. Who has no mark at all waits for no exam: a class that ended before the
/// school used this program may have its register alone.
grades::Waiting waitingStudents(const QStringList& students);

struct Recognised {
  QString student;
  double mark = 0;
  QString rank;          ///< its name; the English one comes from the dictionary
  bool decided = false;  ///< typed by the user, whatever the marks give
};
struct Recorded {
  qsizetype written = 0;  ///< students in the register
  int notRecognised = 0;  ///< of these
  QStringList archived;
};
/// Writes mark and class into the students' lines of the register, and sends those `leaving` to the archive:
/// all in one transaction. Lines are begun in the year of the day that `archiving` names, or else in this
/// one, also for who failed before; a later one without a number comes back to that year.
/// - Another result that the school has decided stays, unless this one is `decided` or `replacing` allows it.
///   Without the user's answer `WouldReplace` asks for it.
/// - It also asks about who had failed, is recognised now, and has the number of an earlier diploma. He
///   begins a new line, or keeps that diploma as it is.
/// - Who has left the school is left out and named.
/// - So is, from the archive's graduates, whom the register doesn't have as recognised.
/// - Who is in the archive already keeps his day there. He is named if he fails by now.
///
/// Refused without the right to edit, outside the scope, where the graduation marks are locked against the
/// user, and before the course is over.
Recorded ChuyenVanBang(QList<Recognised> graduates, QStringList leaving = {},
                       records::Archiving archiving = {}, const Replacing& replacing = {});

}  // namespace graduation
