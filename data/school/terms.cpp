#include "data/school/terms.h"

#include "data/school/sample.h"
#include "system/clock.h"

namespace school {

Term Term::running() { return {schoolYear(), termOfYear()}; }

Term Term::of(const Class& one, int number) { return {one.cohort + (number - 1) / 2, 2 - number % 2}; }

QDate Term::begins() const {
  const QDate usual = half == 1 ? QDate(year, 9, 5) : QDate(year + 1, 1, 20);
  if (*this == running()) return std::min(usual, sys::today());
  return before() == running() ? std::max(usual, running().ends().addDays(1)) : usual;
}

QDate Term::ends() const {
  const QDate usual = half == 1 ? QDate(year + 1, 1, 10) : QDate(year + 1, 6, 20);
  if (*this == running()) return std::max(usual, sys::today().addDays(7));
  return *this == running().before() ? std::min(usual, running().begins().addDays(-1)) : usual;
}

}  // namespace school
