#include "rules/catalog/formerunits.h"

#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/texts/names.h"

namespace catalog {
namespace {

QString nameInClass(const QString& classCode, const QString& unit) {
  return lookupKey(classCode) + ' ' + NameMatchKey(GetHocPhanInfo(unit).name);
}

}  // namespace

FormerUnits::FormerUnits(const QString& classes) {
  const Condition theirs = underCode("b.Malop", classes);
  for (const sql::Row row :
       db().query("select b.Malop, b.mahp from udeHocBong b inner join udeLop c on c.Malop = b.Malop "
                  "where b.lanhb > 0 and isnull(c.ketthuc, 0) = 0 and not exists (select 1 from "
                  "udeNganh_HocPhan m where m.manganh = left(b.Malop, 5) and m.mahp = b.mahp) and " +
                      theirs.sql,
                  theirs.values))
    names_ += nameInClass(row.text(0), row.text(1));
}

bool FormerUnits::isRenewed(const QString& classCode, const QString& unit) const {
  return names_.contains(nameInClass(classCode, unit));
}

}  // namespace catalog
