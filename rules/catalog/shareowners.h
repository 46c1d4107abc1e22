#pragma once
#include <QList>
#include <QString>
#include <functional>

namespace catalog {

/// Whose a share of a plan row is.
struct ShareOwner {
  qint64 planRow = 0;
  QString teacher;
  bool operator==(const ShareOwner&) const = default;
};

/// Gives the shares of these plan rows to those whom `next` names for their owners. Where two come together
/// they become one. It has every mark column of both, and of the hours of the one that came as many as the
/// course unit has left.
void handOverShares(const QList<qint64>& planRows, const std::function<ShareOwner(const ShareOwner&)>& next);

}  // namespace catalog
