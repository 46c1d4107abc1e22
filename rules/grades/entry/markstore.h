#pragma once
#include "rules/common/persons/meantfor.h"
#include "rules/common/replacing.h"
#include "rules/grades/entry/entrygate.h"
#include "rules/grades/entry/graduationsheet.h"

// The way by which users' marks get into the mark tables, from every window. Each function is one transaction
// that tests right, scope and locks as they stand now, reads the students' marks anew, writes, computes what
// depends on the marks, and leaves the audit rows. What may not be done is a `Refusal`, and then nothing is
// written. The number of statements depends on the majors among the students only.
//
// Beside it, rules write there what follows from stored marks (recompute.h, results/results.h), and rows that
// move as a whole: with a student (persons/markcopies.h), or aside for a new study (register/retakes.h).

namespace grades {

struct MarkEdit {
  QString student;
  QString column;              ///< key of a `MarkColumn`, or an `attemptKey` of the graduation exam
  std::optional<double> mark;  ///< from 0 to 10; nothing empties the cell
};

/// A typed text as a mark: a whole 75 stands for 7.5. Nothing for an empty text; refuses what is no number,
/// and any other one below 0 or above 10.
std::optional<double> typedMark(const QString& text);

struct StoreOptions {
  /// Begins the audit rows; without it the names of the student's class and of the course unit.
  QString heading;
  /// Words an audit row in place of the sheet's wording.
  std::function<QString(const MarkEdit& edit, std::optional<double> before)> audit;
  /// With it, edits that may not be made are passed over, and the reasons land here, one for each.
  QStringList* refused = nullptr;
  bool barred = false;  ///< zeros for who missed too much, into empty cells only; they go with their reason
  /// The mark that the user saw in the cell. With it, a typed mark that somebody else has changed since is
  /// not overwritten unseen: the action is refused.
  std::function<std::optional<double>(const MarkEdit& edit)> seen;
  /// What he saw there already is no entry: whatever forbids one stops and names nobody for it.
  bool isSeen(const MarkEdit& edit) const { return seen && edit.mark && edit.mark == seen(edit); }
  /// Where the user sees codes in place of names, messages say nothing else.
  NameOf nameOf;
  /// Whose typed or transferred mark may give way to what the formula makes of the entries. Of anybody else
  /// `storeMarks` throws `WouldReplace`, or passes him over with those who are `refused`.
  Replacing replacing;
  /// Of a tool that gives many their marks: what becomes of those who have another one in the cell.
  std::optional<Replacing> others = {};
};

/// What was typed or brought along and would give way to what the formula makes of the entry: a final mark,
/// or the whole mark of an exam with parts. Empty when there is none.
QString givenMark(const UnitSheet& sheet, const MarkEdit& edit);
/// How the question begins that `WouldReplace` asks about them.
inline const QString kGivenMarkGoes =
    "Điểm nhập tay hoặc điểm chuyển sẽ được thay bằng điểm tính từ điểm vừa nhập:";

/// Marks of a course unit, in the order of its columns, and the averages behind them. Where the sheet has
/// computed its own, averages beside marks are no entries, and who gets another one is named to the user.
/// Returns the students' lines as they stand afterwards.
QList<MarkLine> storeMarks(const MarkEntry& entry, const QList<MarkEdit>& edits,
                           const StoreOptions& options = {});
/// Computes the rows anew in which the user may enter anything. Zeros for absences that today's rules allow
/// go. Whoever is in the archive stays as he is, since papers tell his marks.
QList<MarkLine> recomputeMarks(const MarkEntry& entry, const QStringList& students);

/// Marks of the graduation exam, with the mean and the sign of a retake.
QList<GraduationLine> storeGraduationMarks(const MarkEntry& entry, const QList<MarkEdit>& edits,
                                           const StoreOptions& options = {});
/// The texts beside students' graduation results.
void storeGraduationNotes(const MarkEntry& entry, const QHash<QString, QString>& byStudent);
/// Writes the computed subjects and the means of those students whose marks the user may enter, but of nobody
/// in the archive.
void recomputeGraduation(const MarkEntry& entry, const QStringList& students);

/// A row of a term's conduct. "RLHK", "RLLO" and "RLSV" have one for each component; "RLXL" and "RLGCGC" have
/// one, which holds the rank's code or the note in `component`.
struct ConductMark {
  QString student;
  QString code;
  QString component;
  std::optional<double> points;  ///< stored as a whole number; nothing keeps the row, empty
};
/// Why the user may not enter a class's conduct of a term; empty when he may: the term isn't locked, and he
/// is the form teacher or holds the `rights` on the command with a scope beyond his own teaching.
QString conductRefusal(const QString& command, const QString& classCode, int term, int rights = 2);
/// Totals and ranks are the caller's; who derives them from stored points reads those in a transaction of its
/// own after `lockMarks`. Nothing is written for term 0.
void storeConductMarks(const QString& command, int term, const QList<ConductMark>& marks);
/// All conduct marks of a class in a term; needs the right to delete.
void deleteConductMarks(const QString& command, const QString& classCode, int term);

}  // namespace grades
