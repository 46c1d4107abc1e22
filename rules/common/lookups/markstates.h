#pragma once
#include <QHash>
#include <QStringList>

// What lists of students tell about a course unit without computing marks. Each takes a whole list and asks
// once for each major in it.

/// Result texts of the final marks, such as "Miễn", by student code; a pass has none. Nothing in the program
/// calls it: the roll asks `exams::passedAhead`.
QHash<QString, QString> GetKetQuaMon(const QStringList& students, const QString& unit);

/// Whether a class's conduct marks of a term, or its graduation marks ("TN"), are locked.
bool IsLockedRL(const QString& classCode, const QString& term);

/// Whether any plan row of the class and unit, of any plan or week, is completed. From memory
/// (cachedtable.h).
bool IsHocPhanHoanThanh(const QString& classCode, const QString& unit);
