#include <QTemporaryDir>
#include <QTest>

#include "app/subsystems.h"
#include "grid/listing.h"
#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/settings.h"
#include "rules/exams/register/retakelist.h"
#include "rules/records/archive.h"
#include "rules/records/archivelists.h"
#include "tests/support/answers.h"
#include "tests/support/everystatus.h"
#include "tests/support/smallschool.h"
#include "windows/records/bilinguallist.h"
#include "windows/records/internshipwindow.h"
#include "windows/records/prioritylist.h"
#include "windows/records/recordwindow.h"
#include "windows/records/studentdialogs.h"
#include "windows/records/studentlist.h"

namespace {

const QString kStudent = QString(kMixedClass) + "01", kClassmate = QString(kMixedClass) + "02";
const TreeChoice kClass{"lo", kMixedClass, "Lớp"};

/// A column of a list with something for each student of a class, and where it is stored.
struct Column {
  const char* name;
  std::unique_ptr<ChildWindow> (*open)();
  const char *column, *text, *stored;
  bool isReadAnew = false;  ///< with what is stored, after each save
};

template <class Window>
std::unique_ptr<ChildWindow> open() {
  return std::make_unique<Window>(kClass);
}

const Column kColumns[] = {
    {"list", open<udeListHosoSV>, "Mobile", "0909", "select Mobile from udeHoSoSV where mahs = ?"},
    {"English name", open<udeListHoso_SongNgu>, "Hoten", "Typed",
     "select HoTenE from udeHoSoSVe where mahs = ?"},
    {"internships", open<TT_ThucTap>, "Nhom", "Typed",
     "select Nhom from udeThucTap where mahs = ? and lan = 1"},
    {"reductions", open<UdeListUuTien>, "DO02", "1",
     "select Doituong from udemiengiam where mahs = ? and HocKy = 5", true},
};

/// Gives the student's new code.
QString changeMajor(const QString& student) {
  return ChangeMaHsAll({student}, "1010223A23").newCodes.value(student);
}

QString read(const Column& column, const QString& student) {
  return db().value(column.stored, {student}).text();
}

/// The cell that takes text: the English list has a row above with the Vietnamese.
std::pair<grid::Grid*, int> cellOf(const ChildWindow& window, const QString& column, const QString& student) {
  for (auto* grid : window.findChildren<grid::Grid*>())
    for (int row = grid->findRow(student); row > 0; row = grid->findRow(student, row + 1))
      if (!grid->isCellLocked(row, column)) return {grid, row};
  return {};
}

}  // namespace

