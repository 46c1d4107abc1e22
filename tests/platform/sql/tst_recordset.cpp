#include "engines.h"

using namespace Qt::StringLiterals;

using sql::Recordset;
using sql::Value;

/// Reading rows and editing them in place while somebody else works on the same table.
class TestRecordset : public QObject {
  Q_OBJECT

  static void makeRooms(sql::Connection& connection) {
    engines::Database::makeTable(connection, "rooms",
                                 u"ID int identity(1,1) primary key, maPhong nvarchar(20), tang int, "
                                 "diem real, ngay datetime, ghichu nvarchar(255)"_s);
    connection.execMany("insert into rooms (maPhong, tang, diem, ngay) values (?, ?, ?, ?)",
                        {{"A101", 1, 0.1, QDate(2024, 3, 5)},
                         {"Xưởng Điện", 2, nullptr, QDateTime(QDate(2024, 3, 5), QTime(8, 30, 15, 123))}});
  }

 private slots:
  void reading_data() { engines::addAll(); }
  void reading() {
    const engines::Database database;
    const auto connection = database.connect();
    makeRooms(*connection);
    const Recordset rooms = connection->query("select * from rooms order by ID");
    QCOMPARE(rooms.rowCount(), 2);
    QCOMPARE(rooms.column("MAPHONG"), 1);
    QCOMPARE(rooms.column("maphon"), -1);
    EXPECT_ERROR(rooms.first()["soghe"], Failed);
    EXPECT_ERROR(rooms.row(2)[0], Failed);
    QCOMPARE(rooms.first().text("diem"), "0.1");
    QCOMPARE(rooms.first().text("ngay"), "2024-03-05");
    QCOMPARE(rooms.row(1).dateTime("ngay").time(), QTime(8, 30, 15, 123));
    QVERIFY(rooms.row(1).isNull("diem"));
    QCOMPARE(rooms.find("maPhong", "xưởng điện  "), 1);
    QCOMPARE(rooms.find("maPhong", "xuong dien"), -1);
    QCOMPARE(rooms.find("tang", 1, 1), -1);
    QStringList names;
    for (const sql::Row room : rooms) names << room.text("maPhong");
    QCOMPARE(names, QStringList({"A101", "Xưởng Điện"}));
  }

  void editing_data() { engines::addAll(); }
  void editing() {
    const engines::Database database;
    const auto connection = database.connect();
    makeRooms(*connection);
    Recordset rooms = connection->query("select * from dbo.rooms where tang < 5 order by ID");
    const Recordset before = rooms;
    const int added = rooms.addRow();
    rooms.set(added, "maPhong", "B202");
    rooms.set(0, "diem", 0.2);
    rooms.set(0, "ghichu", "sửa");
    rooms.set(1, "ngay", nullptr);
    rooms.update();
    QVERIFY(rooms.row(added).integer("ID") > rooms.row(1).integer("ID"));
    // What was written is what the next change looks for.
    rooms.set(0, "diem", 0.3);
    rooms.set(0, "ghichu", nullptr);
    rooms.set(added, "tang", 3);
    rooms.update();
    rooms.remove(1);

    const Recordset now =
        connection->query("select maPhong, tang, diem, ghichu, ngay from rooms order by ID");
    QCOMPARE(now.rowCount(), 2);
    QCOMPARE(now.first().text("diem"), "0.3");
    QVERIFY(now.first().isNull("ghichu"));
    QCOMPARE(now.first().text("ngay"), "2024-03-05");
    QCOMPARE(now.row(1).integer("tang"), 3);
    QCOMPARE(rooms.row(1).text("maPhong"), "B202");
    QCOMPARE(before.rowCount(), 2);
    QCOMPARE(before.first().text("diem"), "0.1");
  }

