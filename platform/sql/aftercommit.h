#pragma once
#include <functional>

#include "sql/connection.h"

namespace sql {

/// Does a piece of work once the connection's outermost transaction is stored; at once when none is open, and
/// never when it is given up. For what can't be taken back: files, and other databases. What it does is an
/// action of its own and keeps its failures to itself, since the stored one stands.
void afterCommit(Connection& connection, std::function<void()> work);

}  // namespace sql
