#pragma once
#include <QHash>
#include <optional>
#include <vector>

#include "sql/recordset.h"

namespace records {

/// The whole records of some staff, read at once, however many they are: every column of `udeHosoGV` but the
/// passwords and the photo (photos.h). `fieldText` (fieldkinds.h) tells what a field shows.
class StaffRecords {
 public:
  explicit StaffRecords(const QStringList& codes);

  /// Nothing for a code without a record. Good as long as this object is.
  std::optional<sql::Row> find(const QString& code) const;

 private:
  std::vector<sql::Recordset> read_;
  QHash<QString, std::pair<size_t, int>> places_;
};

}  // namespace records
