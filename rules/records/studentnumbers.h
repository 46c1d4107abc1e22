#pragma once
#include <QHash>
#include <QStringList>

// What students are known by on cards and on the web: their numbers (`masv`) and passwords.

namespace records {

/// The codes of the students who have these numbers, by the numbers in small letters.
QHash<QString, QString> holdersOfNumbers(const QStringList& numbers);
/// Students whose numbers begin with a cohort's two digits.
int countNumbersOfCohort(const QString& cohort);

/// A prefix, and behind it a count with leading zeros.
struct NumberPattern {
  QString prefix;
  int length = 0;  ///< of the whole number; no more than seven zeros are put in to reach it
  int start = 1;
};
/// Cohort, one character for the level, three for the major, and four digits.
NumberPattern builtPattern(const QString& cohort, const QString& level, const QString& major, int start);
NumberPattern prefixPattern(const QString& length, const QString& prefix, int start);
/// Numbers that no student has and that are not among `inList`. Refuses when the pattern hasn't that many.
QStringList PhatSinhMaSV(const NumberPattern& pattern, int count, const QStringList& inList);

/// Gives a web password to the students within the user's scope who have none: the birth date, or else the
/// school's usual one, if there is one. Tells how many got one.
int KhoiTaoMatKhau();
void setUsualWebPassword(const QString& password);
/// Gives those who got it: whoever changed his major has it under his new code only.
QStringList resetWebPasswords(QStringList students, const QString& password);

}  // namespace records
