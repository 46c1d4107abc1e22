#include <sys/resource.h>

#include <csignal>
#include <cstdio>
#include <thread>

#include "engines.h"
#include "sql/action.h"
#include "sql/lock.h"
#include "sql/rowbuffer.h"
#include "sql/waiting.h"
#include "system/clock.h"

using sql::Connection;
using sql::Params;
using sql::Transaction;
using sql::Value;

namespace {

constexpr int kRowsOfSave = 400;

/// The other process of `killedWhileSaving`: one save after the other, each in two halves and with a word to
/// the parent after each. It waits for an answer in the middle of the save `pauseAt`.
int saveUntilKilled(const QString& path, int pauseAt) {
  Connection connection({sql::kEmbeddedServer, path});
  for (int save = connection.value("select isnull(max(round), 0) from marks").integer() + 1;; ++save) {
    QList<Params> half;
    for (int i = 0; i < kRowsOfSave / 2; ++i) half << Params{save, QString(200, QChar('a' + i % 26))};
    Transaction transaction(connection);
    connection.execMany("insert into marks (round, note) values (?, ?)", half);
    std::printf("half %d\n", save);
    std::fflush(stdout);
    if (save == pauseAt) std::getchar();
    connection.execMany("insert into marks (round, note) values (?, ?)", half);
    transaction.commit();
    std::printf("saved %d\n", save);
    std::fflush(stdout);
  }
}

/// A server that goes away when told to.
struct Server {
  bool lost = false;
  int connections = 0;
  QStringList ran;
};

class LosableDriver final : public sql::Driver {
 public:
  explicit LosableDriver(Server& server) : server_(server) { ++server_.connections; }
  sql::Effect run(const sql::Command& command, sql::RowBuffer* result) override {
    server_.ran << command.sql;
    if (std::exchange(server_.lost, false)) throw sql::Error(sql::Error::Kind::ConnectionLost, "lost");
    if (result) {
      result->columns = std::make_shared<sql::ColumnNames>(QStringList{"x"});
      result->addInteger(server_.connections);
    }
    return {1, 0};
  }
  void begin() override { open_ = true; }
  void commit() override { open_ = false; }
  void rollback() override { open_ = false; }
  bool inTransaction() override { return open_; }
  QStringList tables() override { return {}; }
  QList<sql::ColumnInfo> columns(const QString&) override { return {}; }
  int schemaVersion() const override { return 0; }
  void forgetSchema() override {}
  void copyTo(const QString&) override {}

 private:
  Server& server_;
  bool open_ = false;
};

}  // namespace

/// What a connection promises to those who save a school's data with it.
class TestConnection : public QObject {
  Q_OBJECT

 private slots:
  void valuesComeBack_data() { engines::addAll(); }
  void valuesComeBack() {
    const engines::Database database;
    const auto connection = database.connect();
    database.makeTable(
        *connection, "vals",
        "ID int identity(1,1) primary key, ten nvarchar(50), ghichu ntext, tien bigint, diem float, "
        "dat bit, luc datetime, anh image");
    const QString longText = QString("Học kỳ \"1\" – 'năm'; ").repeated(1000);
    const QByteArray picture = QByteArray("\0\x01\xff'", 4).repeated(5000);
    const Params values{"Nguyễn Thị Ánh; {x}",
                        longText,
                        9'007'199'254'740'993,
                        7.95,
                        true,
                        QDateTime(QDate(2024, 2, 29), QTime(23, 59, 58)),
                        picture};
    const QString insert =
        "insert into vals (ten, ghichu, tien, diem, dat, luc, anh) values (?, ?, ?, ?, ?, ?, ?)";
    const qint64 id = connection->insert(insert, values);
    QCOMPARE(connection->insert("insert into vals (ten) values (?)", {nullptr}), id + 1);
    const auto row = connection->query("select * from vals where ID = ?", {id});
    for (int i = 0; i < values.size(); ++i)
      QVERIFY2(row.first()[i + 1] == values[i], qPrintable(row.columnNames()[i + 1]));
    QVERIFY(connection->value("select ten from vals where ID = ?", {id + 1}).isNull());
    QVERIFY(connection->value("select ten from vals where ID = 0").isNull());
  }

