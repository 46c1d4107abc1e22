#include <QtTest>

#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/storednews.h"
#include "rules/common/texts/dates.h"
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

  void birthDaysAreReadAlikeInStatements() {
    const QStringList all{"1/2/2005",   "01/02/2005", "1.12.05",   "11-2-99",    "2005",     "2/2005",
                          "12/2005",    "00/00/2005", "5/3/7",     "2005-02-01", " 1/2 /98", "",
                          "1.2.3.2005", "1/2/3/4/5",  "31/2/2005", "không rõ",   "1/2/",     "a/b/2005",
                          "1..05",      "./1/2005",   "10/10/2010"};
    QStringList read, expected;
    db().exec("create table people (ID int identity(1,1), born nvarchar(20))");
    db().exec("insert into people (born) values (null)");
    for (const QString& typed : all) db().exec("insert into people (born) values (?)", {typed});
    for (const sql::Row row : db().query("select " + birthDaySql("people.born") + " from people order by ID"))
      read << row.text(0);
    expected << "";
    for (const QString& typed : all) expected << birthDay(typed).toString("yyyyMMdd");
    QCOMPARE(read, expected);
  }

  // Another program may have the same user.
  void whatAnybodyStoresIsNews() {
    const sql::Login login{sql::kEmbeddedServer, folder_.filePath("news.db")};
    sql::Connection::createFile(login.database);
    useConnection(std::make_unique<sql::Connection>(login));
    db().exec("create table rooms (maPhong nvarchar(20))");
    db().exec(
        "create table udeGiamSat (ID int identity(1,1) primary key, ngay nvarchar(20), NoiDung "
        "nvarchar(4000), "
        "Nguoidung nvarchar(50), maytinh nvarchar(50), IP nvarchar(50))");
    sql::Connection colleague(login);
    StoredNews news;
    QVERIFY(news.any());
    WriteAudit("Danh sách phòng -> In danh sách");
    QVERIFY(!news.any());
    colleague.exec("insert into udeGiamSat (NoiDung) values (N'Cập nhật điểm')");
    QVERIFY(news.any());
    QVERIFY(!news.any());
    db().exec("insert into rooms values ('A1')");
    QVERIFY(news.any());
    QVERIFY(!news.any());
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
