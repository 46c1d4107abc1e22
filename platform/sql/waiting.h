#pragma once

namespace sql {

/// Called before each round trip, in its thread, so that the user can see a long action go on.
inline void (*tellOfStatement)() = nullptr;
/// Called again and again while a statement waits for another program to finish writing into the embedded
/// file, so that the user can be told why nothing moves. In the thread of that statement.
inline void (*tellOfWaiting)() = nullptr;
/// How long it waits before it fails.
inline int busyMilliseconds = 10'000;

}  // namespace sql
