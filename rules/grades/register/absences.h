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
  bool barring = false;  ///< only it kept him from passing: he studies the unit again
};
enum class Along : quint8 { Nothing, Retake, Deferral };
void moveRolls(const QList<MovedRoll>& rolls, Along more);

/// What students missed with the class that they leave for one of another intake. Made before they move.
///
/// Where one of the two classes has still to sit a unit's exam, the roll stays with the old one, as that of a
/// study group does that somebody leaves. With the new class he begins without absences and without a
/// deferral, unless he has sat that exam by now. Who would have passed but for his absences studies the unit
/// again. Back in the old class he has all as it was, unless he has begun that. The same holds for what he
/// missed in his first study, in a group of a year before.
class ClassRolls {
 public:
  ClassRolls(QStringList students, const QString& classCode);
  /// Once they have moved, in the same transaction; `newCodes` by the old ones.
  void follow(const QHash<QString, QString>& newCodes) const;

 private:
  QHash<QString, QSet<QString>> open_;  ///< units by student
};
/// Under what such a roll stands in place of its unit. One that made him study the unit again is marked as
/// `Banned`.
QString leftRoll(const QString& unit, const QString& classCode);
bool isLeftRoll(const QString& key);

/// How many of a class were absent from a course unit, or of a study group, by day.
QMap<QDate, int> DemTietVangTheoNgay(const QString& unit, const QString& classCode);

}  // namespace grades
