#include "rules/common/lookups/marktablenames.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"

QString markTable(const QString& code) {
  const QString name = "udediem" + code.left(kMajorCode);
  return db().tableExists(name) ? db().table(name) : QString();
}

Condition marksOfUnit(const QString& unit) {
  if (const QString subject = unit.mid(2); unit.startsWith(u"TN"))
    return {"(mahp = 'TN' and maheso like ? or mahp like ?)", {"T_" + subject, "L_" + subject}};
  return {"(mahp = ? or (mahp like 'LAN_' and right(maheso, 7) = ?))", {unit, unit}};
}

QStringList markTables() {
  static const QRegularExpression ofMajor("^udediem\\d\\w{4}$", QRegularExpression::CaseInsensitiveOption);
  return db().tables().filter(ofMajor);
}
