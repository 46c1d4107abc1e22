#include <sqlite3.h>

#include <QCoreApplication>
#include <QTemporaryDir>

#include "bench/figure.h"
#include "sql/connection.h"

// Reading through a connection against SQLite's own C interface on the same file and the same rows.

namespace {

constexpr int kMarks = 200'000;
constexpr int kQueries = 20'000;

void makeMarks(sql::Connection& connection) {
  connection.exec(
      "create table marks (ID int identity(1,1) primary key, mahs nvarchar(10), mahp nvarchar(7), maheso "
      "nvarchar(2), diem float, diemK nvarchar(50), ketQua nvarchar(250), lan int, viewWeb bit)");
  QList<sql::Params> rows;
  for (int i = 0; i < kMarks; ++i)
    rows << sql::Params{QString("24101%1").arg(i / 20, 5, 10, QChar('0')),
                        QString("101%1").arg(i % 20 + 1000),
                        i % 3 ? "L1" : "KT",
                        i % 101 / 10.0,
                        i % 50 ? sql::Value() : "Vắng",
                        "Đạt",
                        1,
                        i % 2};
  connection.execMany(
      "insert into marks (mahs, mahp, maheso, diem, diemK, ketQua, lan, viewWeb) "
      "values (?, ?, ?, ?, ?, ?, ?, ?)",
      rows);
}

/// The plain way: every cell of every row as a string.
size_t readPlainly(sqlite3* database) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(database, "select mahs, mahp, maheso, diem, diemK, ketQua, lan, viewWeb from marks", -1,
                     &statement, nullptr);
  std::vector<std::array<std::string, 8>> rows;
  while (sqlite3_step(statement) == SQLITE_ROW) {
    auto& row = rows.emplace_back();
    for (int i = 0; i < 8; ++i)
      if (const unsigned char* text = sqlite3_column_text(statement, i))
        row[size_t(i)].assign(reinterpret_cast<const char*>(text),
                              size_t(sqlite3_column_bytes(statement, i)));
  }
  sqlite3_finalize(statement);
  return rows.size();
}

qint64 askPlainly(sqlite3* database) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(database, "select diem, ketQua from marks where ID = ?", -1, &statement, nullptr);
  qint64 length = 0;
  for (int i = 1; i <= kQueries; ++i) {
    sqlite3_bind_int(statement, 1, i);
    while (sqlite3_step(statement) == SQLITE_ROW) {
      const std::string text(reinterpret_cast<const char*>(sqlite3_column_text(statement, 1)));
      length += qint64(text.size()) + qint64(sqlite3_column_double(statement, 0));
    }
    sqlite3_reset(statement);
  }
  sqlite3_finalize(statement);
  return length;
}

qint64 ask(sql::Connection& connection) {
  qint64 length = 0;
  for (int i = 1; i <= kQueries; ++i) {
    const sql::Recordset mark = connection.query("select diem, ketQua from marks where ID = ?", {i});
    length += mark.first().text(1).size() + qint64(mark.first().number(0));
  }
  return length;
}

}  // namespace

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  const QTemporaryDir folder;
  const QString path = folder.filePath("marks.db");
  sql::Connection::createFile(path);
  sql::Connection connection({sql::kEmbeddedServer, path});
  makeMarks(connection);
  sqlite3* plain = nullptr;
  sqlite3_open(path.toUtf8(), &plain);

  qint64 seen = 0;
  const auto [read, plainRead] = bench::sideBySide(
      [&] {
        seen -= connection.query("select mahs, mahp, maheso, diem, diemK, ketQua, lan, viewWeb from marks")
                    .rowCount();
      },
      [&] { seen += qint64(readPlainly(plain)); }, 3);
  if (seen != 0) qFatal("both must read the same rows");
  bench::atMost("200,000 mark rows into a recordset, times SQLite's C interface", read / plainRead, 2);

  const auto [query, plainQuery] = bench::sideBySide([&] { ask(connection); }, [&] { askPlainly(plain); }, 3);
  bench::atMost("a repeated small query, times the prepared SQLite statement", query / plainQuery, 3);
  sqlite3_close(plain);
  return bench::result();
}
