#include "sql/lock.h"

#include "sql/waiting.h"

namespace sql {
namespace {

constexpr int kPatienceMilliseconds = 60'000;

bool take(Connection& connection, const QString& name, int patience) {
  const Value answer = connection.value(
      "declare @answer int; exec @answer = sp_getapplock @Resource = ?, @LockMode = 'Exclusive', "
      "@LockOwner = 'Transaction', @LockTimeout = ?; select @answer",
      {name, patience});
  return !answer.isNull() && answer.integer() >= 0;
}

}  // namespace

Lock::Lock(Connection& connection, const QString& name) {
  if (!connection.inTransaction())
    throw Error(Error::Kind::Failed, QString("Khóa \"%1\" chỉ dùng được trong một giao dịch.").arg(name));
  if (tellOfLock) tellOfLock(connection, name);
  // A transaction on the file holds its one write lock from the start.
  if (connection.isEmbedded()) return;
  // The server tells names apart by case, which codes don't.
  const QString resource = "Velmoran." + name.trimmed().toLower();
  if (take(connection, resource, kQuietMilliseconds)) return;
  if (tellOfWaiting) tellOfWaiting();
  if (!take(connection, resource, kPatienceMilliseconds))
    throw Error(Error::Kind::Failed, "Một máy khác đang ghi cùng dữ liệu này. Hãy thử lại sau ít phút.");
}

}  // namespace sql
