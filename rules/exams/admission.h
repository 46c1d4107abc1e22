#pragma once
#include "rules/common/persons/meantfor.h"

// Who sits a subject of an exam. Lists, numbers, seats, codes and cards all ask here, so that none of them
// has somebody whom the others leave out.
namespace exams {

using ::linesOf;
using ::Remarks;
enum class Kind : quint8;  // of an exam (rounds.h)

/// Leaves out, with the reason:
/// - who is exempt from the subject;
/// - who doesn't have it: it is general education, or another major's in the graduation exam;
/// - in a round, whose class has another unit of the same name;
/// - who is banned, unless he is registered for a retake, and this is no list for the first sitting;
/// - who is archived and gets no marks any more;
/// - who was registered for a retake, and passes after all or has passed another;
/// - in a round to come, who has failed the last retake that there is;
/// - who has graduated before the day of a graduation exam;
/// - who has no seat here yet, but one for the same in another exam that is still to come.
///
/// A round is everybody's next sitting; one that only organises rooms doesn't matter. An exam is over when
/// its day has passed. One of today or without a day is over for whoever has got a mark since he was seated.
class Admission {
 public:
  /// `subject` is a course unit, a graduation component or a score field, or empty for all of a round's.
  /// `column` is the mark column of a class's exam that may not be stored yet; a round has none.
  Admission(qint64 exam, const QString& subject, const QStringList& students, QString column = {});

  Kind kind() const { return kind_; }  ///< of a class's exam that of a course unit
  bool admits(const QString& student) const { return !leftOut_.contains(student); }
  /// With the reasons.
  const Remarks& leftOut() const { return leftOut_; }
  /// Or doesn't have the subject.
  bool isExempt(const QString& student) const {
    return leftOut_.contains(student) && !remarks_.contains(student);
  }
  /// What lists tell of: those left out who have the subject and aren't exempt, and who stays although
  /// - his exam is deferred, until he has a mark (with the retakes he sits it);
  /// - absences or tests bar him;
  /// - he isn't admitted to the graduation exam;
  /// - he has passed before the others.
  Remarks remarks() const;

 private:
  void askOtherExams(qint64 exam, const QString& column);
  void askRegister(const QString& column);
  void leaveOut(const QString& student, const QString& reason);

  const qint64 exam_;
  const QString subject_, name_;
  const QStringList students_;
  Kind kind_;
  Remarks leftOut_, remarks_;
};

/// For lists of an exam without a day: of those who are said not to sit a course unit or graduation component
/// those who haven't done so already. They have no mark of it, or are registered to sit it again.
Remarks withoutSitters(Remarks absent, const QString& subject);

/// The sitting that a mark column belongs to, also that of a part of the exam; 1 to 3.
int sittingOf(const QString& column);
/// Whether it is the second or third one's.
inline bool isRetake(const QString& column) { return sittingOf(column) == 2 || sittingOf(column) == 3; }

/// How many marks students have by now that might be this exam's, also from studies before. A seat keeps the
/// number.
QHash<QString, int> marksSoFar(Kind kind, const QString& subject, const QStringList& students,
                               const QString& column = {});

/// What a seat in an exam tells of its candidate.
struct Seat {
  int marksBehind = 0;          ///< those of his study when he was seated; for a list's exam, in its column
  int sitting = 0;              ///< in a round, that of his mark, or of the next one that he gets
  bool isMarked = false;        ///< he has got a mark since: it is this exam's
  bool ofEarlierStudy = false;  ///< he has begun the unit again since then; old seats don't tell
};
/// The seats that these students have in the exam.
QHash<QString, Seat> seatsIn(qint64 exam, const QString& subject, const QStringList& students);

}  // namespace exams
