#pragma once
#include <QSet>
#include <QStringList>
#include <functional>
#include <optional>

#include "rules/catalog/taughtunits.h"
#include "sql/recordset.h"

// The actual study plan of a class: which course units it studies in which of its terms. It starts as a copy
// of the major's curriculum and then goes its own way; marks, exams and averages follow it.

namespace catalog {

struct PlanUnit {
  QString code, name, shortName;
  double credits = 0;
  int term = 0;  ///< in the curriculum
  bool hasSubstitutes = false;
  QSet<int> terms;  ///< in which the class studies it, counted from its first
  /// Comma list of the classes that sit one exam in it, this class first; empty when none.
  QString commonExam;
};

/// The units of the major's curriculum in its order, with the terms in which the class studies them.
QList<PlanUnit> loadClassPlan(const QString& classCode);

/// The course units of a class by their `term`: those of its own plan, also what the curriculum has no
/// longer, and of the curriculum what the plan doesn't have. One that is studied in two terms comes twice.
sql::Recordset unitsOfClass(const QString& classCode);

/// Makes the plan what these units say, all or nothing. Rows of other units, and of terms that the major
/// doesn't have, stay as they are. Classes with a common exam get the unit, too, and lose it when they
/// sit the exam no longer. A class that studies the unit no longer leaves the exam. With `intoSchoolPlan` the
/// school's training plans follow. What is being taught, or was, stays there in its term, unless the user has
/// taken that away.
///
/// `seen` are the units as they were read: what the user didn't change stays as somebody else has stored it
/// since. Where both changed a unit's terms or its exam it throws `Overtaken` (joining.h).
StayingUnits saveClassPlan(const QString& classCode, const QList<PlanUnit>& units, bool intoSchoolPlan,
                           const QList<PlanUnit>& seen);

/// The units that would take everybody's average of a term away if the plan were saved so: they come into a
/// term that is over, without exam marks, and the class wasn't taught them there. To find them the plan is
/// saved, and taken back.
QStringList unitsReopeningTerms(const QString& classCode, const QList<PlanUnit>& units,
                                const QList<PlanUnit>& seen);

/// For whoever has changed or deleted plans: takes classes out of the lists of common exams that aren't in
/// them any more. Who is in one has the unit, and the others on its own list. The exam goes on for two
/// classes or more while one of them studies the unit. Else they lose the list, and the unit if they had it
/// for the exam only.
void endCommonExam();

/// Asks before classes whose codes begin so change the school's training plans. A unit that goes to another
/// term loses day, hour and room of its test and exam: the question names those that have some, and Return
/// says no then. To find them the change is made, and taken back.
bool askBeforePlanning(const QString& question, const QString& classes, const std::function<void()>& change);

/// Adds the units of the major's curriculum that the class doesn't have yet, also to the school's training
/// plans.
void ChepKhungVaoLop(const QString& major, const QString& classCode);

/// Puts what the classes whose codes begin so study in a term into the school's training plan of a term; term
/// 0 is the one that each class is in by then. With `only`, of these classes alone. What is being taught in
/// another term, or was, stays there, and isn't planned a second time.
StayingUnits ChuyenLopVaoKeHoach(const QString& plan, const QString& classes, int term = 0,
                                 const std::optional<QStringList>& only = {});

/// What is entered for a unit's test and exam in the school's plans.
inline const QStringList kExamFields{"ngayKiemTra", "TGKiemTra", "PhongKiemTra",
                                     "ngaythi",     "tgThi",     "LichThi"};

}  // namespace catalog
