#include "bench/filedriver.h"
#include "engines.h"
#include "sql/lock.h"
#include "sql/waiting.h"
#include "tdsserver.h"

using sql::Connection;
using sql::Params;
using sql::Transaction;
using Deed = TdsServer::Answer;

namespace {

sql::Login loginTo(const QString& host, const TdsServer& server) {
  return {QString("%1,%2").arg(host).arg(server.port()), "school", "sa", "secret"};
}

QString messageOf(const std::function<void()>& work) {
  try {
    work();
  } catch (const sql::Error& error) {
    return error.message();
  }
  return "no error";
}

/// What becomes of a line whose other end is an embedded file.
struct Line {
  enum Break : quint8 { None, BeforeTheCommit, AfterTheCommit } breaks = None;
  bool isAway = false;  ///< nobody can connect
  int locked = 0;       ///< how often a lock is refused
  int unsure = 0;       ///< how often it breaks when somebody looks for new rows
};

class LineDriver final : public bench::FileDriver {
 public:
  LineDriver(Line& line, const QString& path) : FileDriver({"embedded", path}), line_(line) {}

  sql::Effect run(const sql::Command& command, sql::RowBuffer* result) override {
    if (command.sql.contains("readcommittedlock") && line_.unsure-- > 0)
      throw sql::Error(sql::Error::Kind::ConnectionLost, "lost");
    if (!command.sql.contains("sp_getapplock")) return FileDriver::run(command, result);
    return FileDriver::run({line_.locked-- > 0 ? "select -1" : "select 0"}, result);
  }
  void commit() override {
    const Line::Break breaks = std::exchange(line_.breaks, Line::None);
    if (breaks != Line::BeforeTheCommit) FileDriver::commit();
    if (breaks != Line::None) throw sql::Error(sql::Error::Kind::ConnectionLost, "lost");
  }

 private:
  Line& line_;
};

}  // namespace

/// A server at the other end of a network: strangers who answer in its place, and lines that hang or break.
class TestServer : public QObject {
  Q_OBJECT

 private slots:
  /// Without encryption only this machine itself is sent a password.
  void passwordsTravelEncrypted() {
    TdsServer server([](const QString&) { return Deed{}; });
    QVERIFY(Connection(loginTo("127.0.0.1", server)).value("select 1").integer() == 1);
    QVERIFY(Connection(loginTo("localhost", server)).value("select 1").integer() == 1);
    QCOMPARE(server.logins(), 2);
    // Leads here, too, but by a name that could lead anywhere.
    const QString refusal = messageOf([&] { Connection(loginTo("0.0.0.0", server)); });
    QVERIFY2(refusal.contains("mã hóa"), qPrintable(refusal));

    QTemporaryDir folder;
    QFile settings(folder.filePath("freetds.conf"));
    QVERIFY(settings.open(QIODevice::WriteOnly));
    settings.write(
        "[global]\n\n [Velmoran]\n\thost = 127.0.0.1\n\tport = " + QByteArray::number(server.port()) + '\n');
    settings.close();
    qputenv("FREETDSCONF", settings.fileName().toUtf8());
    const QString described = messageOf([&] { Connection({"velmoran", "school", "sa", "secret"}); });
    qunsetenv("FREETDSCONF");
    QVERIFY2(described.contains("mã hóa"), qPrintable(described));  // so it was found
    QCOMPARE(server.logins(), 2);
  }

  /// The default instance of a server is named without a port.
  void plainNamesLeadToTheDefaultInstance() {
    TdsServer server([](const QString&) { return Deed{}; }, "127.0.0.33", 1433);
    if (server.port() == 0) QSKIP("port 1433 is taken");
    QCOMPARE(Connection({"127.0.0.33", "school", "sa", "secret"}).value("select 1").integer(), 1);
  }

  /// Whatever else in the program has set the user's comma by then.
  void decimalsKeepTheirFraction() {
    TdsServer server([](const QString&) { return Deed{Deed::Tenths, 75}; });
    Connection connection(loginTo("127.0.0.1", server));
    const QTemporaryDir locales;
    QFile withPoint("/usr/lib/locale/C.utf8/LC_NUMERIC"), withComma(locales.filePath("comma/LC_NUMERIC"));
    QVERIFY(QDir(locales.path()).mkdir("comma"));
    QVERIFY(withPoint.open(QIODevice::ReadOnly) && withComma.open(QIODevice::WriteOnly));
    withComma.write(withPoint.readAll().replace('.', ','));
    withComma.close();
    qputenv("LOCPATH", locales.path().toUtf8());
    QVERIFY(std::setlocale(LC_NUMERIC, "comma"));
    qunsetenv("LOCPATH");
    QCOMPARE(connection.value("select x").number(), 7.5);
  }

