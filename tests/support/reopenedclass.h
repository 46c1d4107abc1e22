#pragma once
#include "rules/common/database.h"

/// The small school's youngest ended class of a level and mode ("31"), as it was before anybody recognised
/// it. Gives its code.
inline QString reopenedClass(const QString& levelAndMode) {
  const QString code =
      db().value("select max(Malop) from udeLop where ketthuc = 1 and Malop like ?", {"1%" + levelAndMode})
          .text();
  db().exec("update udeLop set ketthuc = 0, KhoaTN = 0 where Malop = ?", {code});
  db().exec("update udeHoSoSV set luu = 0, namLB = null where left(mahs, 10) = ?", {code});
  db().exec("delete from udeVanBang where left(mahs, 10) = ?", {code});
  return code;
}
