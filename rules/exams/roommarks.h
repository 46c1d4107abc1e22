#pragma once
#include "rules/exams/rounds.h"
#include "rules/grades/entry/markstore.h"

// The marks of a round's candidates. They go through the mark store, so they are those of the mark sheets;
// entrance marks are fields of the applicants' records.
namespace exams {

/// What a round takes marks for.
struct MarkedSubject {
  enum class Sheet : quint8 {
    Formula,   ///< the columns of a grading formula
    Attempts,  ///< the four attempts of a graduation component
    Field,     ///< one score of the record
  };
  Sheet sheet = Sheet::Formula;
  QString code;  ///< as the candidates' rows name it
  QString name;
  QString unit;  ///< of a formula, as the mark tables name it
  double credits = 0;
};
/// A graduation component with a formula of its own stands by its attempts, and once more for each attempt
/// with that formula.
QList<MarkedSubject> markedSubjects(const Exam& round);

struct RoomLine {
  grades::Marks marks;
  std::optional<grades::Marks> firstStudy;  ///< of somebody who studies the unit again
  std::optional<QString> note;              ///< of the graduation result; elsewhere the candidate's counts
  int code = 0;                             ///< seen in place of his name
};
struct RoomSheet {
  QList<grades::MarkColumn> columns;
  QHash<QString, RoomLine> lines;  ///< by student
  QString fault;                   ///< of the formula
};
RoomSheet loadRoomSheet(const MarkedSubject& subject, const QStringList& students);

/// Where the marks of these candidates go: to the column of a class's exam, or in a round to the sitting that
/// most of them had before them when they were seated. After a ban that is the second one.
QString columnToFill(const Exam& exam, const MarkedSubject& subject, const QList<grades::MarkColumn>& columns,
                     const QStringList& students);

struct RoomEdits {
  QList<grades::MarkEdit> marks;
  QHash<QString, QString> notes;  ///< by student
  QHash<QString, RoomLine> seen;  ///< what the user saw in their places
  bool byCode = false;            ///< he sees codes in place of names
  QSet<QString> agreed;           ///< students whose marks there he has given up already
};
/// All or nothing, but of several people these are left out and named:
/// - who has left the school, or is no candidate of the round any more;
/// - who is banned from the unit's exam;
/// - who studies the unit again, if this was the exam of the study before.
///
/// Refused, besides what the mark store refuses:
/// - a round that is completed;
/// - candidates whom somebody else is named to mark, unless they are the user's to keep (`mayKeep`);
/// - what colleagues have changed since it was seen, also the codes.
///
/// Throws `WouldReplace` as the mark store does. It also asks about marks that candidates had before they
/// were seated, and about a column beside the sittings in which most would lose what somebody has typed. Who
/// says no to the latter gets nothing stored.
void storeRoomMarks(qint64 round, const MarkedSubject& subject, const RoomEdits& edits,
                    const Replacing& replacing = {});

/// For a sheet that shows `codes` in place of names, and stores the marks of an exam's candidates itself.
/// Gives the marks without those whom `storeRoomMarks` leaves out. Refuses where somebody has another code by
/// now. From then on messages call people by their codes.
QList<grades::MarkEdit> typedByCode(qint64 exam, const QString& unit, const QList<grades::MarkEdit>& marks,
                                    const QHash<QString, int>& codes, grades::StoreOptions& options);

}  // namespace exams
