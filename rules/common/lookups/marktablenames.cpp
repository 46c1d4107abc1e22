#include "rules/common/lookups/marktablenames.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"

QString markTable(const QString& code) {
  const QString name = "udediem" + code.left(kMajorCode);
  return db().tableExists(name) ? db().table(name) : QString();
}

QString requireMarkTable(const QString& code, const char* refusal) {
  const QString table = markTable(code);
  if (table.isEmpty()) throw Refusal(refusal);
  return table;
}

std::map<QString, QStringList> byMajor(const QStringList& codes) {
  std::map<QString, QStringList> majors;
  for (const QString& code : codes) majors[code.left(kMajorCode)] += code;
  return majors;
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
