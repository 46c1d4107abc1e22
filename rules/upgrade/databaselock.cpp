#include "rules/upgrade/databaselock.h"

#include <QFileInfo>
#include <stdexcept>

#include "sql/waiting.h"

namespace upgrade {
namespace {
constexpr int kPatience = 10 * 60 * 1000;
constexpr int kStale = 5000;  // of a file that names no program; whoever lives keeps his, however old it is
constexpr char kBusy[] = "Một máy khác đang nâng cấp dữ liệu. Hãy đăng nhập lại sau.";
}  // namespace

DatabaseLock::DatabaseLock(sql::Connection& connection) : connection_(connection) {
  if (connection.isEmbedded()) {
    const QString path = connection.login().database;
    if (!QFileInfo::exists(path)) return;  // in memory: nobody else sees it
    file_ = std::make_unique<QLockFile>(path + ".upgrade");
    file_->setStaleLockTime(kStale);
  }
  if (take(sql::kQuietMilliseconds)) return;
  if (sql::tellOfWaiting) sql::tellOfWaiting();
  if (!take(kPatience)) throw std::runtime_error(kBusy);
}

bool DatabaseLock::take(int patience) {
  if (file_) return file_->tryLock(patience);
  const sql::Value answer = connection_.value(
      "declare @answer int; exec @answer = sp_getapplock @Resource = 'Velmoran.upgrade', @LockMode = "
      "'Exclusive', @LockOwner = 'Session', @LockTimeout = ?; select @answer",
      {patience});
  return answer.integer() >= 0;
}

DatabaseLock::~DatabaseLock() {
  if (connection_.isEmbedded()) return;
  try {
    connection_.exec("exec sp_releaseapplock @Resource = 'Velmoran.upgrade', @LockOwner = 'Session'");
  } catch (const sql::Error& error) {
    qWarning("upgrade lock: %s", error.what());
  }
}

}  // namespace upgrade
