#pragma once
#include <QSet>
#include <QString>

namespace catalog {

/// What classes study though their curriculum has it no longer. A unit of the same name is the renewed one,
/// and not for them.
class FormerUnits {
 public:
  /// Of the classes whose codes begin so.
  explicit FormerUnits(const QString& classes = {});
  bool isRenewed(const QString& classCode, const QString& unit) const;

 private:
  QSet<QString> names_;
};

}  // namespace catalog
