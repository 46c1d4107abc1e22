#pragma once
#include <QDate>
#include <QStringList>
#include <optional>

#include "rules/common/condition.h"

// Examinations (`udeKhoaThi`). A round is made for several classes and subjects; the exam of a class fills
// one mark column of one course unit.
namespace exams {

enum class Kind : quint8 { Graduation, CourseUnit, RoomsOnly, Entrance };

struct Exam {
  qint64 id = 0;
  QString name;
  Kind kind = Kind::CourseUnit;
  QStringList majors;   ///< of a round
  QStringList classes;  ///< or study groups
  QString unit;         ///< course unit or study group of a class exam; empty for a round
  QString column;       ///< mark column of a class exam, category "KD"
  QDate date;
  QString time, duration, note;  ///< as typed
  bool held = false;             ///< rooms, numbers, codes and envelopes are final
  bool completed = false;        ///< a round leaves the working lists; a class exam takes no marks online
  bool published = false;

  bool isRound() const { return unit.isEmpty(); }
  /// Both are lists for the same unit, mark column and classes, and this one was made later.
  bool follows(const Exam& other) const;
  /// The class or study group that sits it alone; empty for a round and for several.
  QString owner() const;
  QString dateText() const { return date.toString("dd/MM/yyyy"); }
  /// The day, or that it is over: tells lists for the same apart.
  QString whenText() const { return held && !date.isValid() ? "(đã thi)" : dateText(); }
  /// Start, date, room, duration and the label with "|" between them, as designed lists take it.
  QString timeText(const QString& room, const QString& label) const;
};

/// Nothing when there is no such exam.
std::optional<Exam> findExam(qint64 id);
/// The school's term whose units an exam is about, "20251": a retake's may be over by its day. It is the last
/// one until then in which those who sit it had them, or else that of the day. Empty where there is no exam.
QString termOf(const Exam& exam);
/// The exams of which the user may see a class or a major, and those that name neither yet.
QList<Exam> examsWhere(const Condition& condition, const QString& order = "ID");

/// Exams of a course unit that are listed for this class, study group, major or unit itself.
Condition listedFor(const QString& owner, const QString& unit);

QList<Exam> allRounds();   ///< those not held first
QList<Exam> openRounds();  ///< the same without the completed ones
/// The exams whose marks are on no class's sheet: open rounds, and exams that are listed for a whole major or
/// unit, as retakes are.
QList<Exam> openForMarks();
/// The exams that the mark sheet of a class, study group or major offers: listed for it, or one in which
/// somebody of it sits the unit with others.
QList<Exam> examsOnSheet(const QString& owner, const QString& unit);

/// What is examined: a course unit, a graduation component, or a score field of the applicants' records.
struct Subject {
  QString code, name;
};
/// The subjects of the majors' graduation exams, each once.
QList<Subject> graduationSubjects(const QStringList& majors);
QList<Subject> entranceSubjects();
/// Course units of these majors in the order of their curricula, and behind them what only the plans of these
/// classes have; the short name stands behind the name.
QList<Subject> curriculumSubjects(const QStringList& majors, const QStringList& classes);
/// The course units for which a round has candidates, by name.
QList<Subject> examinedUnits(qint64 round);
/// For papers; empty for an unknown code.
QString subjectName(const Exam& exam, const QString& subject);

}  // namespace exams
