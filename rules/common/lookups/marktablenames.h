#pragma once
#include <QStringList>
#include <map>

#include "rules/common/condition.h"

// Marks lie in one table for each major, "udediem" and the major's code. All else that stands under the codes
// of people is told by codeplaces.h.

/// Bracketed name of the mark table for the major of any code; empty when the major has none.
QString markTable(const QString& code);
/// The same, or a refusal in these words.
QString requireMarkTable(const QString& code, const char* refusal = "Chưa có bảng điểm cho ngành học này");
/// Codes of students, or of classes, by major, whose marks one statement can read.
std::map<QString, QStringList> byMajor(const QStringList& codes);

/// The rows of a mark table for a course unit, with those of first studies that were set aside. Of a subject
/// of the graduation exam ("TN1") all attempts, with the sheets behind them.
Condition marksOfUnit(const QString& unit);

/// For statements that group marks by their column: whether the web shows it. Most of its marks tell; one
/// alone may have come with somebody from a class that shows it, and rows without a mark define a test or say
/// that somebody is exempt.
inline constexpr char kShownOnWeb[] =
    "2 * sum(case when viewWeb = 1 and diem is not null then 1 else 0 end) > count(diem)";

/// The names of all of them, also of majors that are gone.
QStringList markTables();
