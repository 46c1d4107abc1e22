#pragma once
#include "rules/common/persons/meantfor.h"
#include "rules/grades/entry/marklocks.h"
#include "rules/grades/entry/unitsheet.h"

// Who may enter which mark.

namespace grades {

inline constexpr char kMarkSheetCommand[] = "ql_ndiem";
/// Whoever may edit under it enters exam marks, whatever the kinds of column that are allowed to him.
inline constexpr char kExamRoomCommand[] = "ql_nd";

/// Where marks are entered.
struct MarkEntry {
  QString command;  ///< whose edit right the user needs
  QString unit;     ///< as `UnitSheet` takes it; not needed for the graduation exam
  QString owner;    ///< the class, major or study group whose sheet it is; empty for an exam room or a test
  /// The caller has made sure that the user is named to mark these students, whom he needn't teach.
  bool examiner = false;
};

/// Running classes that a teacher leads, where the school lets him enter the marks of all their units.
QStringList classesLed();

/// The user's rights and what is closed, as they stand now, read with a fixed number of statements. Windows
/// keep one to spare the user typing in vain; the store reads its own. Answers are the reason to show, empty
/// when the user may.
class EntryGate {
 public:
  EntryGate(MarkEntry entry, const QStringList& students);
  /// For what the program enters by itself: there what is closed stays, whoever is looking.
  EntryGate unasked() const;

  /// Teaches the unit to the owner, with the right to enter the marks of his classes.
  bool teaches() const;
  bool addsTests() const;

  /// Why not anything at all on the owner's sheet.
  QString refusal() const;
  /// Why not any mark of a student, or not this one.
  QString refusal(const MarkLine& line) const;
  QString refusal(const MarkLine& line, const MarkColumn& column) const;
  /// Why not in a column as a whole, whoever has marks in it.
  QString refusal(const MarkColumn& column) const;
  /// The column is locked on the owner's sheet, and the user minds locks.
  bool isClosed(const MarkColumn& column) const;
  /// What closes a column for a student, whatever else stands against him.
  QString lockRefusal(const MarkLine& line, const MarkColumn& column) const;
  QString graduationRefusal(const QString& student) const;
  /// Who isn't on the owner's sheet any more, which may still stand open: his marks are another study's now,
  /// or stand under another code.
  const Remarks& gone() const { return gone_; }
  /// Those, and who has left the school: what lies in the person closes nothing for others.
  Remarks whoIsGone(const NameOf& nameOf) const;
  static bool isExempt(const MarkLine& line, const MarkColumn& column) {
    return line.state == Process::Exempt && column.weight != Lan::Final;
  }

  /// For messages and audit rows.
  QString nameOf(const QString& student) const { return names_.value(student); }

 private:
  /// A class's or group's plan for the unit, and the user's part in it.
  struct Teaching {
    bool finished = false, assigned = false, addsTests = false;
    bool hasShare = false;                 ///< else he manages the group
    std::optional<QSet<QString>> columns;  ///< nothing: no limit
  };
  void readStudents(const QStringList& students);
  void readTeaching(const QStringList& owners);
  void readGraduationLocks(const QStringList& classes);
  QString ownerOf(const QString& student) const;
  QString refusalOf(const QString& owner, bool mindFinished) const;
  QString refusalOf(const QStringList& owners, const MarkColumn& column, Study study) const;
  bool isLocked(const QString& owner, const MarkColumn& column, Study study) const;
  QString scopeRefusal(const QString& student) const;

  MarkEntry entry_;
  QSet<QString> rights_;  ///< of `EntryRight`, those with a row
  bool edits_ = false;
  bool passesLocks_ = false;  ///< may write into locked columns and finished units, and for archived students
  QSet<QString> archived_;
  QSet<QString> guests_;  ///< who studies the unit again with a class that the user sees
  Remarks gone_;
  QStringList led_;                 ///< on the mark sheet of a course unit
  QHash<QString, QString> names_;   ///< of all who have a record
  QHash<QString, QString> groups_;  ///< where students take the unit, when the entry has no owner
  QHash<QString, Teaching> teaching_;
  QSet<QString> graduationLocked_, graduationClosed_;
  std::optional<ClosedColumns> closed_;
};

}  // namespace grades
