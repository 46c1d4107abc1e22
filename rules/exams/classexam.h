#pragma once
#include "rules/common/codes.h"
#include "rules/common/joining.h"
#include "rules/exams/admission.h"
#include "rules/exams/candidates.h"
#include "rules/exams/numbering.h"
#include "rules/exams/rounds.h"

// The exam of one class or study group, or of several together, in one course unit for one mark column.
namespace exams {

struct ClassExamKey {
  QString classCode;
  QString unit;        ///< course unit, or the study group that sits it
  QString column;      ///< category "KD"
  QStringList common;  ///< other classes that sit it together with this one
  qint64 left = 0;     ///< the exam after which a new one begins

  QString courseUnit() const { return unit.left(kCourseUnitCode); }
  /// Of the study group, else of the class, or of the unit or major whose classes the list joins.
  QString className() const;
  QString examName() const;
};
/// What lists call an exam: a round by its name, any other also by its day, since its name comes again each
/// term.
QString titleOf(const Exam& exam);
/// A study group may be named as the class or as the unit. Its exam stands under the major of a member, so
/// that mark sheet, retake list and plan all mean the same one.
ClassExamKey classExamKey(const QString& classCode, const QString& unit, const QString& column,
                          const QStringList& common = {});
/// The newest that has candidates and isn't ticked as held, else the newest; after the one that was left.
std::optional<Exam> findClassExam(const ClassExamKey& key);

/// A school can give numbers and rooms into other hands than the anonymisation codes.
enum class ListDuty : quint8 { All, Numbers, Codes };
/// For "ql_lap" and "ql_taophach" where the school keeps them apart; else all.
ListDuty dutyOf(const QString& rightsKey);
/// The command whose rights count for it.
QString commandOf(ListDuty duty);

/// What an exam's list tells of the students who are handed over.
struct StillToSit {
  // Who needs this exam, may sit it, and has no mark yet:
  Remarks newcomers;  ///< without a seat in it
  Remarks unmarked;   ///< absent, or the paper is still being marked
  Remarks examined;   ///< in an exam to come those who have its mark already
  /// What Return says to the question whether a new exam begins. Nothing where that isn't asked.
  std::optional<bool> beginsNew;
};
StillToSit stillToSit(const ClassExamKey& key, const Exam& exam, const QStringList& students);
/// After an exam or round that was held, whom the next list for the same sitting is for: nobody sits it
/// twice.
QStringList withoutEarlierSitters(const ClassExamKey& key, const QStringList& students);
/// So that the next list is another exam's. A colleague may have begun it.
void tickAsHeld(const ClassExamKey& key, qint64 exam, ListDuty duty);

/// These students in this order, as far as the user's scope reaches and they are admitted. Who is stored in
/// the exam comes as he stands there, the others with an id of 0. Those keep the numbers and codes of the
/// list before, whose papers may still be marked. Whoever has none gets new ones, as far as that is the
/// user's duty.
QList<Candidate> proposeList(const ClassExamKey& key, const QStringList& students,
                             const NumberPattern& pattern, ListDuty duty);
/// To the exam as it is stored, or would be.
Admission admissionTo(const ClassExamKey& key, const QStringList& students);

/// New numbers for candidates of the exam, which nobody else has there or on other lists for the same
/// sitting.
QStringList freeNumbers(const ClassExamKey& key, const QStringList& students, const NumberPattern& pattern);
/// New codes for them, after all those, `highest` on the list, and the number where codes begin.
QList<int> nextCodes(const ClassExamKey& key, const QStringList& students, const NumberPattern& pattern,
                     int highest = 0);

struct ListChanges {
  Edited<Exam> exam;                 ///< date, start, duration and note; without an id before there was one
  Exam found;                        ///< as it was before the list was saved with a day to come
  QList<Edited<Candidate>> written;  ///< one without a room is no candidate; `seen` is empty for new ones
  QStringList removed;               ///< students
};
/// The exam with its own day, start, duration and note, if it has been stored with the absentees' since.
Exam asFound(Exam exam, const ListChanges& changes);
/// How many of these students have something to lose with their seats in a class's exam: they may sit it, or
/// have its mark. None once it is held.
int sittersAmong(const Exam& exam, const QStringList& students);
/// Rooms that the changes fill beyond their seats, as "A101: 37/25". One without any takes everybody.
QStringList overfullRooms(const ClassExamKey& key, const ListChanges& changes);
/// Makes the exam when it is missing and gives its id. Candidates that aren't named stay as they are, and so
/// does what is not the user's duty. Refuses a number or code that would stand twice. New candidates who
/// aren't admitted are left out and named. Where the changes show the exam `key.left`, it is ticked as held
/// on its first day, and they are the next one's.
qint64 saveClassExam(const ClassExamKey& key, ListChanges& changes, ListDuty duty);

}  // namespace exams
