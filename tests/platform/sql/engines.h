#pragma once
#include <QtTest>

#include "sql/connection.h"
#include "sql/driver.h"

// Tests run on every engine at hand: the embedded file, and a server when VELMORAN_TEST_SERVER holds an ODBC
// connection string. There they work in the database that it names and clean up their own tables.

namespace engines {

/// The connection strings; the embedded file has none.
inline QStringList all() {
  const QString server = qEnvironmentVariable("VELMORAN_TEST_SERVER");
  return server.isEmpty() ? QStringList{{}} : QStringList{{}, server};
}

inline void addAll() {
  QTest::addColumn<QString>("server");
  for (const QString& server : all()) QTest::newRow(server.isEmpty() ? "embedded" : "server") << server;
}

/// One database and as many connections to it as a test asks for, each as if from another workstation.
class Database {
 public:
  Database()
      : Database([] {
          QFETCH(QString, server);
          return server;
        }()) {}
  explicit Database(const QString& server) : server_(server) {
    if (server_.isEmpty()) sql::Connection::createFile(path());
  }

  QString path() const { return folder_.filePath("school.db"); }

  std::unique_ptr<sql::Connection> connect() const {
    if (server_.isEmpty()) return std::make_unique<sql::Connection>(sql::Login{"embedded", path()});
    return std::make_unique<sql::Connection>(
        sql::Login{"server"}, [server = server_](const sql::Login&) { return sql::openServer(server); });
  }

  /// A new table in place of one that an earlier run left.
  static void makeTable(sql::Connection& connection, const QString& name, const QString& columns) {
    if (connection.tableExists(name)) connection.exec("drop table " + name);
    connection.exec(QString("create table %1 (%2)").arg(name, columns));
  }

 private:
  QTemporaryDir folder_;
  QString server_;
};

}  // namespace engines

/// The kind of error that a call ends with; fails the test when there is none.
#define EXPECT_ERROR(call, expected)                                      \
  do {                                                                    \
    try {                                                                 \
      call;                                                               \
      QFAIL(#call " must fail");                                          \
    } catch (const sql::Error& error) {                                   \
      QVERIFY2(error.kind() == sql::Error::Kind::expected, error.what()); \
    }                                                                     \
  } while (false)
