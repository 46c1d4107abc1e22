#include <QtTest>

#include "rules/common/database.h"
#include "system/clock.h"
#include "tests/support/answers.h"

/// The program's connections, and how their failures are shown.
class TestDatabase : public QObject {
  Q_OBJECT

  QTemporaryDir folder_;

 private slots:
  void init() {
    auto school = std::make_unique<sql::Connection>(sql::Login{sql::kEmbeddedServer, ":memory:"});
    school->exec("create table rooms (maPhong nvarchar(20) primary key, tang int, ghichu nvarchar(50))");
    school->exec("insert into rooms values ('A1', 1, null), ('A2', 1, 'x'), ('B1', 2, 'y')");
    useConnection(std::move(school));
  }
  void cleanup() { closeConnections(); }

  void failuresAreShownOnce() {
    Answers answers;
    sql::Recordset rooms = db().query("select * from rooms");
    answers.expectError("Không đọc được dữ liệu  (");
    QVERIFY(!OpenRs(rooms, "select * from nowhere"));
    QVERIFY(rooms.isEmpty());
    QVERIFY(OpenRs(rooms, "select * from rooms where tang = ?", {1}));
    QCOMPARE(rooms.rowCount(), 2);
    answers.expectError(")-dbquery");
    QVERIFY(!ExecSqlOk("insert into rooms values ('A1', 1, null)"));
    QVERIFY(ExecSqlOk("delete from rooms"));
    QCOMPARE(answers.shown.size(), 2);
    QVERIFY(qAbs(GetServerDate().secsTo(sys::now())) < 60);
  }

  void singleValues() {
    const Answers answers;
    QCOMPARE(LookupValue("ghichu", "rooms", "maPhong = ?", {"B1"}, "preset"), "y");
    QCOMPARE(LookupValue("ghichu", "rooms", "maPhong = ?", {"A1"}, "preset"), "");
    QCOMPARE(LookupValue("ghichu", "rooms", "maPhong = ?", {"C1"}, "preset"), "preset");
    QVERIFY(UpdateValue("ghichu", "rooms", "maPhong = ?", {"A1"}, "một"));
    QVERIFY(!UpdateValue("ghichu", "rooms", "maPhong = ?", {"C1"}, "không"));
    QVERIFY(!UpdateValue("ghichu", "rooms", "tang = ?", {1}, "cả hai"));
    QCOMPARE(db().value("select count(*) from rooms where ghichu = N'cả hai'").integer(), 2);
  }

  void optionalConnections() {
    Answers answers;
    gSqlLogin = {sql::kEmbeddedServer, folder_.filePath("school.db")};
    gDataTuyenSinh.clear();
    QVERIFY(!OpenTuyenSinhConn());
    gDataTuyenSinh = "admissions.db";
    sql::Connection::createFile(folder_.filePath(gDataTuyenSinh));
    QVERIFY(OpenTuyenSinhConn());

    // The portal is tried once, then left alone until its settings are read again.
    gSqlLoginDK = {sql::kEmbeddedServer, folder_.filePath("portal.db")};
    QVERIFY(!OpenDangKyConn());
    sql::Connection::createFile(gSqlLoginDK.database);
    QVERIFY(!OpenDangKyConn());
    gSqlLoginDK.server = sql::kEmbeddedServer;
    QVERIFY(OpenDangKyConn());

    gSqlLoginTN = gSqlLoginDK;
    answers.expectError("portal.db: Không đúng Data Thi trắc nghiệm");
    QVERIFY(!OpenTracNghiemConn());
    dbDangKy().exec("create table mdl_user (id int)");
    QVERIFY(OpenTracNghiemConn());
  }
};

QTEST_MAIN(TestDatabase)
#include "tst_database.moc"
