#pragma once
#include <QLockFile>
#include <memory>

#include "sql/connection.h"

namespace upgrade {

/// Held by one program at a time for a whole database. It ends with the object, with the connection and with
/// a killed program. Waits for the holder, and says so; throws after ten minutes.
class DatabaseLock {
 public:
  explicit DatabaseLock(sql::Connection& connection);
  ~DatabaseLock();
  DatabaseLock(const DatabaseLock&) = delete;
  DatabaseLock& operator=(const DatabaseLock&) = delete;

 private:
  bool take(int patience);

  sql::Connection& connection_;
  std::unique_ptr<QLockFile> file_;  ///< of an embedded database
};

}  // namespace upgrade
