#pragma once
#include <QStringList>
#include <functional>

#include "sql/connection.h"

/// Brings an existing school database to what this release expects, in place. Each step leaves a marker in
/// `udeConfig` and runs once; step and marker are one transaction. One login at a time upgrades, the others
/// wait for it.
namespace upgrade {

struct Result {
  QStringList done;      ///< markers of the steps that ran
  QStringList failures;  ///< "marker: what went wrong"; those steps are tried again at the next login
  bool waitsForAgreement = false;  ///< a step would change stored marks, which nobody has agreed to yet
};

/// Costs two statements when there is nothing to do. `mayConvertMarks` asks the administrator before stored
/// marks are changed, while others go on working; a No leaves those steps for the next time. Throws only when
/// the markers cannot be read or another login holds the upgrade for too long. What fails in a step is kept
/// with its marker and told once in the audit trail.
Result run(sql::Connection& connection, const std::function<bool()>& mayConvertMarks);

/// For a new school, which needs none of the steps.
void markAllDone(sql::Connection& connection);

/// Every step's marker.
QStringList markers();

}  // namespace upgrade