  /// What can't be taken back waits until all is stored.
  void workAfterTheCommit() {
    Connection connection({sql::kEmbeddedServer, ":memory:"});
    QStringList done;
    const auto later = [&](const QString& what) {
      connection.afterCommit([&, what] {
        done += what;
        const Transaction ownAction(connection);  // given up, it takes nothing with it
      });
    };
    later("at once");
    {
      Transaction outer(connection);
      {
        Transaction inner(connection);
        later("first");
        inner.commit();
      }
      later("second");
      QCOMPARE(done, QStringList("at once"));
      outer.commit();
    }
    QCOMPARE(done, (QStringList{"at once", "first", "second"}));
    {
      const Transaction givenUp(connection);
      later("never");
    }
    Transaction next(connection);
    next.commit();
    QCOMPARE(done.size(), 3);
  }

  /// An action asks once, but never writes or goes on with what may have changed meanwhile.
  void answersOfAnAction_data() { engines::addAll(); }
  void answersOfAnAction() {
    const engines::Database database;
    const auto connection = database.connect();
    database.makeTable(*connection, "settings", "name nvarchar(10) primary key, amount int");
    connection->exec("insert into settings values ('a', 1)");
    const auto read = [&] { return connection->value("select amount from settings").integer(); };
    const auto colleagueSets = [&](int amount) {
      std::thread([&] { database.connect()->exec("update settings set amount = ?", {amount}); }).join();
    };
    {
      const sql::Action action;
      QCOMPARE(read(), 1);
      colleagueSets(2);
      QCOMPARE(read(), 1);
      {
        Transaction transaction(*connection);
        QCOMPARE(read(), 2);
        transaction.commit();
      }
      connection->exec("update settings set amount = amount + 1");
      QCOMPARE(read(), 3);
      connection->execMany("update settings set amount = amount + ?", {{1}, {2}});
      QCOMPARE(read(), 6);
      {
        const Transaction givenUp(*connection);
        connection->exec("delete from settings");
        QCOMPARE(read(), 0);
      }
      QCOMPARE(read(), 6);
      colleagueSets(7);
      QTest::qWait(1);  // asks for events without waiting for them
      QCOMPARE(read(), 6);
      QEventLoop dialog;
      QTimer::singleShot(1, &dialog, &QEventLoop::quit);
      dialog.exec();
      QCOMPARE(read(), 7);
      colleagueSets(8);
    }
    const sql::Action next;
    QCOMPARE(read(), 8);
  }

  void transactions_data() { engines::addAll(); }
  void transactions() {
    const engines::Database database;
    const auto connection = database.connect();
    database.makeTable(*connection, "classes", "malop nvarchar(10) primary key");
    const auto count = [&] { return connection->value("select count(*) from classes").integer(); };
    const auto add = [&](const char* code) { connection->exec("insert into classes values (?)", {code}); };

    {
      const Transaction transaction(*connection);
      add("A");
    }
    QCOMPARE(count(), 0);

    {
      Transaction outer(*connection);
      add("A");
      {
        Transaction inner(*connection);
        add("B");
        inner.commit();
      }
      QVERIFY(connection->inTransaction());
      outer.commit();
    }
    QCOMPARE(count(), 2);

    {
      // A part that failed takes the whole with it, even if somebody swallowed its error.
      Transaction outer(*connection);
      add("C");
      EXPECT_ERROR(connection->execMany("insert into classes values (?)", {{"D"}, {"A"}}), Duplicate);
      EXPECT_ERROR(add("E"), Failed);
      EXPECT_ERROR(outer.commit(), Failed);
    }
    QCOMPARE(count(), 2);

    const qint64 before = connection->statementCount();
    connection->execMany("insert into classes values (?)", {{"E"}, {"F"}, {"G"}});
    QCOMPARE(connection->statementCount(), before + 1);
    QCOMPARE(count(), 5);
  }

