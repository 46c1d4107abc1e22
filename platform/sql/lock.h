#pragma once
#include "sql/connection.h"

namespace sql {

/// Makes other programs wait that want the same name, so that what an action reads is still true when it
/// writes. Taken inside a `Transaction`, before the reading, and held until the outermost one ends:
///
///     sql::Transaction transaction(db());
///     sql::Lock lock(db(), "marks " + major);
///
/// Taking a name again is harmless. Whoever needs several takes them in this order, or two programs wait for
/// each other: "study register", "plans", exams, "marks ...", "students ...", "settings". Those of one kind
/// are taken sorted. The tests end at another order. Throws `Error` outside a transaction, and when the
/// holder doesn't finish within a minute.
class Lock {
 public:
  Lock(Connection& connection, const QString& name);
};

}  // namespace sql
