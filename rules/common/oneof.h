#pragma once
#include "rules/common/condition.h"
#include "sql/connection.h"

/// "column in (?, ?)" for a short list that isn't empty; those that grow with the school go through
/// `sql::inLists`.
template <class T>
Condition oneOf(const QString& column, const QList<T>& values) {
  return {column + " in (" + sql::placeholders(values.size()) + ')',
          sql::Params(values.begin(), values.end())};
}