  void aTripIsOneText() {
    const std::vector<sql::Command> commands{{"delete from a where x = ? and y = '?' -- why?", {1, "spare"}},
                                             {"insert into a values (?)", {2}, true}};
    const sql::Command script = sql::scriptOf(commands);
    QCOMPARE(script.params, Params({1, 2}));
    QCOMPARE(script.sql,
             "delete from a where x = ? and y = '?' -- why?\n;select @@rowcount, 0;\n"
             "insert into a values (?)\n;select @@rowcount, cast(scope_identity() as bigint);\n");
    const sql::Command lacking{"insert into a values (?, ?)", {2}};
    EXPECT_ERROR(sql::scriptOf({&lacking, 1}), Failed);
  }

  void nullsFitColumnsOfAnyType() {
    const sql::Command update = sql::withNullsWritten(
        {"update a set anh = ?, b = coalesce(?, ?), c = '?' where d = ?", {nullptr, nullptr, nullptr, 4}});
    QCOMPARE(update.sql, "update a set anh = null, b = coalesce(?, ?), c = '?' where d = ?");
    QCOMPARE(update.params, Params({nullptr, nullptr, 4}));

    const QString insert = "insert into a (b, anh) values (?, ?)";
    const sql::Command script =
        sql::scriptOf(std::vector<sql::Command>{{insert, {1, nullptr}}, {insert, {nullptr, 2}}});
    QVERIFY(script.sql.contains("values (?, null)") && script.sql.contains("values (null, ?)"));
    QCOMPARE(script.params, Params({1, 2}));
  }

  void lostConnections() {
    Server server;
    Connection connection({"server"},
                          [&](const sql::Login&) { return std::make_unique<LosableDriver>(server); });
    server.lost = true;
    QCOMPARE(connection.value("select x").integer(), 2);

    // A write may have arrived before the connection went, so it isn't sent twice.
    server.lost = true;
    server.ran.clear();
    EXPECT_ERROR(connection.exec("insert into a values (1)"), ConnectionLost);
    QCOMPARE(server.ran.size(), 1);
    QCOMPARE(connection.value("select x").integer(), 3);

    {
      Transaction transaction(connection);
      connection.exec("insert into a values (1)");
      server.lost = true;
      EXPECT_ERROR(connection.query("select x"), ConnectionLost);
      EXPECT_ERROR(connection.exec("insert into a values (2)"), ConnectionLost);
      EXPECT_ERROR(transaction.commit(), ConnectionLost);
      QCOMPARE(server.connections, 3);
    }
    QCOMPARE(connection.value("select x").integer(), 4);
  }

  void schema_data() { engines::addAll(); }
  void schema() {
    const engines::Database database;
    const auto connection = database.connect();
    database.makeTable(*connection, "udeTieuthuc2",
                       "ID int identity(1,1) primary key, ma nvarchar(7) not null");
    QVERIFY(connection->tableExists("UDETIEUTHUC2"));
    const auto columns = connection->columns("udetieuthuc2");
    QCOMPARE(columns.size(), 2);
    QVERIFY(columns[0].identity && columns[0].key && !columns[1].nullable);
    QCOMPARE(columns[1].type, "nvarchar");
    QCOMPARE(columns[1].length, 7);
    QCOMPARE(connection->table("udeTieuthuc2"), "[udeTieuthuc2]");
    EXPECT_ERROR(connection->table("udeTieuthuc2] where 1 = 1 --"), Failed);
    EXPECT_ERROR(connection->column("udeTieuthuc2", "ma = ma"), Failed);
    connection->exec("alter table udeTieuthuc2 add ten nvarchar(255)");
    QCOMPARE(connection->column("udeTieuthuc2", "ten"), "[ten]");
    connection->exec("drop table udeTieuthuc2");
    QVERIFY(!connection->tableExists("udeTieuthuc2"));
    {
      const Transaction takenBack(*connection);
      connection->exec("create table udeTieuthuc2 (ma int)");
      QCOMPARE(connection->columns("udeTieuthuc2").size(), 1);
    }
    QVERIFY(!connection->tableExists("udeTieuthuc2"));
    QVERIFY(connection->columns("udeTieuthuc2").isEmpty());
  }

