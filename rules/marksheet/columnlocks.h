#pragma once
#include <QDateTime>
#include <map>

#include "rules/grades/entry/marklocks.h"
#include "rules/grades/formulas/markrow.h"

// Locking mark columns: one rule for the sheet's strip, the lock window and the plan.

namespace marksheet {

inline constexpr char kLockCommand[] = "ql_diem";

/// Whether the user may take a stored lock away.
bool mayUnlock();
/// Stores locks of classes and study groups within the user's scope. Whoever enters a sheet's marks may lock
/// its columns; opening one that is locked needs the edit right on the lock plan.
void saveLocks(const QList<grades::MarkLock>& locks, const QString& plan = {});

struct LockState {
  bool locked = false;
  QDateTime changed;
  QString account;
};
/// The stored locks of an owner's unit by column key; where teachers have their own, a locked one of any.
std::map<std::pair<QString, grades::Study>, LockState> DocKhoaCot(const QString& owner, const QString& unit);

struct LockableColumn {
  QString key, caption;
  /// As teachers' shares name it.
  QString name() const { return grades::testCoefficient(key) > 0 ? caption + key : key; }
  bool operator==(const LockableColumn&) const = default;
};
using OwnerAndUnit = std::pair<QString, QString>;
/// The components of the unit's formula, then the tests that the owner added.
std::map<OwnerAndUnit, QList<LockableColumn>> lockableColumns(const QList<OwnerAndUnit>& sheets);

}  // namespace marksheet
