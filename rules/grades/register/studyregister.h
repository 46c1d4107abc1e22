#pragma once
#include <QDate>

#include "rules/common/codes.h"
#include "rules/common/joining.h"
#include "rules/grades/book/markbook.h"

// The study-process register `udeMienThi`: what stands between a student and the normal exam of a course
// unit. For each student and unit it keeps one row that says whether he may sit it, with the absences and the
// notes, and beside it one for a re-study and one for a retake. A "unit" here is also a study group's code,
// the roll of a class that somebody left (absences.h), or "TN" and a graduation component.

namespace grades {

/// Periods missed, with (P) and without (K) permission.
struct Absences {
  int theoryExcused = 0, theoryUnexcused = 0, practiceExcused = 0, practiceUnexcused = 0;

  int theory() const { return theoryExcused + theoryUnexcused; }
  int practice() const { return practiceExcused + practiceUnexcused; }
  int total() const { return theory() + practice(); }
  Absences& operator+=(const Absences& more);
  Absences operator-(const Absences& some) const;
  friend bool operator==(const Absences&, const Absences&) = default;
};

/// The four counts in the order of all lists, by the codes that attendance records carry.
struct AbsenceKind {
  const char* code;
  int Absences::*count;
};
inline constexpr AbsenceKind kAbsenceKinds[] = {{"PLT", &Absences::theoryExcused},
                                                {"KLT", &Absences::theoryUnexcused},
                                                {"PTH", &Absences::practiceExcused},
                                                {"KTH", &Absences::practiceUnexcused}};

/// What a retake or a re-study costs, and when it is paid.
struct Registration {
  int attempt = 1;
  double fee = 0;
  QDate payFrom, payTo;
  friend bool operator==(const Registration&, const Registration&) = default;
};

/// Whether a change that registers a re-study begins another one for who is registered already.
enum class Further : quint8 { No, OnceFinished, Yes };

/// Everything about one student in one unit. An exemption from a graduation component reads as `Exempt`.
struct RegisterEntry {
  Process state = Process::Normal;  ///< whether he may sit the exam; never `Restudied`
  Absences absences;
  QString note, printedNote;
  std::optional<Registration> restudy, retake;
  int allowance = 0;  ///< periods that may be missed in a study group, of an entry under its code
  /// With a re-study: the state in the study before, which comes back, and how much of the absences it has.
  Process before = Process::Normal;
  Absences missedBefore;
  Further further = Further::No;  ///< of a change only

  /// For lists with one place for both.
  Process shown() const { return state == Process::Normal && restudy ? Process::Restudied : state; }
  /// In the study that he is in.
  Absences missed() const { return absences - missedBefore; }
  /// Counts all absences anew. What they are more or less is of this study, or of those `before`.
  void recount(const Absences& all, bool before);
  friend bool operator==(const RegisterEntry&, const RegisterEntry&) = default;
};

inline bool isGraduationComponent(const QString& unit) { return unit.startsWith(QLatin1String("TN")); }

/// The entries of some students, read with two statements at most: all of them, or those of one unit. What
/// was missed in study groups is left out unless the student takes the unit there now, in all his groups of
/// the latest term. When he studies it again, only the group counts in which he does so; in the last of the
/// others he missed it before.
class StudyRegister {
 public:
  StudyRegister() = default;
  explicit StudyRegister(const QStringList& students, const QString& unit = {});

  /// What is registered; an entry of the normal course where nothing is.
  RegisterEntry entry(const QString& student, const QString& unit) const;
  /// What counts for a course unit's exam. In a first study what he missed with his class and in a study
  /// group of the same term is one sum; otherwise what he missed in a group stands alone.
  Absences missed(const QString& student, const QString& unit) const;
  bool addsGroupToClass(const QString& student, const QString& unit) const {
    return groups_.value({student, unit}).withClass;
  }
  /// The study group of a course unit in which the student missed most, or did `before` he studied it again;
  /// empty for none.
  QString groupWithAbsences(const QString& student, const QString& unit, bool before = false) const;
  /// Whether he takes its unit in this study group now; known of groups under whose code something stands
  /// here.
  bool isIn(const QString& student, const QString& group) const {
    return groups_.value({student, group.left(kCourseUnitCode)}).now.contains(group);
  }
  /// All that stands there of a student, by unit.
  QHash<QString, RegisterEntry> entriesOf(const QString& student) const { return entries_.value(student); }

 private:
  struct Groups {
    QStringList now;  ///< in which the student takes the unit
    QString term, before;
    bool withClass = false;  ///< as he does with his class in that term
  };
  void leaveOutFormerGroups(const QStringList& members);

  QHash<QString, QHash<QString, RegisterEntry>> entries_;
  QHash<std::pair<QString, QString>, Groups> groups_;  ///< by student and course unit
};

/// `change` gets the entry as it is stored at that moment, so that what it doesn't touch stays:
///
///     saveRegister({{student, unit, [&](RegisterEntry& entry) { entry.note = typed; }}});
struct RegisterChange {
  QString student, unit;
  std::function<void(RegisterEntry&)> change;
};
/// Stores all or nothing, in batches. The marks follow: a re-study sets those of the study before aside, and
/// taking it back brings them back; the final mark's result follows exemptions and absences, and the mean of
/// the graduation exam the exemptions from its subjects. Refuses students outside the user's scope; the right
/// is that of the caller's command.
///
/// Whoever has marks aside stays registered for a re-study: with new marks he can't take it back, and a third
/// study leaves the second. Gives a text that names those whose new marks are in the way, else an empty one.
///
/// The changes may lay what was typed over the entries, and leave it to `joining` to refuse them.
QString saveRegister(const QList<RegisterChange>& changes, const Joining& joining = {});
/// The same for whoever may do so by another right, such as to delete a group with students of all faculties.
QString saveRegisterAnywhere(const QList<RegisterChange>& changes, const Joining& joining = {});

}  // namespace grades
