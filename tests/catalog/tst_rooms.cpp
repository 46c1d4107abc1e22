#include <QtTest>

#include "rules/catalog/rooms.h"
#include "rules/common/database.h"
#include "rules/common/session.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "windows/catalog/roomlist.h"

/// The pattern for tests of a list: its rules on a small school, then what only the window can get wrong.
class Rooms : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  void savesInTheListsOrder() {
    sql::Recordset rooms = catalog::loadRooms();
    const int added = rooms.addRow(), last = added - 1;
    rooms.set(added, "maPhong", "Z900");
    rooms.set(last, "sochohoc", 99);
    Lines lines = {added, -1};  // an empty line is passed over, and what stands below it is saved
    for (int room = 0; room <= last; ++room) lines += room;
    catalog::saveRooms(catalog::loadRooms(), rooms, lines);

    const sql::Recordset stored = catalog::loadRooms();
    QCOMPARE(stored.rowCount(), rooms.rowCount());
    QCOMPARE(stored.first().text("maPhong"), "Z900");
    QCOMPARE(stored.first()["ID"], rooms.row(added)["ID"]);
    QVERIFY(!stored.first().text("ViTri").isEmpty());
    QCOMPARE(stored.row(stored.rowCount() - 1).integer("sochohoc"), 99);
  }

  void refusesTwoRoomsWithOneCode() {
    sql::Recordset rooms = catalog::loadRooms();
    rooms.set(0, "sochohoc", 1);
    rooms.set(1, "maPhong", rooms.first().text("maPhong").toLower());
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::saveRooms(catalog::loadRooms(), rooms, {0, 1}));
    QVERIFY(catalog::loadRooms().first().integer("sochohoc") != 1);
  }

  void refusesTheCodeThatAColleagueJustGave() {
    sql::Recordset rooms = catalog::loadRooms();
    db().exec("insert into udePhongHoc (maPhong) values ('Z900')");
    rooms.set(0, "maPhong", "z900");
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::saveRooms(catalog::loadRooms(), rooms, {0}));
    QCOMPARE(db().value("select count(*) from udePhongHoc where maPhong = 'Z900'").integer(), 1);
  }

  void classesFollowTheirRooms() {
    const auto classesIn = [](const char* room) {
      return int(db().value("select count(*) from udeLop where phong = ?", {room}).integer());
    };
    db().exec("update udeLop set phong = 'A102' where phong <> 'A101'");
    const int inFirst = classesIn("A101"), inSecond = classesIn("A102");
    QVERIFY(inFirst > 0 && inSecond > inFirst);
    sql::Recordset rooms = catalog::loadRooms();
    rooms.set(0, "maPhong", "A102");  // the two change places
    rooms.set(1, "maPhong", "A101");
    catalog::saveRooms(catalog::loadRooms(), rooms, {0, 1});
    QCOMPARE(classesIn("A102"), inFirst);
    QCOMPARE(classesIn("A101"), inSecond);
  }

  void aNoteTakesNoRenamingBack() {
    const sql::Recordset read = catalog::loadRooms();
    sql::Recordset renamed = read, noted = read;
    renamed.set(0, "maPhong", "A901");
    catalog::saveRooms(read, renamed, {0, 1});
    noted.set(0, "GhiChu", "máy chiếu hỏng");
    catalog::saveRooms(read, noted, {0, 1});
    QVERIFY(db().value("select count(*) from udeLop where phong = 'A901'").integer() > 0);
    QCOMPARE(db().value("select count(*) from udeLop where phong = 'A101'").integer(), 0);
  }

  void sendsTheSameStatementsForAnyNumberOfRooms() {
    const auto statementsFor = [](int added) {
      sql::Recordset rooms = catalog::loadRooms();
      Lines lines;
      for (int i = 0; i < added; ++i) {
        lines += rooms.addRow();
        rooms.set(lines.last(), "maPhong", QString("N%1-%2").arg(added).arg(i));
      }
      const qint64 before = db().statementCount();
      catalog::saveRooms(catalog::loadRooms(), rooms, lines);
      return db().statementCount() - before;
    };
    statementsFor(1);  // reads the categories once
    QCOMPARE(statementsFor(200), statementsFor(20));
  }

  void countsRoomCodesOn() {
    QCOMPARE(catalog::nextRoomCodes("A-009", 2, 3), (QStringList{"A-010", "A-011"}));
    QCOMPARE(catalog::nextRoomCodes("B99", 1, 2), QStringList{"B100"});
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::nextRoomCodes("Hội trường", 1, 3));
  }

  void copiesRooms() {
    Answers answers;
    TKB_Phong window;
    const int before = catalog::loadRooms().rowCount();
    window.grid().setCurrentCell(1, 5);
    answers.give("2");
    answers.give("3");
    answers.expectError("bị trùng");
    window.DoToolBar("copy");  // A101 gives A102 and A103, which exist
    window.DoToolBar("save");
    window.grid().editCell(2, "phong", "A191");
    window.grid().editCell(3, "phong", "");  // an empty line doesn't stop those below
    window.grid().editCell(window.grid().rowCount(), "GhiChu", "cuối");
    window.DoToolBar("save");
    QVERIFY(answers.shown.last().contains("Số Phòng tại dòng: 3"));
    QVERIFY(window.hasChanges());
    const sql::Recordset stored = catalog::loadRooms();
    QCOMPARE(stored.rowCount(), before + 1);
    QCOMPARE(stored.row(before).text("Ghichu"), "cuối");
  }

  void deletesOnlyAfterAYes() {
    TKB_Phong window;
    const int rooms = window.grid().rowCount();
    window.grid().setCurrentCell(2, "phong");
    Answers answers;
    answers.give(false);
    window.DoToolBar("del");
    QCOMPARE(window.grid().rowCount(), rooms);
    answers.give(true);
    window.DoToolBar("del");
    QCOMPARE(catalog::loadRooms().rowCount(), rooms - 1);
  }

  void offersOnlyWhatTheUserMay() {
    logInAs("GV10103");
    TKB_Phong window;
    QStringList keys;
    for (const ui::Tool& tool : window.tools()) keys += tool.key;
    QVERIFY(keys.contains("load") && !keys.contains("save") && !keys.contains("del"));
    QVERIFY(!window.grid().isEditable());

    db().exec("insert into udeRights (mahs, menukey, quyen) values (?, 'sys_phong', ?)",
              {gMaHs, int(Right::Edit)});
    QVERIFY(TKB_Phong().grid().isEditable());
  }
};

QTEST_MAIN(Rooms)
#include "tst_rooms.moc"
