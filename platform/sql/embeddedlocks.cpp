#include "sql/embeddedlocks.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdarg>
#include <map>
#include <memory>
#include <mutex>

namespace sql {
namespace {

using Fcntl = int (*)(int, int, ...);
using Close = int (*)(int);
Fcntl systemFcntl = nullptr;
Close systemClose = nullptr;

/// Keeps all locks of this program on one file. Its connections share them, and one may give back what
/// another took, so a single descriptor must do both.
class Keeper {
 public:
  Keeper(int file, const struct stat& status)
      : status_(status), descriptor_(fcntl(file, F_DUPFD_CLOEXEC, STDERR_FILENO + 1)) {
    struct flock trial = {F_RDLCK, SEEK_SET, 0, 1, 0};  // of a byte that the engine never locks
    if (descriptor_ < 0 || systemFcntl(descriptor_, F_OFD_SETLK, &trial) == 0) return;
    close(descriptor_);
    descriptor_ = -1;
  }
  ~Keeper() {
    if (descriptor_ >= 0) close(descriptor_);
  }
  Keeper(const Keeper&) = delete;
  Keeper& operator=(const Keeper&) = delete;

  bool isFor(const struct stat& status) const {
    return status.st_dev == status_.st_dev && status.st_ino == status_.st_ino;
  }
  /// Below 0 where the file system knows only the locks of a process.
  int descriptor() const { return descriptor_; }

 private:
  struct stat status_;
  int descriptor_;
};

/// The keepers by the descriptors that the engine has open.
class Keepers {
 public:
  /// Never destroyed, since connections may be closed after all else.
  static Keepers& all() {
    static Keepers& keepers = *new Keepers;
    return keepers;
  }

  int descriptorFor(int file) {
    const std::lock_guard guard(mutex_);
    std::shared_ptr<Keeper>& keeper = keepers_[file];
    if (!keeper) keeper = find(file);
    return keeper->descriptor();
  }

  void forget(int file) {
    const std::lock_guard guard(mutex_);
    keepers_.erase(file);
  }

 private:
  std::shared_ptr<Keeper> find(int file) const {
    struct stat status = {};
    fstat(file, &status);
    for (const auto& [other, keeper] : keepers_)
      if (keeper && keeper->isFor(status)) return keeper;
    return std::make_shared<Keeper>(file, status);
  }

  std::mutex mutex_;
  std::map<int, std::shared_ptr<Keeper>> keepers_;
};

int fcntlByFile(int file, int command, ...) {
  va_list rest;
  va_start(rest, command);
  void* argument = va_arg(rest, void*);
  va_end(rest);
  const bool isLock = command == F_SETLK || command == F_GETLK;
  const int keeper = isLock ? Keepers::all().descriptorFor(file) : -1;
  if (keeper < 0) return systemFcntl(file, command, argument);
  auto* lock = static_cast<struct flock*>(argument);
  lock->l_pid = 0;  // as the system demands
  return systemFcntl(keeper, command == F_SETLK ? F_OFD_SETLK : F_OFD_GETLK, lock);
}

int closeFile(int file) {
  Keepers::all().forget(file);
  return systemClose(file);
}

}  // namespace

void keepLocksByFile() {
  sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
  systemFcntl = reinterpret_cast<Fcntl>(system->xGetSystemCall(system, "fcntl"));
  systemClose = reinterpret_cast<Close>(system->xGetSystemCall(system, "close"));
  system->xSetSystemCall(system, "fcntl", reinterpret_cast<sqlite3_syscall_ptr>(fcntlByFile));
  system->xSetSystemCall(system, "close", reinterpret_cast<sqlite3_syscall_ptr>(closeFile));
}

}  // namespace sql
