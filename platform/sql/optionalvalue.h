#pragma once
#include <optional>

#include "sql/value.h"

namespace sql {

/// What is given, or Null.
template <class T>
Value orNull(const std::optional<T>& given) {
  return given ? Value(*given) : Value();
}

/// The number, or nothing for Null.
inline std::optional<double> numberIn(const Value& value) {
  return value.isNull() ? std::nullopt : std::optional(value.number());
}

}  // namespace sql
