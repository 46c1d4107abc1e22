#pragma once
#include <unistd.h>

#include <cerrno>

/// What the disk answers when all that it took has to be on it: EIO of a stick that was pulled out, ENOSPC of
/// a share without room. 0: all is there. For one file of a program.
inline int diskFailure = 0;

extern "C" int fdatasync(int) {
  errno = diskFailure;
  return diskFailure ? -1 : 0;
}
