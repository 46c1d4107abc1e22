#pragma once
#include "rules/common/persons/listedstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/grades/entry/unitsheet.h"
#include "rules/grades/register/retakes.h"

// Those who are registered to sit an exam again or to study a course unit again, and what they pay for it.

namespace exams {

struct RetakeList {
  QString node;  ///< unit, major, class or study group
  QString unit;  ///< as the register has it: a course unit, the study group, or "TN" and a component
  grades::Repetition repetition = grades::Repetition::Retake;
};

struct RegisteredStudent {
  ListedStudent student;
  grades::Registration registration;
  QString note;
  bool deferred = false;
  bool paid = false;
  grades::Marks marks;
};
struct Retakes {
  QList<grades::MarkColumn> columns;
  QList<RegisteredStudent> students;
};
/// Without who passes the first sitting after all and hasn't paid, or studies the unit again since: he has
/// nothing to sit again. Refuses a course unit without a sound formula, and a major without a table of marks.
Retakes loadRetakes(const RetakeList& list);
/// Among these students those who are registered for a retake and not among them, as after an appeal, with
/// the reason, "đã đạt". Who studies the unit again sits its exam, unless that `isRetake`. Whoever has passed
/// a retake needs no other, and who has failed the last one has to study the unit again, unless he sits it once
/// more with a study group.
Remarks needNoRetake(const QString& unit, QStringList students, bool isRetake);

/// The course unit under a node whose retake was registered last; empty when there is none.
QString latestRetakeUnit(const QString& node);
/// Under what somebody is registered to take a course unit again: the unit, or study groups where he sits its
/// exam again.
QStringList registrationsIn(const QString& unit, const QString& student, grades::Repetition repetition,
                            const grades::StudyRegister& entries);
bool hasPaid(const QString& student, const QString& unit, grades::Repetition repetition);

struct RegistrationEdit {
  QString student;
  grades::Registration seen, now;
};
/// All or nothing, but for who has changed his major: he is named, and taken out of the edits. Refuses
/// somebody who was taken off the list meanwhile.
void saveRegistrations(const RetakeList& list, QList<RegistrationEdit>& edits);
/// Takes students off the list. Gives what `grades::saveRegister` has to remark.
QString removeRegistrations(const RetakeList& list, const QList<ListedStudent>& students);

}  // namespace exams
