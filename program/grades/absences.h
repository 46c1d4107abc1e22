#pragma once
#include <QDate>
#include <QHash>
#include <QMap>
#include <QStringList>

namespace grades {

/// Adds up what the students missed of a course unit and stores it in the study-process register. `kind` is PLT or KLT
/// for theory, PTH or KTH for practice, with (P) or without (K) permission. Returns the totals above 0 by student.
QHash<QString, int> CapNhatTietVang(const QStringList& students, const QString& unit, const QString& kind);

/// Number of absence entries of a class in a course unit, by day.
QMap<QDate, int> DemTietVangTheoNgay(const QString& unit, const QString& classCode);

}  // namespace grades
