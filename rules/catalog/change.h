#pragma once
#include "rules/common/database.h"
#include "sql/lock.h"

namespace catalog {

/// A transaction during which nobody else writes the school's units, majors, course units, curricula, classes
/// and groups, or the plans that rest on them. They share one lock because each is tested against the others:
/// a code must be free, what a row belongs to must still be there, what is deleted must be unused.
class Change : public sql::Transaction {
 public:
  Change() : sql::Transaction(db()) { const sql::Lock lock(db(), "plans"); }
};

}  // namespace catalog
