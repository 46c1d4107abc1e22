#include <fcntl.h>
#include <sqlite3.h>

#include <cstdarg>
#include <thread>

#include "engines.h"
#include "sql/waiting.h"

using sql::Connection;
using sql::Transaction;

namespace {

/// Still open when the program ends.
std::unique_ptr<Connection> lastConnection;

/// Another program on the file: two threads count on, each in transactions of its own.
int countOn(const QString& path, int times) {
  sql::busyMilliseconds = 60'000;
  lastConnection = std::make_unique<Connection>(sql::Login{sql::kEmbeddedServer, path});
  std::atomic<int> failures = 0;
  const auto count = [&] {
    try {
      Connection own(lastConnection->login());
      for (int i = 0; i < times; ++i) {
        Transaction transaction(own);
        const qint64 last = own.value("select max(n) from counted").integer();
        own.exec("insert into counted values (?)", {last + 1});
        transaction.commit();
      }
    } catch (const sql::Error& error) {
      qWarning("%s", error.what());
      ++failures;
    }
  };
  std::thread second(count);
  count();
  second.join();
  return failures;
}

using SystemFcntl = int (*)(int, int, ...);
SystemFcntl systemFcntl = nullptr;

/// As on a file system that knows only the locks of a process.
int refuseLocksOfFiles(int file, int command, ...) {
  if (command == F_OFD_SETLK || command == F_OFD_GETLK) {
    errno = EINVAL;
    return -1;
  }
  va_list rest;
  va_start(rest, command);
  void* argument = va_arg(rest, void*);
  va_end(rest);
  return systemFcntl(file, command, argument);
}

}  // namespace

/// Several programs of one machine at work on one file.
class TestPrograms : public QObject {
  Q_OBJECT

 private:
  engines::Database database_{QString()};

  std::unique_ptr<QProcess> start(const char* locks, int times) const {
    auto program = std::make_unique<QProcess>();
    program->setProcessChannelMode(QProcess::ForwardedErrorChannel);
    program->start(QCoreApplication::applicationFilePath(),
                   {locks, database_.path(), QString::number(times)});
    return program;
  }
  static int failuresOf(QProcess& program) {
    if (!program.waitForFinished(60'000) || program.exitStatus() != QProcess::NormalExit) return -1;
    return program.exitCode();
  }

  /// What a file box does to find the types of files.
  void lookIntoEachFile() const {
    for (const QFileInfo& info : QFileInfo(database_.path()).dir().entryInfoList(QDir::Files)) {
      QFile file(info.filePath());
      QVERIFY(file.open(QIODevice::ReadOnly));
      file.read(16);
    }
  }

  static void addKindsOfLocks() {
    QTest::addColumn<QByteArray>("locks");
    QTest::newRow("the same locks") << QByteArray("file");
    QTest::newRow("ordinary locks") << QByteArray("process");
  }

 private slots:
  void init() {
    const auto connection = database_.connect();
    database_.makeTable(*connection, "counted", "n int primary key");
    connection->exec("insert into counted values (0)");
  }

  void savesAfterAFileBox_data() { addKindsOfLocks(); }
  void savesAfterAFileBox() {
    QFETCH(const QByteArray, locks);
    auto connection = database_.connect();
    for (int round = 1; round <= 3; ++round) {
      lookIntoEachFile();
      QCOMPARE(failuresOf(*start(locks, 1)), 0);
      connection->exec("insert into counted select max(n) + 1 from counted");
      QCOMPARE(connection->value("select max(n) from counted").integer(), round * 3);
    }
  }

  void aSaveIsWhole() {
    const auto connection = database_.connect();
    Transaction saving(*connection);
    connection->exec("insert into counted values (1)");
    lookIntoEachFile();
    const auto other = start("file", 1);
    QVERIFY2(!other->waitForFinished(500), "another program writes in the middle of it");
    connection->exec("insert into counted values (2)");
    saving.commit();
    QCOMPARE(failuresOf(*other), 0);
    QCOMPARE(connection->value("select max(n) from counted").integer(), 4);
  }

  void severalProgramsWrite() {
    std::vector<std::unique_ptr<QProcess>> programs;
    for (const char* locks : {"file", "process", "file", "process"}) programs.push_back(start(locks, 50));
    for (const auto& program : programs) QCOMPARE(failuresOf(*program), 0);
    auto connection = database_.connect(), last = database_.connect();
    QCOMPARE(connection->value("select max(n) from counted").integer(), 400);
    connection.reset();
    last.reset();
    QVERIFY2(!QFile::exists(database_.path() + "-wal"), "the last one doesn't know that it is the last");
  }
};

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  if (argc == 4 && QFile::exists(argv[2])) {
    if (QByteArray(argv[1]) == "process") {
      sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
      systemFcntl = reinterpret_cast<SystemFcntl>(system->xGetSystemCall(system, "fcntl"));
      system->xSetSystemCall(system, "fcntl", reinterpret_cast<sqlite3_syscall_ptr>(refuseLocksOfFiles));
    }
    return countOn(argv[2], std::atoi(argv[3]));
  }
  TestPrograms test;
  return QTest::qExec(&test, argc, argv);
}
#include "tst_programs.moc"
