#pragma once
#include <QMap>

#include "rules/grades/register/studyregister.h"

namespace grades {

/// Adds up what the students missed of a course unit or study group, by the attendance records. Students who
/// missed nothing are left out.
QHash<QString, Absences> recordedAbsences(const QStringList& students, const QString& unit);
/// The same, and brings the study-process register up to date: in place of what the records gave `before`
/// they give this. What the office typed beside them stays.
QHash<QString, Absences> CapNhatTietVang(const QStringList& students, const QString& unit,
                                         const QHash<QString, Absences>& before = {});

/// Number of absence entries of a class in a course unit, or of a study group, by day.
QMap<QDate, int> DemTietVangTheoNgay(const QString& unit, const QString& classCode);

}  // namespace grades
