#pragma once
#include "sql/tsqlwriter.h"

namespace sql::tsql {

/// Writes one call of a function: the server's own, an aggregate, or one of the school's.
class Calls {
 public:
  Calls(Writer& writer, const Expr& call) : writer_(writer), call_(call) {}
  Written write();

 private:
  Written arg(size_t index) { return writer_.value(*call_.args[index]); }
  [[noreturn]] void fail(const QString& why) const { writer_.source_.fail(call_.at, why); }

  std::optional<Written> aggregate();
  std::optional<Written> special();
  std::optional<Written> listed();
  Written routine();
  Written part(bool fromLeft);
  Written middle();
  Written firstKnown();
  Written objectId();
  QString window();

  Writer& writer_;
  const Expr& call_;
};

}  // namespace sql::tsql
