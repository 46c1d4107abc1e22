#include "rules/common/persons/closedrecords.h"

#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/rights.h"

namespace {

bool staysOpen(const QString& reason) {
  constexpr double kOpen = 10;
  const Category* category = findCategory(reason);
  return category && category->weight == kOpen;
}

}  // namespace

bool isGraduation(const QString& reason) {
  return staysOpen(reason) || GetTieuThuc(reason).trimmed().startsWith("Tốt nghiệp", Qt::CaseInsensitive);
}

QStringList graduationReasons() {
  QStringList reasons;
  for (const Category& reason : categories("LD"))
    if (isGraduation(reason.code)) reasons += reason.code;
  return reasons;
}

bool isClosedRecord(bool archived, const QString& reason) { return archived && !staysOpen(reason); }

QSet<QString> closedRecords(const QStringList& students) {
  QSet<QString> closed;
  for (const sql::Row row :
       StudentRows(students, "select mahs, lydoluu from udeHoSoSV where luu = 1 and mahs %1"))
    if (isClosedRecord(true, row.text(1))) closed += row.text(0).trimmed();
  return closed;
}

QSet<QString> lockedRecords(const QStringList& students) {
  return passesLocks() ? QSet<QString>() : closedRecords(students);
}

void requireOpenRecords(const QStringList& students) {
  if (!lockedRecords(students).isEmpty()) throw Refusal(kRecordClosed);
}
