#pragma once
#include "rules/grades/register/studyregister.h"
#include "rules/grades/standing/averages.h"

// The study-process register as the training office keeps it, class by class, and the course units that its
// statistics are counted over.

namespace exams {

struct Periods {
  double theory = 0, practice = 0;
};
struct StudiedUnit {
  QString code, name;
  QString caption;  ///< of its column: the short name and the credits
  double credits = 0;
  Periods periods;
  bool isGeneral = false;
  QStringList commonExam;  ///< classes that sit one exam in it; empty when the class sits its own
};
/// What a class studies in a period, by term.
QList<StudiedUnit> plannedUnits(const QString& classCode, const grades::Period& period);
/// The same, and what its plan doesn't have of the major's curriculum.
QList<StudiedUnit> curriculumUnits(const QString& classCode, const grades::Period& period);
/// One unit, whether the class's plan names it or it stands for one that it does.
StudiedUnit studiedUnit(const QString& classCode, const QString& unit);

struct GraduationSubject {
  QString unit;  ///< as the register has it, "TN1"
  QString caption;
};
QList<GraduationSubject> graduationSubjects(const QString& major);

/// What a student missed of a course unit, in the class and in study groups; of all units without one.
grades::Absences absencesIn(const QHash<QString, grades::RegisterEntry>& entries, const QString& unit);

/// Whether the fixed limits of `stateByAbsences` hold for a class.
bool absencesDecide(const QString& classCode);
/// An exam ban, a re-study or the normal course; nothing for a unit without periods.
std::optional<grades::Process> stateByAbsences(const grades::Absences& missed, const Periods& periods);

/// Whether the user may change the register of a class in a course unit, or in the graduation exam ("TN").
bool mayKeepRegister(const QString& classCode, const QString& unit);
/// A student's entry as the user saw it and as the user left it.
struct RegisterEdit {
  QString student, unit;
  grades::RegisterEntry seen, now;
  /// Whether the new study for which he is registered had begun (`grades::haveBegun`). One that begins
  /// meanwhile isn't taken back.
  bool begun = true;
};
/// Stores state, retake, absences and notes, all or nothing, but for those who have left: of several students
/// these are left out and named. `edits` keeps what was typed for codes that nobody has any more. Fees stay.
/// Gives what `grades::saveRegister` has to remark.
QString saveClassRegister(const QString& classCode, QList<RegisterEdit>& edits);

}  // namespace exams
