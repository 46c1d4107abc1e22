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
/// most of them had before them when they were seated.
QString columnToFill(const Exam& exam, const MarkedSubject& subject, const QList<grades::MarkColumn>& columns,
                     const QStringList& students);

struct RoomEdits {
  QList<grades::MarkEdit> marks;
  QHash<QString, QString> notes;  ///< by student
  QHash<QString, RoomLine> seen;  ///< what the user saw in their places
  bool byCode = false;            ///< he sees codes in place of names
  QSet<QString> agreed;           ///< students whose marks there he has given up already
};
/// All or nothing, but for those who have left, are banned, or study a unit again whose exam this was in the
/// study before: of several people these are left out and named.
/// Besides what the mark store tests: the round isn't completed, the students are its candidates, and nobody
/// else is named to mark them, unless they are the user's to keep (`mayKeep`). Refuses what colleagues have
/// changed since it was seen, also the codes. Throws `WouldReplace` as the mark store does, for marks that
/// candidates had before they were seated, and for most of a column beside the sittings that somebody has
/// typed; who says no to that gets nothing stored.
void storeRoomMarks(qint64 round, const MarkedSubject& subject, const RoomEdits& edits,
                    const Replacing& replacing = {});

/// For a sheet that stores the marks of an exam's candidates itself, and shows their `codes` in place of
/// names: gives the marks without those whom `storeRoomMarks` leaves out, and refuses where somebody has
/// another code by now. Messages call people by their codes then.
QList<grades::MarkEdit> typedByCode(qint64 exam, const QString& unit, const QList<grades::MarkEdit>& marks,
                                    const QHash<QString, int>& codes, grades::StoreOptions& options);

}  // namespace exams