  void brokenLines() {
    QStringList asked;
    Deed::Deed trouble = Deed::Number;
    TdsServer server([&](const QString& sql) -> Deed {
      if (!sql.startsWith("select x") && !sql.startsWith("delete")) return {};
      asked += sql;
      return {std::exchange(trouble, Deed::Number), 1205};
    });
    Connection connection(loginTo("127.0.0.1", server));
    // A reading is given again; what writes may have arrived.
    for (const auto& [deed, words] :
         {std::pair(Deed::Fails, "Máy khác đang ghi cùng dữ liệu"), std::pair(Deed::Breaks, "Mất kết nối")}) {
      trouble = deed;
      QCOMPARE(connection.value("select x").integer(), 1205);
      trouble = deed;
      const QString message = messageOf([&] { connection.exec("delete from a"); });
      QVERIFY2(message.startsWith(words), qPrintable(message));
      QCOMPARE(std::exchange(asked, {}), QStringList({"select x", "select x", "delete from a"}));
    }
  }

  /// A line that hangs is given up in time, and what the program asks by itself leaves it to rest.
  void hangingLines() {
    std::atomic<bool> hangs = false;
    TdsServer server([&](const QString&) { return Deed{hangs ? Deed::Hangs : Deed::Number}; });
    Connection connection(loginTo("127.0.0.1", server));
    hangs = true;
    QElapsedTimer waited;
    waited.start();
    {
      const QScopedValueRollback unasked(sql::isUnasked, true);
      EXPECT_ERROR(connection.value("select 1"), ConnectionLost);
      QVERIFY(waited.restart() < 10'000);
      hangs = false;
      EXPECT_ERROR(connection.value("select 1"), ConnectionLost);
    }
    QCOMPARE(server.logins(), 1);
    QCOMPARE(connection.value("select 1").integer(), 1);

    hangs = true;
    const QScopedValueRollback limit(sql::answerSeconds, 1);
    waited.restart();
    EXPECT_ERROR(connection.value("select 1"), ConnectionLost);  // it had its time, so it isn't given again
    QVERIFY(waited.elapsed() < 10'000);
    QCOMPARE(server.logins(), 2);
  }

  /// Whatever an action still wants of it.
  void waitsOnceForAServerThatIsAway() {
    const engines::Database database{QString()};
    Line line;
    int tried = 0;
    Connection connection({"server"}, [&](const sql::Login&) {
      ++tried;
      if (!line.isAway) return std::make_unique<LineDriver>(line, database.path());
      QThread::msleep(sql::kQuietMilliseconds + 100);
      throw sql::Error(sql::Error::Kind::ConnectionLost, "away");
    });
    line = {Line::BeforeTheCommit, true};
    {
      Transaction transaction(connection);
      EXPECT_ERROR(transaction.commit(), ConnectionLost);
    }
    for (int i = 0; i < 3; ++i) EXPECT_ERROR(connection.exec("delete from a"), ConnectionLost);
    QCOMPARE(tried, 2);
  }

  /// When the line breaks in the commit, the new rows tell whether they were stored.
  void breaksInTheCommit() {
    const engines::Database database{QString()};
    Line line;
    Connection connection({"server"}, [&](const sql::Login&) {
      if (line.isAway) throw sql::Error(sql::Error::Kind::ConnectionLost, "away");
      return std::make_unique<LineDriver>(line, database.path());
    });
    connection.exec("create table students (ID int identity(1,1) primary key, name nvarchar(50))");
    connection.exec("create table other (ID int identity(1,1) primary key, name nvarchar(50))");
    const auto enter = [&](const char* name) {
      sql::Recordset rows = connection.query("select * from students where ID = 0");
      rows.set(rows.addRow(), "name", name);
      rows.update();
    };
    const auto count = [&] { return connection.value("select count(*) from students").integer(); };

    line.breaks = Line::AfterTheCommit;
    enter("An");
    QCOMPARE(count(), 1);
    line.breaks = Line::BeforeTheCommit;
    EXPECT_ERROR(enter("Bình"), ConnectionLost);
    enter("Bình");
    QCOMPARE(count(), 2);

    // The line stays away for a while, and the clerk saves again.
    for (const bool isStored : {true, false}) {
      const qint64 before = count();
      line = {isStored ? Line::AfterTheCommit : Line::BeforeTheCommit, true};
      const QString message = messageOf([&] { enter("Cúc"); });
      QVERIFY2(message.contains("chưa rõ"), qPrintable(message));
      line.isAway = false;
      connection.insert("insert into other (name) values ('x')");  // something else goes on
      if (isStored) {
        line.unsure = 1;
        EXPECT_ERROR(enter("Cúc"), ConnectionLost);
        EXPECT_ERROR(enter("Cúc"), Failed);
      }
      QCOMPARE(count(), before + isStored);
      enter("Dung");
      QCOMPARE(count(), before + isStored + 1);
    }
  }

  void saysThatItWaitsForALock() {
    const engines::Database database{QString()};
    static Line line;
    static int told;
    Connection connection(
        {"server"}, [&](const sql::Login&) { return std::make_unique<LineDriver>(line, database.path()); });
    sql::tellOfWaiting = [] { ++told; };
    const auto reset = qScopeGuard([] { sql::tellOfWaiting = nullptr; });
    for (const int refusals : {0, 1, 2}) {
      line.locked = refusals;
      told = 0;
      const Transaction transaction(connection);
      const QString message = messageOf([&] { const sql::Lock lock(connection, "marks 10101"); });
      QCOMPARE(message == "no error", refusals < 2);
      QCOMPARE(told, refusals > 0);
    }
  }
};

QTEST_GUILESS_MAIN(TestServer)
#include "tst_server.moc"
