#pragma once
#include <QtGlobal>
#include <utility>

/// Notices that something may have been stored: by this program, or by others, who leave rows in the audit
/// trail.
class StoredNews {
 public:
  /// Whether there was anything since it was asked before; so there is when it is asked first.
  bool any();

 private:
  qint64 first_ = -1;                       ///< the rows behind this one are counted
  std::pair<qint64, qint64> seen_{-1, -1};  ///< this program's last write, and the others' rows
};
