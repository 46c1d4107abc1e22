#include <QCheckBox>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>

#include "rules/administration/activity.h"
#include "rules/administration/schooloptions.h"
#include "rules/common/audit.h"
#include "rules/common/backup/backup.h"
#include "rules/common/database.h"
#include "rules/common/lookups/places.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/visibility.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "widgets/tree.h"
#include "windows/shell/settings/fieldformats.h"
#include "windows/shell/settings/placelist.h"
#include "windows/shell/tools/audittrail.h"
#include "windows/shell/tools/backupdialog.h"
#include "windows/shell/tools/backuprequest.h"
#include "ziplib/unzipfiles.h"

class TestAdministration : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { sys::setAppFolder(folder_.path()); }
  void init() { useSmallSchool(); }

  void aBackupHoldsTheWholeSchool_data() {
    QTest::addColumn<bool>("zip");
    QTest::newRow("as it is") << false;
    QTest::newRow("packed") << true;
  }
  void aBackupHoldsTheWholeSchool() {
    QFETCH(bool, zip);
    QTemporaryDir target;
    udeBkup window;
    window.folder().setText(target.path());
    window.zip().setChecked(zip);
    window.automatic().setChecked(true);
    Answers answers;
    window.backUp();
    QVERIFY(answers.shown.value(0).startsWith("Đã sao lưu thành công CSDL tại đường dẫn: " + target.path()));

    QStringList files = QDir(target.path()).entryList(QDir::Files);
    QCOMPARE(files.size(), 1);
    QString copy = target.filePath(files.first());
    if (zip) {
      UnzipFiles archive;
      QTemporaryDir unpacked;
      unpacked.setAutoRemove(false);
      archive.ExtractDir = unpacked.path();
      QCOMPARE(archive.Unzip(copy), ArchiveCode::Ok);
      copy = unpacked.filePath(QDir(unpacked.path()).entryList(QDir::Files).value(0));
    }
    sql::Connection restored({.server = sql::kEmbeddedServer, .database = copy});
    const char* students = "select count(*) from udeHoSoSV";
    QCOMPARE(restored.value(students).integer(), db().value(students).integer());

    backUpOnExit();  // as the window has stored it
    QCOMPARE(QDir(target.path()).entryList({"*.bak"}, QDir::Files).isEmpty(), false);
  }

  void aFailedBackupSaysSo() {
    iniFile().write("Option", "pathbackupAuto", "1");
    iniFile().write("Option", "pathbackup", "");
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, backUpOnExit());

    QFile file(folder_.filePath("file"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    udeBkup window;
    window.folder().setText(file.fileName());
    Answers answers;
    answers.expectError("Không sao lưu được CSDL");
    window.backUp();
    QCOMPARE(sharedFolderOf("MAY1\\SQL2019"), QString("\\\\MAY1\\SharedDocs\\"));
    QCOMPARE(sharedFolderOf("may1,1433"), QString("\\\\may1\\SharedDocs\\"));
  }

  void theServerIsAskedForABackup() {
    QVERIFY(!udeBackup().mayRequest());
    SetConfig("NhanYeuCauBackup", "1");
    udeBackup window;
    QVERIFY(window.mayRequest());
    window.request();
    QString who;
    QCOMPARE(GetConfig("YeucauBackup", {}, Scope::School, &who), QString("1"));
    QCOMPARE(who, QString("ADMIN"));
    window.poll();
    QCOMPARE(window.status(), QString("SERVER đang Backup ..."));
    SetConfig("YeucauBackup", "2");
    window.poll();
    QCOMPARE(window.status(), QString("Đã Backup thành công tại SERVER."));
  }

  void theMonitorFindsAndDeletes() {
    db().exec("delete from udeGiamSat");
    const auto add = [](const char* time, const char* text, const char* user, const char* machine) {
      db().exec("insert into udeGiamSat (ngay, NoiDung, Nguoidung, maytinh, IP) values (?, ?, ?, ?, '')",
                {time, text, user, machine});
    };
    add("28/02/2026 08:00:00", "Xóa 100% điểm", "DAOTAO", "A/Ver: 1");
    add("01/03/2026 23:59:00", "Xóa điểm", "GIAOVU1", "B/QELTKB");
    add("02/03/2026 10:00:00", "Lưu điểm", "DAOTAO", "A/Ver: 1");
    add("không rõ", "Xóa điểm", "DAOTAO", "A/Ver: 1");

    const QDate from(2026, 2, 28), to(2026, 3, 1);
    const auto found = [&](const QString& text, const QString& user) {
      return administration::loadActivities({from, to, text, user}).size();
    };
    QCOMPARE(found({}, {}), 2);  // the last day's late rows too
    QCOMPARE(administration::loadActivities({from.addYears(-1), to}).size(), 2);
    QCOMPARE(found("xóa", "DAOTAO"), 1);
    QCOMPARE(found("0% đ", {}), 1);
    QCOMPARE(found("%", "GIAOVU1"), 0);

    WriteAudit({"Một", "Hai"});
    udeGiamSat window;
    QCOMPARE(window.activities().rowCount(), 2);
    QCOMPARE(window.activities().text(1, "noidung"), QString("Hai"));
    window.activities().setCurrentCell(2, "noidung");
    window.DoToolBar("del");
    QCOMPARE(window.activities().rowCount(), 1);
    QCOMPARE(db().value("select count(*) from udeGiamSat where NoiDung in (N'Một', N'Hai')").integer(), 1);
    ui::ComboList& users = *window.findChild<ui::ComboList*>();
    QVERIFY(users.selectKey("DAOTAO"));
    window.DoToolBar("del1");
    Answers answers;
    answers.give(false);
    press(window, "Xóa các ngày này");
    QVERIFY(answers.shown.last().endsWith("của DAOTAO"));
    QCOMPARE(administration::deleteActivities({.from = from, .to = to, .user = "ADMIN"}), 0);
    QCOMPARE(administration::deleteActivities({.from = from, .to = to, .byTimetable = false}), 1);
    QCOMPARE(administration::deleteActivities({from, to}), 1);
  }

  void fieldsAndWhoMayEditThem() {
    udeFormat window;
    grid::Grid& grid = window.fields();
    const int heading = grid.findRow("mahs") - 1;  // of the first group
    QVERIFY(grid.editCell(heading, "kiemtra", "1"));
    QVERIFY(grid.editCell(grid.findRow("masv"), "TenGoi", "Số thẻ"));
    window.DoToolBar("save");
    QCOMPARE(options().tenGoiMaSV, QString("Số thẻ"));
    const char* unchecked =
        "select count(*) from udeSysFields where tab = 'udehososv' and hidden = 0 and Nhom = ? and KiemTra = "
        "0";
    QCOMPARE(db().value(unchecked, {1}).integer(), 0);
    QVERIFY(db().value(unchecked, {2}).integer() > 0);

    db().exec("update udeSysFields set listacc = null");
    const QString lists = "select ViewList from udeSysFields where tab = 'udehososv' and TenField = 'Hoten'";
    const QString editors = "select listacc from udeSysFields where tab = 'udehososv' and TenField = 'Hoten'";
    window.view(lookups::Records::Students, true);
    QVERIFY(!grid.editCell(grid.findRow("Hoten"), "Tuyensinh", "1"));
    Answers answers;
    answers.expectError("Chọn cán bộ");
    window.DoToolBar("save");
    for (const char* person : {"1010001", "1010002"}) {
      QVERIFY(window.staff().selectKey(person));
      window.DoToolBar("refresh");
      QVERIFY(!grid.isChecked(grid.findRow("Hoten"), "ViewList"));
      QVERIFY(grid.editCell(grid.findRow("Hoten"), "ViewList", "1"));
      window.DoToolBar("save");
    }
    QCOMPARE(db().value(editors).text(), QString(",1010001,1010002,"));
    QVERIFY(grid.editCell(grid.findRow("Hoten"), "ViewList", "0"));
    QVERIFY(grid.editCell(grid.findRow("Hoten"), "Tuyensinh", "1"));
    window.DoToolBar("save");
    QCOMPARE(db().value(editors).text(), QString(",1010001,1010002TS,"));

    // Several people get one right; what only some of them hold besides stays theirs.
    const QList<QToolButton*> buttons = window.findChildren<QToolButton*>();
    QToolButton* several = *std::ranges::find(buttons, "Chọn một hoặc nhiều cán bộ", &QToolButton::toolTip);
    several->click();
    window.staff().setTickedKeys({"1010001", "1010002"});
    window.DoToolBar("refresh");
    QVERIFY(grid.editCell(grid.findRow("Hoten"), "ViewList", "1"));
    window.DoToolBar("save");
    QCOMPARE(db().value(editors).text(), QString(",1010002TS,1010001,1010002,"));
    QVERIFY(db().value(lists).flag());

    // Back to one of them: what is typed next is for him alone.
    QVERIFY(grid.editCell(grid.findRow("Hoten"), "ViewList", "0"));
    answers.give({});
    several->click();
    QCOMPARE(window.staff().tickedKeys(), (QStringList{"1010001", "1010002"}));
    answers.give(false);
    several->click();
    QCOMPARE(window.staff().currentKey(), "1010001");
    QVERIFY(grid.editCell(grid.findRow("Hoten"), "ViewList", "0"));
    window.DoToolBar("save");
    QCOMPARE(db().value(editors).text(), QString(",1010002TS,1010002,"));
  }

  void aFieldHasRoomForEverybodysRight() {
    db().exec("update udeSysFields set listacc = null");
    const qint64 field =
        db().value("select ID from udeSysFields where tab = 'udehososv' and TenField = 'Hoten'").integer();
    QStringList staff;
    for (int i = 1; i <= 900; ++i) staff += QString::number(1010000 + i);
    lookups::saveFieldRights({{.id = field, .inRecord = true}}, staff);
    logInAs("GIAOVU1");
    gMaHs = staff.last();
    QVERIFY(IsFieldVisible("Hoten", "udehososv"));
  }

  void aMovedFieldStaysWhereItWasPut() {
    db().exec("update udeSysFields set stt = 10 where tab = 'udeQTHT'");  // as upgrades add fields
    udeFormat window;
    grid::Grid& grid = window.fields();
    const int row = grid.findRow("noidunghoc");
    grid.setCurrentCell(row, 1);
    window.DoToolBar("up");
    window.DoToolBar("save");
    window.DoToolBar("refresh");
    QCOMPARE(grid.findRow("noidunghoc"), row - 1);
  }

  /// The table of a later major takes none of them.
  void allMarksAreShownOnTheWebOrNone() {
    db().exec("update udediem10101 set viewWeb = 0");
    db().exec("update udediem10202 set viewWeb = null");
    db().exec("create unique index once on udediem10202 (viewWeb)");
    QVERIFY_THROWS_EXCEPTION(sql::Error, administration::showAllMarksOnWeb());
    const char* const shown = "select count(*) from udediem10101 where viewWeb = 1";
    QCOMPARE(db().value(shown).integer(), 0);
    db().exec("drop index once on udediem10202");
    administration::showAllMarksOnWeb();
    QVERIFY(db().value(shown).flag());
  }

  void placesKeepTheirOrder() {
    tmBrowseDP window;
    Answers answers;
    const auto press = [&](const char* code, const char* name, const char* button) {
      window.type(code, name);
      window.press(button);
    };
    const auto refused = [&](const char* code, const char* name, const char* button, const char* why) {
      answers.expectError(why);
      press(code, name, button);
    };
    refused("9901", "Huyện", "Thêm", "Không có mã Tỉnh");
    press("99", "Tỉnh Mới", "Thêm");
    press("9902", "Huyện Hai", "Thêm");
    press("9901", "Huyện Một", "Thêm");
    QCOMPARE(window.tree().childKeys("99"), QStringList({"9901", "9902"}));
    refused("9901", "Huyện Ba", "Thêm", "đã có");
    refused("990", "Huyện", "Thêm", "2, 4 hoặc 6");
    press("99", "Bà Rịa - Vũng Tàu", "Lưu");
    QCOMPARE(window.tree().node("99")->caption, QString("99 - Bà Rịa - Vũng Tàu"));
    window.tree().selectPath({"root"});
    window.tree().selectPath({"root", "99"});
    window.press("Lưu");  // the name as the boxes show it
    QCOMPARE(db().value("select TenDP from udeDiaPhuong where madp = '99'").text(), "Bà Rịa - Vũng Tàu");

    // Only another place's code was typed.
    answers.give(false);
    press(" 01 ", "Bà Rịa - Vũng Tàu", "Lưu");
    QVERIFY(answers.shown.last().contains("Hà Nội"));
    QCOMPARE(db().value("select TenDP from udeDiaPhuong where madp = '01'").text(), "Hà Nội");

    window.type("99", "Vũng Tàu");
    answers.give(QVariant());  // not done yet
    window.tree().selectPath({"root"});
    QCOMPARE(window.tree().currentNode()->key, "99");
    answers.give(true);
    window.tree().selectPath({"root"});
    QCOMPARE(window.tree().currentNode()->key, "root");
    QCOMPARE(db().value("select TenDP from udeDiaPhuong where madp = '99'").text(), "Vũng Tàu");

    // The click that has a new place stored finds the tree read anew.
    window.type("98", "Tỉnh Khác");
    answers.give(true);
    const QRect first = window.tree().visualItemRect(window.tree().topLevelItem(0)->child(0));
    QTest::mouseClick(window.tree().viewport(), Qt::LeftButton, {}, first.center());
    QCOMPARE(window.tree().currentNode()->key, "01");

    // The districts count also when they were never shown.
    window.press("Đọc");
    window.tree().selectPath({"root", "99"});
    refused("99", "", "Xóa", "cấp dưới");
    db().exec("insert into udeDiaPhuong (madp, TenDP, Loai) values ('99021', N'Trường', 'TR')");
    lookups::deletePlace("9902");  // a school of the province, not of this district
    QCOMPARE(lookups::wayTo(lookups::PlaceKind::Locality, "9901"), QStringList({"99", "9901"}));
  }

  /// Papers tell a province also for those who were born in one of its communes.
  void namesOfPlacesThatRecordsHaveAreAskedAbout() {
    lookups::addPlace(lookups::PlaceKind::Locality, "99", "Tỉnh");
    lookups::addPlace(lookups::PlaceKind::Locality, "9901", "Huyện");
    lookups::addPlace(lookups::PlaceKind::Locality, "990110", "Xã");
    lookups::addPlace(lookups::PlaceKind::School, "99011", "Trường");
    db().exec("update udeHoSoSV set NoiSinh = '990110' where mahs = (select min(mahs) from udeHoSoSV)");
    tmBrowseDP window;
    Answers answers;
    const auto rename = [&](const char* code, const char* name, const QVariant& sure) {
      window.type(code, name);
      if (sure.isValid()) answers.give(sure);
      window.press("Lưu");
      return lookups::nameOfPlace(code);
    };
    window.tree().selectPath({"root", "99", "99011"});
    QCOMPARE(rename("99011", "Trường Mới", {}), "Trường Mới");
    window.tree().selectPath({"root", "99"});
    QCOMPARE(rename("99", "Tỉnh Mới", false), "Tỉnh");
    QVERIFY2(answers.shown.last().endsWith("trong 1 hồ sơ"), qPrintable(answers.shown.last()));
    QCOMPARE(rename("9901", "Tỉnh", false), "Huyện");
    // The shown place is back, and nothing waits to be saved.
    window.press("Lưu");
    QCOMPARE(lookups::nameOfPlace("9901") + lookups::nameOfPlace("99"), "HuyệnTỉnh");
    QVERIFY(window.close());
    QCOMPARE(rename("99", "Tỉnh Mới", true), "Tỉnh Mới");
  }

  void deletionsOfPlacesTellWhoNamesThem() {
    db().exec("update udeHoSoSV set TNPTTH = null, NoiSinh = null");
    db().exec(
        "insert into udeDiaPhuong (madp, TenDP, Loai) values ('98', N'Tỉnh', 'DP'), ('01999', N'Cũ', 'TR')");
    db().exec("insert into udeTieuthuc (ma, ten) values ('H901055', N'THPT Mới')");
    db().exec("update udeHoSoSV set TNPTTH = '01999' where stt in (1, 2)");
    db().exec("update udeHoSoSV set NoiSinh = '98', DiaChiMa = '98' where stt = 1");
    const auto told = [](const char* where) {
      return QString("Đang có trong %1 hồ sơ")
          .arg(db().value(QString("select count(*) from udeHoSoSV where ") + where).integer());
    };
    tmBrowseDP window;
    Answers answers;
    window.tree().selectPath({"root", "98"});
    answers.give(false);
    window.press("Xóa");
    QVERIFY2(answers.shown.last().endsWith(told("stt = 1")), qPrintable(answers.shown.last()));
    answers.give(true);
    answers.give(false);
    window.press("Chuyển");
    QVERIFY2(answers.shown[2].endsWith(told("stt in (1, 2)")), qPrintable(answers.shown[2]));
  }

  void schoolsComeFromTheCategories() {
    db().exec("insert into udeDiaPhuong (madp, TenDP, Loai) values ('01999', N'Trường cũ', 'TR')");
    const char* count = "select count(*) from udeDiaPhuong where Loai = 'TR'";
    const qint64 before = db().value(count).integer();
    QCOMPARE(lookups::takeSchoolsFromCategories(true), 0);  // the dictionary's "H901" is no school's code
    db().exec("insert into udeTieuthuc (ma, ten) values ('H901055', N'THPT Mới')");
    const int schools = lookups::takeSchoolsFromCategories(false);
    QCOMPARE(schools, 1);
    QCOMPARE(lookups::takeSchoolsFromCategories(false), schools);
    QCOMPARE(db().value(count).integer(), before + schools);
    lookups::takeSchoolsFromCategories(true);
    QCOMPARE(db().value(count).integer(), schools);
    db().exec("delete from udeTieuthuc where left(ma, 2) = 'H9'");
    lookups::takeSchoolsFromCategories(true);
    QCOMPARE(db().value(count).integer(), schools);
  }

 private:
  QTemporaryDir folder_;
};

QTEST_MAIN(TestAdministration)
#include "tst_administration.moc"
