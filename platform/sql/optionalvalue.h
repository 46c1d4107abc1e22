#pragma once
#include <optional>

#include "sql/value.h"

namespace sql {

template <class T>
Value orNull(const std::optional<T>& given) {
  return given ? Value(*given) : Value();
}

}  // namespace sql
