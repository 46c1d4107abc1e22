#pragma once
#include "sql/connection.h"

/// While it lives, `db()` is this connection and the user is the administrator, so that whoever makes a
/// school can use the program's rules on it.
class BorrowedConnection {
 public:
  explicit BorrowedConnection(sql::Connection& connection);
  ~BorrowedConnection();
  BorrowedConnection(const BorrowedConnection&) = delete;

 private:
  sql::Connection* before_;
  int user_;
  bool wasAdmin_;
  QString scope_;
};
