#pragma once
#include <span>
#include <vector>

#include "sql/connection.h"

// Many statements in one round trip. They travel as one text and run one after the other, so each does what
// it would do alone, whatever its form.

namespace sql {

/// What a server takes in one call, beside the two that carry the text.
inline constexpr int kMostParams = 2098;

/// A statement with its values.
struct Command {
  QString sql;
  Params params;
  bool givesIdentity = false;  ///< an INSERT whose new row's number is wanted
};

/// The commands in their order, in portions that one trip can carry.
std::vector<std::span<const Command>> tripsOf(std::span<const Command> commands);

/// A bound Null reaches a server as a text, which binary columns refuse. So a Null that is a whole value goes
/// into the statement itself.
Command withNullsWritten(const Command& command);

/// One trip as one text, with its Nulls written. It answers with a row for each command: the rows it touched
/// and the identity it made.
Command scriptOf(std::span<const Command> trip);

}  // namespace sql
