#pragma once
#include <QMap>

#include "rules/grades/register/studyregister.h"

namespace grades {

/// Adds up what the students missed of a course unit or study group, by the attendance records. Students who
/// missed nothing are left out.
QHash<QString, Absences> recordedAbsences(const QStringList& students, const QString& unit);
/// The same, and brings the study-process register up to date: in place of what the records gave `before`
/// they give this. What the office typed beside them or took off stays so.
QHash<QString, Absences> CapNhatTietVang(const QStringList& students, const QString& unit,
                                         const QHash<QString, Absences>& before = {});

/// Puts the rolls of some students under other codes. What they missed goes along in the register, and so may
/// `more` of its entries.
struct MovedRoll {
  QString student, from, to;
  bool keepsBefore = false;  ///< what he missed before he studied the unit again stays with him
};
enum class Along : quint8 { Nothing, Retake, Deferral };
void moveRolls(const QList<MovedRoll>& rolls, Along more);

/// What students missed with the class that they leave for one of another intake. Made before they move.
///
/// Where one of the two classes has still to sit a unit's exam, the roll stays with the old one, as that of a
/// study group does that somebody leaves. With the new class he begins without absences and without a
/// deferral, unless he has sat that exam by now. Back in the old one he has them again. The same holds for
/// what he missed in his first study, in a group of a year before.
///
/// Who had passed but for what he missed studies the unit again with the new class, until he comes to one
/// that has sat the exam. What he missed bars him whenever that is taken back.
class ClassRolls {
 public:
  ClassRolls(QStringList students, const QString& classCode);
  /// Once they have moved, in the same transaction; `newCodes` by the old ones.
  void follow(const QHash<QString, QString>& newCodes) const;

 private:
  QHash<QString, QSet<QString>> open_;  ///< units by student
};
/// Under what such a roll stands in place of its unit.
QString leftRoll(const QString& unit, const QString& classCode);
bool isLeftRoll(const QString& key);

/// How many of a class were absent from a course unit, or of a study group, by day.
QMap<QDate, int> DemTietVangTheoNgay(const QString& unit, const QString& classCode);

}  // namespace grades
