#pragma once
#include <QString>

namespace sql {

class Connection;

/// Called before each round trip, in its thread, so that the user can see a long action go on.
inline void (*tellOfStatement)() = nullptr;
/// Called while a statement waits for another program to finish writing, so that the user can be told why
/// nothing moves: on a server once, on the embedded file again and again. In the thread of that statement.
inline void (*tellOfWaiting)() = nullptr;
/// Called for each name that is locked (lock.h), on the file too. Tests watch the order.
inline void (*tellOfLock)(const Connection& connection, const QString& name) = nullptr;
inline constexpr int kQuietMilliseconds = 500;  ///< of a wait that nobody has to hear of
/// How long it waits on the embedded file before it fails.
inline int busyMilliseconds = 10'000;

/// How long a server may take over a statement before the line counts as broken. 0 is for ever, as backups
/// need.
inline thread_local int answerSeconds = 120;
inline constexpr int kFewSeconds = 3;
/// Set while the program asks something by itself, such as for notices. That may not keep its user waiting:
/// it gets a few seconds, and leaves a broken line to rest until the user's own work opens it anew.
inline thread_local bool isUnasked = false;

}  // namespace sql
