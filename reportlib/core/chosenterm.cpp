#include "reportlib/core/chosenterm.h"

#include "rules/common/lookups/runningyear.h"

QString chosenYearAndTerm() {
  const int year = chosenThisTerm("OptionsInnam").toInt();
  return QString::number(year > 0 ? 2000 + year % 100 : runningYear()) + chosenThisTerm("OptionsInhocky");
}
