#pragma once
#include <QStringList>

namespace records {

struct ClipRecord {
  QString code, className;
  QStringList values;  ///< as stored
};
/// People of the program clipboard with these fields of their records, in the order of the codes. Codes
/// without a record are left out.
QList<ClipRecord> clipRecords(const QString& table, const QStringList& codes, const QStringList& fields);

}  // namespace records
