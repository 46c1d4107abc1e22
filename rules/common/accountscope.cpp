#include "rules/common/accountscope.h"

#include "rules/common/codes.h"
#include "rules/common/currentuser.h"
#include "rules/common/session.h"

AccountScope::AccountScope(const QString& stored) : codes_(stored.trimmed().split(',', Qt::SkipEmptyParts)) {
  for (QString& code : codes_) {
    code = code.trimmed();
    if (code.size() == kUnitCode) units_ += code;
    if (code.size() == 4 && code.startsWith("20")) cohorts_ += code.right(2);
  }
}

AccountScope userScope() {
  return AccountScope(isAdministrator() ? AccountScope::kWholeSchool : gAccountRight);
}
