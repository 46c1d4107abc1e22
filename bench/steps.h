#pragma once
#include <sqlite3.h>

#include "bench/watchedschool.h"

namespace bench {

/// Counts the steps of SQLite's machine from now on, in every file that is opened later. The count is the
/// same on any machine and under any load.
inline void countSteps() {
  const auto watch = [](sqlite3* database, char** /*error*/, const sqlite3_api_routines* /*api*/) {
    const auto note = [](unsigned /*event*/, void* /*context*/, void* statement, void* /*time*/) {
      stepsSoFar += sqlite3_stmt_status(static_cast<sqlite3_stmt*>(statement), SQLITE_STMTSTATUS_VM_STEP, 1);
      return 0;
    };
    return sqlite3_trace_v2(database, SQLITE_TRACE_PROFILE, note, nullptr);
  };
  int (*const entry)(sqlite3*, char**, const sqlite3_api_routines*) = watch;
  sqlite3_auto_extension(reinterpret_cast<void (*)()>(entry));
}

}  // namespace bench
