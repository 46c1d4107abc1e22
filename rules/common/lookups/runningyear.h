#pragma once
#include "rules/common/lookups/terms.h"
#include "system/clock.h"

/// The month from which on papers belong to the new school year.
inline constexpr int kFirstMonthOfPapers = 8;

/// The first calendar year of the school year that a day belongs to.
inline int schoolYearOf(QDate day) { return day.year() - (day.month() < kFirstMonthOfPapers); }
/// Of the one that papers are printed for, unless the user chooses another.
inline int runningYear() { return schoolYearOf(sys::today()); }
/// The same with its term, "20251". The first one goes on until the end of January.
inline QString schoolTermOf(QDate day) {
  const bool isFirst = day.month() == 1 || day.month() >= kFirstMonthOfPapers;
  return QString::number(schoolYearOf(day)) + (isFirst ? '1' : '2');
}
inline QString runningTerm() { return schoolTermOf(sys::today()); }
/// As a class or a student counts it: the first one until it begins, the last one when it is over.
int runningTermOf(const QString& code);

/// What the user has chosen in place of the running term or year holds until the next term: after that, and
/// for what older versions stored, it is the preset.
QString chosenThisTerm(const QString& key, const QString& preset = {});
void chooseThisTerm(const QString& key, const QString& value);

/// On which a school year's first or second term begins on papers.
inline QDate firstDayOfTerm(int year, int term) {
  return term == 1 ? QDate(year, kFirstMonthOfPapers, 1) : QDate(year + 1, 2, 1);
}
/// The first day after a class's term and its exams.
inline QDate dayAfterTerm(int term, const QString& code) {
  const SchoolTerm next = GetNamHocTuHocKy(term + 1, code);
  return firstDayOfTerm(next.year.toInt(), next.term);
}

/// The last day of a class's term with its exams: that of the term's training plan, or of the term where the
/// plan has none, and none after the class's own. What a class that begins in spring has in a term before, it
/// takes in the next.
QDate lastDayOfTerm(int term, const QString& code);
