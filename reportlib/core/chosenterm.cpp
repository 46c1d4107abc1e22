#include "reportlib/core/chosenterm.h"

#include "reportlib/core/kit/blocks.h"
#include "system/clock.h"

QString chosenYearAndTerm() {
  constexpr int kFirstMonth = 8;
  const int year = kit::printOption("Innam", {}).toInt();
  const int running = sys::today().year() - (sys::today().month() < kFirstMonth);
  return QString::number(year > 0 ? 2000 + year % 100 : running) + kit::printOption("Inhocky", {});
}
