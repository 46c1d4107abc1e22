#pragma once
#include <QDate>
#include <QList>

// The numbered weeks that timetables go by: those of a plan or, where the school looks at timetables by
// calendar year, those of the year in which the plan's term lies. Each reader costs two statements at most,
// so whoever asks for many dates takes the list once.

namespace timetable {

/// Weekdays as lessons count them.
inline constexpr int kMonday = 2, kSunday = 8;

struct Week {
  int number = 0;  ///< from 1; 0 is no week, and has no dates
  QDate monday;

  QDate sunday() const { return monday.addDays(6); }
  QDate day(int weekday) const { return monday.addDays(weekday - kMonday); }
  bool holds(QDate date) const { return number > 0 && monday <= date && date <= sunday(); }
  /// "01 (02/09/24 - 08/09/24)"
  QString text() const;
};

/// With the setting "xemlichhoctheotime" weeks are those of calendar years; but a year whose lessons were
/// stored by terms alone keeps its terms, as does each later term by itself.
bool byCalendarYear(const QString& plan);
/// The code that the weekly rows of a plan carry: its year and term, or the calendar year and "0".
QString termCodeOf(const QString& plan);

/// By number. The code of a term, as weekly rows have it, gives the weeks of all its plans.
QList<Week> weeksOf(const QString& plan);
Week weekOf(const QString& plan, int number);
Week weekAt(const QString& plan, QDate date);

/// The date of a weekday in a week; invalid when the plan has no such week. Nothing in the program calls this
/// or the next one: it takes the `Week` and asks that.
QDate GetNgayHoc(const QString& plan, int week, int weekday);
/// "02/09 -08/09"; empty when the plan has no such week.
QString GetTuanText(const QString& plan, int week);
/// The number of the calendar-year week that holds the date; 0 when the school keeps no such weeks.
int GetTuanCuaNgay(QDate date);

}  // namespace timetable
