#pragma once
#include <QDate>
#include <QString>

// The weeks that timetables, attendance and hours are looked at by. They are rows of the settings table,
// since the school's other programs read them too: "Tuan" + key + number, with "01 (02/09/24 - 08/09/24)" and
// the Monday.

inline constexpr int kMostWeeks = 60;  ///< of one key

/// Writes the weeks from the Monday on or before `from` while they begin before `end`. They take the place of
/// all that the key had.
void writeWeeks(const QString& key, QDate from, QDate end);

/// The weeks of a calendar year, under the key year + "0".
void TaoTuanNamHoc(int year);

/// For schools that look at timetables by calendar year: makes the years around this one, each once.
void prepareYearWeeks(QDate today);
