#include "program/common/lookups/runningterm.h"

#include "program/common/database.h"
#include "system/clock.h"

QString runningTerm() {
  return db()
      .value("select top 1 left(idcode, 5) from udeKehoach where NgayBD <= ? order by NgayBD desc",
             {sys::today()})
      .text();
}