  void conflicts_data() { engines::addAll(); }
  void conflicts() {
    const engines::Database database;
    const auto mine = database.connect(), other = database.connect();
    makeRooms(*mine);
    Recordset rooms = mine->query("select * from rooms order by ID");

    // Another column of the same row is no conflict, and stays as the other one wrote it.
    other->exec("update rooms set ghichu = N'khác' where maPhong = 'A101'");
    rooms.set(0, "tang", 7);
    rooms.update();
    QCOMPARE(mine->value("select ghichu from rooms where tang = 7").text(), "khác");

    // The first change waits with the second, which fails: neither may be written.
    other->exec("update rooms set tang = 9 where maPhong like 'X%'");
    rooms.set(0, "tang", 8);
    rooms.set(1, "tang", 3);
    EXPECT_ERROR(rooms.update(), Conflict);
    QCOMPARE(mine->value("select count(*) from rooms where tang in (7, 9)").integer(), 2);

    other->exec("delete from rooms");
    EXPECT_ERROR(rooms.remove(0), Conflict);
    QCOMPARE(rooms.rowCount(), 2);
  }

  void manyRowsInFewTrips_data() { engines::addAll(); }
  void manyRowsInFewTrips() {
    const engines::Database database;
    const auto connection = database.connect();
    database.makeTable(*connection, "cards",
                       "ID int identity(1,1) primary key, so int, ten nvarchar(9), anh image");
    Recordset cards = connection->query("select * from cards");
    for (int i = 0; i < 2000; ++i) {
      cards.set(cards.addRow(), "so", i);
      cards.set(i, "ten", i % 3 ? Value("x") : Value());
      cards.set(i, "anh", i % 2 ? Value(QByteArray("x")) : Value());
    }
    const qint64 before = connection->statementCount();
    cards.update();
    QCOMPARE(connection->statementCount() - before, 3);
    for (int i = 0; i < 2000; ++i) cards.set(i, "so", -i);
    cards.update();  // finds each row by the identity that it got
    QCOMPARE(connection->statementCount() - before, 6);

    connection->exec("delete from cards where so = -1500");
    for (int i = 0; i < 2000; ++i) cards.set(i, "so", 1);
    EXPECT_ERROR(cards.update(), Conflict);
    QCOMPARE(connection->value("select max(so) from cards").integer(), 0);
  }

  void withoutKey_data() { engines::addAll(); }
  void withoutKey() {
    const engines::Database database;
    const auto connection = database.connect();
    database.makeTable(*connection, "notes", "ma nvarchar(10), noidung ntext, so int");
    connection->exec("insert into notes values ('a', 'x', 1), ('a', 'x', 1), ('b', null, 2)");
    Recordset notes = connection->query("select * from notes order by ma");
    notes.set(2, "noidung", "mới");
    notes.update();
    QCOMPARE(connection->value("select noidung from notes where ma = 'b'").text(), "mới");
    notes.set(0, "so", 5);
    EXPECT_ERROR(notes.update(), Conflict);
    QCOMPARE(connection->value("select count(*) from notes where so = 1").integer(), 2);
  }

  void onlyOneTableIsEdited() {
    sql::Connection connection({"embedded", ":memory:"});
    for (const char* table : {"a", "b"}) {
      connection.exec(QString("create table %1 (x int primary key)").arg(table));
      connection.exec(QString("insert into %1 values (1)").arg(table));
    }
    for (const char* text :
         {"select a.x from a, b where a.x = b.x", "select a.x from a inner join b on a.x = b.x",
          "select x from (select x from a) t", "select x from a union select x from b"}) {
      Recordset rows = connection.query(QLatin1String(text));
      rows.set(0, "x", 2);
      EXPECT_ERROR(rows.update(), Failed);
    }
    Recordset rows = connection.query("select x from [a] where x in (select x from b) order by x, x");
    rows.set(0, "x", 2);
    rows.update();
    QCOMPARE(connection.value("select x from a").integer(), 2);
  }
};

QTEST_GUILESS_MAIN(TestRecordset)
#include "tst_recordset.moc"