  void theFileLivesOnTheProgramsDay() {
    const auto back = qScopeGuard([today = sys::today()] { sys::setToday(today); });
    sys::setToday({2001, 2, 3});
    QCOMPARE(Connection({sql::kEmbeddedServer, ":memory:"}).value("select getdate()").date(),
             QDate(2001, 2, 3));
  }

  void severalProgramsWrite_data() { engines::addAll(); }
  void severalProgramsWrite() {
    const engines::Database database;
    const auto connection = database.connect();
    EXPECT_ERROR(sql::Lock(*connection, "counter"), Failed);
    database.makeTable(*connection, "counter", "n int");
    connection->exec("insert into counter values (0)");
    std::atomic<int> failures = 0;
    std::vector<std::unique_ptr<QThread>> programs;
    for (int i = 0; i < 4; ++i) {
      programs.emplace_back(QThread::create([&] {
        try {
          const auto own = database.connect();
          for (int save = 0; save < 50; ++save) {
            Transaction transaction(*own);
            const sql::Lock lock(*own, "counter");
            const qint64 n = own->value("select n from counter").integer();
            own->exec("update counter set n = ?", {n + 1});
            transaction.commit();
          }
        } catch (const sql::Error& error) {
          qWarning("%s", error.what());
          ++failures;
        }
      }));
      programs.back()->start();
    }
    for (const auto& program : programs) program->wait();
    QCOMPARE(failures, 0);
    QCOMPARE(connection->value("select n from counter").integer(), 200);
  }

