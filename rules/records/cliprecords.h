#pragma once
#include <QStringList>

#include "sql/value.h"

namespace records {

struct ClipRecord {
  QString code, className;
  QList<sql::Value> values;
};
/// People of the program clipboard with these fields of their records, in the order of the codes. Codes
/// without a record are left out.
QList<ClipRecord> clipRecords(const QString& table, const QStringList& codes, const QStringList& fields);

}  // namespace records
