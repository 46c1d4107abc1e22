#include <QtTest>

#include "program/catalog/rooms.h"
#include "program/catalog/tkb_phong.h"
#include "program/common/database.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"

/// The pattern for tests of a list: its rules on a small school, then what only the window can get wrong.
class Rooms : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  void savesInTheListsOrder() {
    QList<catalog::Room> rooms = catalog::loadRooms();
    rooms.prepend({.code = "Z900", .seats = 12});
    rooms.insert(1, {});  // an empty row is passed over, and what stands below it is saved
    rooms.last().seats = 99;
    catalog::saveRooms(rooms);

    const QList<catalog::Room> stored = catalog::loadRooms();
    QCOMPARE(stored.size(), rooms.size() - 1);
    QCOMPARE(stored.first().code, "Z900");
    QCOMPARE(stored.first().id, rooms.first().id);
    QVERIFY(!stored.first().site.isEmpty());
    QCOMPARE(stored.last().seats, 99);
  }

  void refusesTwoRoomsWithOneCode() {
    QList<catalog::Room> rooms = catalog::loadRooms();
    rooms[0].seats = 1;
    rooms[1].code = rooms[0].code.toLower();
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, catalog::saveRooms(rooms));
    QVERIFY(catalog::loadRooms().first().seats != 1);
  }

  void sendsTheSameStatementsForAnyNumberOfRooms() {
    const auto statementsFor = [](int added) {
      QList<catalog::Room> rooms = catalog::loadRooms();
      for (int i = 0; i < added; ++i) rooms.append({.code = QString("N%1-%2").arg(added).arg(i)});
      const qint64 before = db().statementCount();
      catalog::saveRooms(rooms);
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

  void deletesOnlyAfterAYes() {
    TKB_Phong window;
    const int rooms = window.rooms().rowCount();
    window.rooms().setCurrentCell(2, "phong");
    Answers answers;
    answers.give(false);
    window.DoToolBar("del");
    QCOMPARE(window.rooms().rowCount(), rooms);
    answers.give(true);
    window.DoToolBar("del");
    QCOMPARE(catalog::loadRooms().size(), rooms - 1);
  }

  void offersOnlyWhatTheUserMay() {
    logInAs("GV10103");
    TKB_Phong window;
    QStringList keys;
    for (const ui::Tool& tool : window.tools()) keys += tool.key;
    QVERIFY(keys.contains("load") && !keys.contains("save") && !keys.contains("del"));
    QVERIFY(!window.rooms().isEditable());
  }
};

QTEST_MAIN(Rooms)
#include "tst_rooms.moc"
