#pragma once
#include <QDate>
#include <optional>

#include "rules/common/condition.h"
#include "rules/timetable/weeks.h"

// The lessons of the timetable. An outside program writes them, each under a weekly row of its class and
// course unit; here they are read.
//
// Conditions name the lesson `l` and its weekly row `w`, so those of plan rows serve too (plans/planrows.h).
// The user's scope is left to the caller.

namespace timetable {

enum DayPart : int { Morning = 1, Afternoon = 2, Evening = 3 };

/// The setting "Sotiet1Buoi": periods in one part of the day.
int periodsPerPart();
/// The part of the day that a period lies in; 0 for a period below 1.
int partOfDay(int period, int periodsPerPart);

struct Lesson {
  qint64 id = 0, weeklyRow = 0;
  QString term;  ///< "20251", or the year and "0"
  int week = 0;
  int weekday = 0;          ///< 2 Monday to 8 Sunday
  int first = 0, last = 0;  ///< periods, counted through the day from 1
  int part = 0;             ///< of the day; by its first period where none is stored
  QDate date;               ///< where none is stored yet, that of the weekday in its week; or invalid
  QString classCode;        ///< or a study group
  QString unit;
  QString teacher;  ///< its own, else that of its weekly row
  QString room;     ///< its name
  int students = 0;
  bool isExam = false, rollCalled = false;
  std::optional<double> price;  ///< it was paid
  QString note;

  int periods() const { return first > 0 && last >= first ? last - first + 1 : 0; }
};

/// From one day to another, both included; lessons without a date are not among them.
Condition SqlNgayHocTuan(QDate from, QDate to);

/// By date and first period, those without a date last. Two statements, and two for each plan by whose weeks
/// some are dated.
QList<Lesson> lessonsOf(const Condition& where);
/// Those on the days of a week. The plans of a term may number them otherwise, so the number counts only
/// where a lesson has no date.
QList<Lesson> lessonsIn(const Week& week, const Condition& where);

/// Stores the dates of the lessons that came without one.
void dateLessons();

}  // namespace timetable
