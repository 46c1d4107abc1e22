#pragma once
#include <QStringList>

#include "sql/connection.h"

// Rows of the mark tables that no window shows and no computation needs any more.

namespace upgrade {

/// What the clean-up finds in the mark tables, one line for each kind of row.
struct CleanupAccount {
  struct Line {
    QString what;
    qint64 rows = 0;
  };
  QList<Line> removed;
  qint64 corrected = 0;   ///< marks whose exam sitting did not fit their component
  QStringList untouched;  ///< tables that stay as they were, each with the reason

  qint64 removedRows() const;
  QString text() const;  ///< for the user, one line for each kind that was found
};

enum class Cleanup : bool { Trial, Real };
/// Each mark table is one transaction; after a failure the next one goes on. A trial takes all back, so it
/// counts exactly what a real run does.
CleanupAccount cleanMarkTables(sql::Connection& connection, Cleanup run);

}  // namespace upgrade
