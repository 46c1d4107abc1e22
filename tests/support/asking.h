#pragma once
#include "rules/common/database.h"

// Asking the school's database what a test has left in it.

/// The first value that a statement gives.
inline QString one(const QString& select, const sql::Params& values = {}) {
  return db().value(select, values).text();
}

/// `from` is a table and what follows it: "udeLop where khoa = ?".
inline int count(const QString& from, const sql::Params& values = {}) {
  return int(db().value("select count(*) from " + from, values).integer());
}
