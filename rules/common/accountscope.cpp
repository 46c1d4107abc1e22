#include "rules/common/accountscope.h"

#include "rules/common/codes.h"
#include "rules/common/currentuser.h"
#include "rules/common/session.h"

AccountScope::AccountScope(const QString& stored) : AccountScope(stored.split(',', Qt::SkipEmptyParts)) {}

AccountScope::AccountScope(const QStringList& codes) {
  for (const QString& code : codes)
    if (!code.trimmed().isEmpty()) codes_ += code.trimmed();
  if (codes_.contains(kWholeSchool)) codes_ = QStringList(kWholeSchool);
  for (const char* less : {kNone, kOwnTeaching})
    if (codes_.size() > 1) codes_.removeAll(less);
  for (const QString& code : std::as_const(codes_)) {
    if (code.size() == kUnitCode) units_ += code;
    if (code.size() == 4 && code.startsWith("20")) cohorts_ += code.right(2);
  }
}

AccountScope userScope() {
  return AccountScope(isAdministrator() ? AccountScope::kWholeSchool : gAccountRight);
}
