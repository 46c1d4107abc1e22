#pragma once
#include <QStringList>
#include <span>

namespace catalog {

/// A place that may hold a code, and the statement that counts it there, with one "?".
struct Use {
  const char* where;
  const char* count;
};

/// Where a code is used, in words such as "khung chương trình (2)"; empty when nowhere.
QStringList usesOf(const QString& code, std::span<const Use> places);

/// Marks of all majors that hold a code in this column.
qint64 countMarks(const char* column, const QString& code);

}  // namespace catalog
