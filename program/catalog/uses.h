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

}  // namespace catalog
