#include "tests/support/smallschool.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QLockFile>
#include <QScopedValueRollback>
#include <filesystem>

#include "data/school/school.h"
#include "rules/common/currentuser.h"
#include "rules/common/database.h"
#include "sql/waiting.h"
#include "system/clock.h"
#include "tests/support/lockorder.h"
#include "tests/support/schoolfile.h"

namespace {

/// After this time without a program that asked for it, an outdated school is of no use. A bench still works
/// with its own when the next build's tests begin.
constexpr int kSecondsKept = 2 * 3600;

/// Named after the libraries that it was made with.
QString fileName(const QDir& build, const QString& stem) {
  qint64 newest = 0;
  for (const QFileInfo& library : QDir(build.filePath("lib")).entryInfoList({"libvelmoran-*.so"}))
    if (!library.fileName().contains("-windows"))
      newest = std::max(newest, library.lastModified().toMSecsSinceEpoch());
  return build.filePath(QString("%1-%2.db").arg(stem).arg(newest));
}

void make(const QString& path, int students) {
  const QScopedValueRollback unwatched(sql::tellOfLock, {});  // nobody else works in it yet
  sql::Connection connection({.server = sql::kEmbeddedServer, .database = ":memory:"});
  school::createEmpty(connection);
  school::fillSample(connection, students);
  connection.copyTo(path);
}

void removeOutdated(const QDir& build, const QString& stem) {
  const QDateTime unused = QDateTime::currentDateTime().addSecs(-kSecondsKept);
  for (const QFileInfo& file : build.entryInfoList({stem + "-*"}))
    if (file.lastModified() < unused) QFile::remove(file.filePath());
}

}  // namespace

QString schoolFile(int students) {
  sys::setToday(kSmallSchoolDay);
  const QDir build(QCoreApplication::applicationDirPath() + "/..");
  const QString stem = QString("school%1").arg(students);
  const QString path = fileName(build, stem);
  if (QFileInfo::exists(path)) {
    std::filesystem::last_write_time(path.toStdString(), std::filesystem::file_time_type::clock::now());
    return path;
  }
  // Many test programs may start at once: the first makes the file, the others wait for it.
  QLockFile lock(build.filePath(stem + ".lock"));
  lock.setStaleLockTime(0);  // a large school takes longer than Qt would wait
  lock.lock();
  if (!QFileInfo::exists(path)) {
    removeOutdated(build, stem);
    make(path, students);
  }
  return path;
}

std::unique_ptr<sql::Connection> smallSchool() {
  sys::setToday(kSmallSchoolDay);
  static const QString path = schoolFile(400);
  watchLockOrder();
  return sql::Connection::memoryCopyOf(path);
}

sql::Connection& useSmallSchool() {
  useConnection(smallSchool());
  logInAs("ADMIN");
  return db();
}

void logInAs(const QString& account) {
  const sql::Recordset staff = accountRecord(account);
  if (staff.isEmpty()) throw std::runtime_error("no account " + account.toStdString());
  setCurrentUser(staff.first());
}
