#include "reportlib/core/chosenterm.h"

#include "reportlib/core/kit/blocks.h"
#include "rules/common/lookups/runningyear.h"

QString chosenYearAndTerm() {
  const int year = kit::printOption("Innam", {}).toInt();
  return QString::number(year > 0 ? 2000 + year % 100 : runningYear()) + kit::printOption("Inhocky", {});
}