  void killedWhileSaving() {
    const engines::Database database{QString()};
    database.connect()->exec(
        "create table marks (ID int identity(1,1) primary key, round int, note nvarchar(250))");
    int saved = 0;
    // First in the middle of a save for certain, then wherever it happens to be.
    for (int run = 0; run < 8; ++run) {
      QProcess program;
      const int pauseAt = run == 0 ? 3 : -1;
      program.start(QCoreApplication::applicationFilePath(),
                    {"save", database.path(), QString::number(pauseAt)});
      QVERIFY(program.waitForStarted());
      const int last = run == 0 ? pauseAt : saved + 2;
      QByteArray said;
      while (!said.contains("half " + QByteArray::number(last) + '\n')) {
        QVERIFY2(program.waitForReadyRead(20'000), program.readAllStandardError());
        said += program.readAllStandardOutput();
      }
      QThread::usleep(run * 700);
      program.kill();
      program.waitForFinished();
      said += program.readAllStandardOutput();
      for (const QByteArray& line : said.split('\n'))
        if (line.startsWith("saved ")) saved = line.sliced(6).toInt();

      const auto connection = database.connect();
      const auto saves =
          connection->query("select round, count(*) as n from marks group by round order by round");
      QVERIFY2(saves.rowCount() >= saved, "a committed save is gone");
      if (pauseAt > 0) QCOMPARE(saves.rowCount(), pauseAt - 1);
      for (const sql::Row save : saves) QCOMPARE(save.integer("n"), kRowsOfSave);
      saved = saves.rowCount();
    }
  }

  /// Somebody restores a backup while others work: what they save from now on must be in it.
  void followsAReplacedFile() {
    const engines::Database database{QString()};
    const auto connection = database.connect();
    connection->exec("create table a (x int)");
    connection->copyTo(database.path() + ".backup");
    const auto replace = [&] {
      for (const char* part : {"", "-wal", "-shm"})
        QFile::rename(database.path() + part, database.path() + ".old" + part);
      QFile::copy(database.path() + ".backup", database.path());
    };
    replace();
    connection->exec("insert into a values (1)");
    QCOMPARE(database.connect()->value("select count(*) from a").integer(), 1);

    for (const char* part : {"", "-wal", "-shm"}) QFile::remove(database.path() + ".old" + part);
    Transaction transaction(*connection);
    connection->exec("insert into a values (2)");
    replace();
    EXPECT_ERROR(transaction.commit(), ConnectionLost);
  }

  void waitsOnceForABusyWriter() {
    const engines::Database database{QString()};
    const auto connection = database.connect(), other = database.connect();
    connection->exec("create table a (x int)");
    Transaction writing(*other);
    static int told = 0;
    sql::tellOfWaiting = [] { ++told; };
    const QScopedValueRollback patience(sql::busyMilliseconds, 2000);
    const auto reset = qScopeGuard([] { sql::tellOfWaiting = nullptr; });
    EXPECT_ERROR(connection->exec("insert into a values (1)"), Failed);
    QVERIFY(told > 0);
    told = 0;
    EXPECT_ERROR(connection->exec("insert into a values (1)"), Failed);
    QCOMPARE(told, 0);  // it gave up before anybody had to hear of it
  }

  void copies() {
    const engines::Database database{QString()};
    const auto connection = database.connect();
    connection->exec("create table a (x int)");
    connection->exec("insert into a values (1)");
    const QString copy = database.path() + ".copy";
    connection->copyTo(copy);
    connection->exec("insert into a values (2)");
    connection->copyTo(copy);
    QCOMPARE(Connection({sql::kEmbeddedServer, copy}).value("select count(*) from a").integer(), 2);

    const auto memory = Connection::memoryCopyOf(copy), second = Connection::memoryCopyOf(copy);
    memory->exec("delete from a");
    QCOMPARE(second->value("select count(*) from a").integer(), 2);
    EXPECT_ERROR(connection->copyTo(database.path() + "/no/such/folder"), Failed);
  }

  /// Every trouble with a file or a server is told in words, and the program can go on.
  void trouble() {
    const engines::Database database{QString()};
    const auto fails = [](const sql::Login& login, const char* words) {
      try {
        Connection(login).value("select count(*) from a");
      } catch (const sql::Error& error) {
        return error.message().contains(words) ? QString() : error.message();
      }
      return QString("no error");
    };
    QCOMPARE(fails({sql::kEmbeddedServer, database.path() + "x"}, "Không có tệp dữ liệu"), "");
    QVERIFY(!QFile::exists(database.path() + "x"));
    QCOMPARE(fails({"127.0.0.1,1", "school", "sa", "secret"}, "máy chủ"), "");

    const auto connection = database.connect();
    connection->exec("create table a (x int, note nvarchar(4000))");
    connection->exec("insert into a values (1, 'x')");
    const QList<Params> much(500, {1, QString(4000, 'x')});
    std::signal(SIGXFSZ, SIG_IGN);
    const auto withoutRoom = [](const auto& work) {
      rlimit limit{};
      getrlimit(RLIMIT_FSIZE, &limit);
      const rlimit small{300'000, limit.rlim_max};
      setrlimit(RLIMIT_FSIZE, &small);
      const auto reset = qScopeGuard([&] { setrlimit(RLIMIT_FSIZE, &limit); });
      try {
        work();
      } catch (const sql::Error& error) {
        return error.message();
      }
      return QString("no error");
    };
    const QString message = withoutRoom([&] { connection->execMany("insert into a values (?, ?)", much); });
    QVERIFY2(message.contains("ổ đĩa", Qt::CaseInsensitive), qPrintable(message));
    QCOMPARE(connection->value("select count(*) from a").integer(), 1);
    connection->execMany("insert into a values (?, ?)", much);

    // Half a backup would take the room that everybody else needs.
    const QString backup = database.path() + ".backup";
    QVERIFY(withoutRoom([&] { connection->copyTo(backup); }) != "no error");
    QCOMPARE(QDir(QFileInfo(backup).path()).entryList({"*.backup*"}), QStringList());

    const QString damaged = database.path() + ".copy";
    connection->copyTo(damaged);
    QFile file(damaged);
    QVERIFY(file.open(QIODevice::ReadWrite));
    file.seek(4096);
    file.write(QByteArray(int(file.size()) - 4096, 'x'));
    file.flush();
    QCOMPARE(fails({sql::kEmbeddedServer, damaged}, "hỏng"), "");
    file.seek(0);
    file.write(QByteArray(4096, 'x'));
    file.close();
    QCOMPARE(fails({sql::kEmbeddedServer, damaged}, "hỏng"), "");
  }
};

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  if (argc == 4 && QByteArray(argv[1]) == "save") return saveUntilKilled(argv[2], std::atoi(argv[3]));
  TestConnection test;
  return QTest::qExec(&test, argc, argv);
}
#include "tst_connection.moc"
