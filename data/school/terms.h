#pragma once
#include <QDate>

namespace school {

struct Class;

/// A term of the sample's calendar. The running one holds today, whatever the day.
struct Term {
  int year = 0;  ///< the school year's first
  int half = 1;

  static Term running();
  /// In which a class has its term of this number.
  static Term of(const Class& one, int number);
  Term before() const { return half == 1 ? Term{year - 1, 2} : Term{year, 1}; }

  QString plan() const { return QString::number(year) + QString::number(half) + "11"; }
  QDate begins() const;
  QDate ends() const;

  friend bool operator==(Term, Term) = default;
};

}  // namespace school