/// Whoever changes his major leaves a record behind, which lists go on showing. What is typed there would be
/// lost, so every door that takes something of a student tells his new code instead, and stores the others.
class FormerMajors : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { addAllCommands(); }
  void init() {
    useSmallSchool();
    LoadOptions();
    gListChoice = {};
  }

  void listsStoreTheOthers_data() {
    QTest::addColumn<int>("column");
    QTest::addColumn<bool>("wasOpen");
    QTest::addColumn<QString>("newClass");
    for (int i = 0; i < int(std::size(kColumns)); ++i) {
      for (const bool wasOpen : {true, false})
        QTest::addRow("%s, %s", kColumns[i].name, wasOpen ? "open before" : "fresh")
            << i << wasOpen << "1010223A23";
      // Within the major he takes his record along, with what the list stores there, and leaves the code.
      if (i > 0) QTest::addRow("%s, another class", kColumns[i].name) << i << true << "1010124A21";
    }
  }
  void listsStoreTheOthers() {
    QFETCH(int, column);
    QFETCH(bool, wasOpen);
    QFETCH(QString, newClass);
    const Column& typed = kColumns[column];
    db().exec("delete from udemiengiam");
    std::unique_ptr<ChildWindow> window = wasOpen ? typed.open() : nullptr;
    const QString now = ChangeMaHsAll({kStudent}, newClass).newCodes.value(kStudent);
    const bool isGone = now.left(5) == kStudent.left(5);
    const QString told = isGone ? "vừa được chuyển lớp" : "đã chuyển ngành, nay có mã " + now;
    if (!window) window = typed.open();
    const QString before = read(typed, kStudent), beforeNow = read(typed, now);
    Answers answers;
    for (const QString& student : {kStudent, kClassmate}) {
      const auto [grid, row] = cellOf(*window, typed.column, student);
      QVERIFY2(grid && grid->editCell(row, typed.column, typed.text), qPrintable(student));
    }
    const auto [grid, row] = cellOf(*window, typed.column, kStudent);
    const QString text = grid->text(row, typed.column);
    window->DoToolBar("save");
    QCOMPARE(answers.shown.size(), 1);
    QVERIFY2(answers.shown[0].contains(told), qPrintable(answers.shown[0]));
    QCOMPARE(read(typed, kClassmate), text == "1" ? QString(typed.column) : text);
    // Only his row is left, and it stays until the user has taken his text along.
    for (int again = 0; again < 2; ++again) {
      QCOMPARE(read(typed, kStudent), before);
      QCOMPARE(read(typed, now), beforeNow);
      if (typed.isReadAnew && !isGone) return;
      QCOMPARE(grid->text(row, typed.column), text);
      QVERIFY(window->hasChanges() && grid->isRowChanged(row));
      if (again == 0) answers.expectError(told);
      if (again == 0) window->DoToolBar("save");
    }
  }

  void whatIsHisAloneIsRefused() {
    const QTemporaryDir folder;
    QImage picture(30, 40, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    picture.save(folder.filePath("new.png"));
    udeHoso opened({"sv", kStudent});
    udeCNMien reductions(kStudent);
    udeMienThi exemptions(kStudent);
    const QString told = "nay có mã " + changeMajor(kStudent);
    Answers answers;
    udeHoso fresh({"sv", kStudent});
    for (udeHoso* record : {&opened, &fresh}) {
      record->grid().editCell(record->grid().findRow("MOBILE"), "nd", "0909");
      answers.expectError(told);
      record->DoToolBar("save");
      answers.give(false);
      record->DoToolBar("reload");
      record->openPage("udeGiaDinh");
      grid::Grid& family = record->grid();
      for (int column = 2; column <= family.columnCount(); ++column)
        if (family.columnAt(column).kind == grid::Cell::Text)
          family.editCell(family.rowCount(), column, "An");
      answers.expectError(told);
      record->DoToolBar("save");
      answers.give(false);
      record->DoToolBar("reload");
      answers.give(folder.filePath("new.png"));
      record->DoToolBar("chonanh");
      answers.expectError(told);
      record->DoToolBar("save");
      answers.give(true);
      answers.expectError(told);
      record->DoToolBar("xoaanh");
    }
    reductions.grid().editCell(1, "mg", "Hộ nghèo");
    answers.expectError(told);
    QVERIFY(!reductions.SaveData());
    exemptions.grid().editCell(2, "MienThi", "1");
    answers.expectError(told);
    QVERIFY(!exemptions.SaveData());
  }

  void passwordsReachTheOthers() {
    udeListHosoSV list(kClass);
    const QString told = "nay có mã " + changeMajor(kStudent);
    const auto password = [](const QString& student) {
      return db().value("select matkhau from udeHoSoSV where mahs = ?", {student}).text();
    };
    const QString before = password(kStudent);
    Answers answers;
    answers.give("abc");
    list.grid().select({1, 1, 2, 2});
    list.DoToolBar("changepass");
    QCOMPARE(password(kStudent), before);
    QCOMPARE(password(kClassmate), "a3b2c1");
    QVERIFY(answers.shown.join('|').contains(told));
    QVERIFY(!answers.shown.last().contains(GetHoSoSV(kStudent).name));
  }

  void feesOfRetakesReachTheOthers() {
    const exams::RetakeList list{.node = kMixedClass, .unit = "1010011"};
    for (const QString& student : {kStudent, kClassmate}) {
      db().exec("delete from udeMienThi where mahs = ? and mahp = '1010011'", {student});
      db().exec("insert into udeMienThi (mahs, mahp, Loai, LePhi) values (?, '1010011', 4, 50000)",
                {student});
    }
    const QString told = "nay có mã " + changeMajor(kStudent);
    const grades::Registration seen{1, 50000}, now{1, 70000};
    QList<exams::RegistrationEdit> edits{{kStudent, seen, now}, {kClassmate, seen, now}};
    Answers answers;
    exams::saveRegistrations(list, edits);
    QCOMPARE(db().value("select count(*) from udeMienThi where LePhi = 70000").integer(), 1);
    QCOMPARE(edits.size(), 1);
    QVERIFY(answers.shown.value(0).contains(told));
  }

  /// What the old record tells itself: its place in the class, why it is archived, and a graduate's diploma.
  void theOldRecordKeepsItsOwn() {
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD01' where mahs = ?", {kClassmate});
    for (const QString& student : {kStudent, kClassmate}) changeMajor(student);
    Answers answers;
    udeListHosoSV list(kClass);
    grid::Grid& grid = list.grid();
    grid.setCurrentCell(grid.findRow(kStudent), "Hoten");
    list.DoToolBar("down");
    QVERIFY(grid.editCell(grid.findRow(kClassmate), "Mobile", "0909"));
    list.DoToolBar("save");
    QVERIFY(!list.hasChanges());
    QCOMPARE(db().value("select stt from udeHoSoSV where mahs = ?", {kStudent}).integer(), 2);
    QCOMPARE(db().value("select Mobile from udeHoSoSV where mahs = ?", {kClassmate}).text(), "0909");

    const records::ArchiveEntry seen{.code = kStudent, .reason = "LDCN", .day = kSmallSchoolDay};
    QList<Edited<records::ArchiveEntry>> entries{{seen, seen}};
    entries[0].now.note = "QĐ 12";
    records::saveArchiveEntries(entries);
    QCOMPARE(db().value("select GhiChuluu from udeHoSoSV where mahs = ?", {kStudent}).text(), "QĐ 12");
  }

  void whoHasLeftGetsNoCompany() {
    const QMap<QString, QString> people = oneOfEachStatus("1010001");
    Answers answers;
    TT_ThucTap window(kClass);
    const QStringList left{people["thôi học"], people["bảo lưu"], people["tốt nghiệp"]};
    const QString studying = people["đang học"];
    db().exec("delete from udeThucTap");
    window.DoToolBar("load");
    for (const QString& student : left + QStringList(studying)) {
      const auto [grid, row] = cellOf(window, "congty", student);
      QVERIFY(grid && grid->editCell(row, "congty", "Ga ra ô tô Tám Lộc"));
    }
    window.DoToolBar("save");
    for (const char* name : {"SV thôi học", "SV bảo lưu", "SV tốt nghiệp"})
      QVERIFY2(answers.shown.value(0).contains(name), name);
    QCOMPARE(db().value("select count(*) from udeThucTap where Congty <> ''").integer(), 1);
    QCOMPARE(db().value("select max(mahs) from udeThucTap").text(), studying);
  }
};

QTEST_MAIN(FormerMajors)
#include "tst_formermajors.moc"
