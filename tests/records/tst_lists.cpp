#include <QClipboard>
#include <QSplitter>
#include <QtTest>

#include "data/school/school.h"
#include "rules/administration/accounts.h"
#include "rules/catalog/studygroups.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/lostsecret.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/grades/entry/unitsheet.h"
#include "rules/records/photos.h"
#include "rules/records/staff.h"
#include "rules/records/studentnumbers.h"
#include "rules/records/studyresults.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/importing.h"
#include "tests/support/pages.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/lists/files/importpreview.h"
#include "windows/printing/reportpreview.h"
#include "windows/records/recordwindow.h"
#include "windows/records/stafflist.h"
#include "windows/records/studentlist.h"

/// The lists of students and staff, and the record window between them.
class Lists : public QObject {
  Q_OBJECT
  /// In its second year or later, with marks and fees.
  static TreeChoice runningClass() {
    const QString code = one("select min(Malop) from udeLop where ketthuc = 0 and Malop like '10101__A%'");
    return {"lo", code, one("select tenLop from udeLop where Malop = ?", {code})};
  }
  static TreeChoice newClass(char letter = 'K') {
    QString code = runningClass().code;
    code[7] = QLatin1Char(letter);
    db().exec("insert into udeLop (Malop, tenLop, khoa, ketthuc) values (?, ?, 'K', 0)", {code, "Lớp mới"});
    return {"lo", code, "Lớp mới"};
  }
  /// Older than those who are there, since with the same birth date it would be them.
  static void paste(grid::Grid& grid, int students) {
    const QString born = QString("5.3.%1").arg(2006 - grid.rowCount());
    QList<QStringList> rows;
    for (int i = 0; i < students; ++i)
      rows += QStringList{QString("trần văn %1").arg(QChar('z' - i % 26)), born, i % 2 ? "x" : ""};
    importInto(grid, rows, {"Hoten", "ngaySinh", "GioiTinh"}, grid.rowCount() + 1);
  }
  static void type(grid::Grid& sheet, const char* field, const QString& text) {
    QVERIFY2(sheet.editCell(sheet.findRow(field), "nd", text), field);
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    LoadOptions();
    gListChoice = {};
  }

  void aClassIsPastedSortedNumberedAndSaved() {
    const TreeChoice lop = newClass();
    Answers answers;
    udeListHosoSV list(lop);
    list.resize(1100, 520);
    list.show();
    paste(list.grid(), 40);
    list.DoToolBar("sort");
    list.DoToolBar("masv");
    QCOMPARE(list.grid().text(40, "mahs"), lop.code + "40");
    list.DoToolBar("masv1");
    list.findChild<QLineEdit*>("txtHe")->setText("1");
    list.findChild<QLineEdit*>("txtNganh")->setText("ABC");
    grab(list, "records-numbers");
    for (QPushButton* button : list.findChildren<QPushButton*>())
      if (button->text() == "Phát sinh") button->click();
    list.DoToolBar("save");
    QVERIFY(!list.hasChanges());
    QCOMPARE(count("udeHoSoSV where mahs like ?", {lop.code + '%'}), 40);
    QCOMPARE(one("select Hoten + ' ' + masv + ' ' + account + ' ' + khoa from udeHoSoSV where mahs = ? and "
                 "stt = 1",
                 {lop.code + "01"}),
             "Trần Văn A 231ABC0001 231ABC0001 K");
    QVERIFY(!list.grid().editCell(1, "mahs", lop.code + "77"));

    answers.expectError("Mã này đã tồn tại");
    list.grid().editCell(2, "masv", one("select min(masv) from udeHoSoSV where masv <> ''"));
    QCOMPARE(list.grid().text(2, "masv"), "231ABC0002");
    // What is copied down from the first row is his alone, and a number that two exchange is nobody's double.
    answers.give(true);
    answers.expectError("Mã này đã tồn tại");
    list.grid().setCurrentCell(1, "masv");
    list.DoToolBar("copy");
    QCOMPARE(list.grid().text(40, "masv"), "231ABC0040");
    list.grid().editCells({{1, "masv", "231ABC0002"}, {2, "masv", "231ABC0001"}});
    QCOMPARE(list.grid().text(1, "masv"), "231ABC0002");
  }

  /// The admissions fill in what is usual; here an empty field stays one.
  void savingARecordChangesNothingElse() {
    const QString student = runningClass().code + "01";
    db().exec("update udeHoSoSV set Doituong = '', TNPTTH = '', sohs = 45 where mahs = ?", {student});
    db().exec("update udeGoiHS set Nam = '20' + ?, Tuso = 1, Denso = 99", {student.mid(5, 2)});
    const auto fields = [&] {
      QStringList fields;
      const sql::Recordset record = db().query("select * from udeHoSoSV where mahs = ?", {student});
      for (const QString& column : record.columnNames())
        if (!isStampField(column) && !isField(column, {"Mobile"}))
          fields += column + '=' + record.first().text(column);
      return fields;
    };
    const QStringList before = fields();
    Answers answers;
    udeHoso record({"sv", student});
    type(record.grid(), "MOBILE", "0909");
    record.DoToolBar("save");
    QCOMPARE(one("select Mobile from udeHoSoSV where mahs = ?", {student}), "0909");
    QCOMPARE(fields(), before);
    udeListHosoSV list(runningClass());
    list.grid().editCell(1, "Mobile", "0910");
    list.DoToolBar("save");
    QCOMPARE(fields(), before);
  }

  void sortingToLookKeepsTheOrder() {
    const TreeChoice lop = newClass();
    Answers answers;
    udeListHosoSV list(lop);
    paste(list.grid(), 4);  // z to w
    list.DoToolBar("save");
    const auto names = [&] {
      QString letters;
      for (const sql::Row row :
           db().query("select Hoten from udeHoSoSV where mahs like ? order by stt", {lop.code + '%'}))
        letters += row.text(0).right(1);
      return letters;
    };
    list.grid().sort({{"Hoten"}});
    list.grid().editCell(1, "Mobile", "0909");
    paste(list.grid(), 1);
    list.DoToolBar("save");
    QCOMPARE(names(), "ZYXWZ");
    list.DoToolBar("sort");
    list.DoToolBar("save");
    QCOMPARE(names(), "WXYZZ");
    list.grid().setCurrentCell(1, "Hoten");
    list.DoToolBar("up");  // around the end
    list.DoToolBar("save");
    QCOMPARE(names(), "ZXYZW");
  }

  void anEmptySchoolGetsStaffAndStudents() {
    const QTemporaryDir folder;
    sql::Connection::createFile(folder.filePath("new.db"));
    sql::Connection empty({.server = sql::kEmbeddedServer, .database = folder.filePath("new.db")});
    school::createEmpty(empty);
    empty.copyTo(folder.filePath("copy.db"));
    useConnection(sql::Connection::memoryCopyOf(folder.filePath("copy.db")));
    logInAs("ADMIN");
    LoadOptions();
    db().exec("insert into udeDonvi (madv, tendv, isDaoTao) values ('101', 'Khoa', 1)");
    db().exec("insert into udeNganh (manganh, tennganh) values ('10101', 'Tin')");
    db().exec("insert into udeLop (Malop, tenLop, ketthuc) values ('1010125A21', 'Tin 25A', 0)");
    Answers answers;
    udeListHosoGV staff({"ko", "101", "Khoa"});
    staff.DoToolBar("new");
    staff.grid().editCell(1, "Hoten", "lê thị hoa");
    staff.DoToolBar("save");
    QList<administration::Account> accounts = administration::loadAccounts("101");
    QCOMPARE(accounts.size(), 1);
    accounts[0].account = "HOA";
    QCOMPARE(administration::saveAccounts(accounts).size(), 1);

    udeListHosoSV list({"lo", "1010125A21", "Tin 25A"});
    paste(list.grid(), 40);
    list.DoToolBar("save");
    QCOMPARE(count("udeHoSoSV where mahs like '1010125A21__'"), 40);
    udeHoso record({"sv", list.grid().rowKey(1)});
    for (const char* page : {"udeGiaDinh", "ddanh", "hocphi", "diem"}) record.openPage(page);
  }

  void faultsAreNamedAndNothingTypedIsLost() {
    Answers answers;
    udeListHosoSV list(runningClass());
    grid::Grid& rows = list.grid();
    for (const char* typed : {"31/02/2005", "1 2 07", "1207"})
      QVERIFY2(!rows.editCell(1, "ngaySinh", typed), typed);
    rows.setText(1, "ngaySinh", "31/02/2005");  // as old programs stored it
    rows.setRowChanged(1, true);
    rows.editCell(2, "Mobile", QString(51, '9'));
    list.DoToolBar("new");
    rows.editCell(rows.rowCount(), "Mobile", "0901");
    answers.expectError("Dòng 1, cột Ngày sinh");
    list.DoToolBar("save");
    QVERIFY(answers.shown.last().contains("Dòng 2, cột Di động: dài 51 ký tự"));
    QVERIFY(answers.shown.last().endsWith(QString("Họ và tên tại dòng: %1").arg(rows.rowCount())));
    QVERIFY(list.hasChanges() && rows.text(2, "Mobile").size() == 51);

    rows.editCell(1, "ngaySinh", "2005");
    rows.editCell(2, "Mobile", "0902");
    rows.editCell(rows.rowCount(), "Hoten", "Lê Mới");
    list.DoToolBar("save");
    QVERIFY(answers.shown.last().endsWith(QString("bắt buộc:\nDòng %1, cột Ngày sinh").arg(rows.rowCount())));
    QCOMPARE(one("select Mobile from udeHoSoSV where Hoten = ?", {"Lê Mới"}), "0901");
  }

  void aListThatIsPastedAgainChangesNothing() {
    const QString own = "0900000001";
    db().exec("update udeHoSoSV set Mobile = ? where mahs like ?", {own, runningClass().code + '%'});
    Answers answers;
    udeListHosoSV list(runningClass());
    grid::Grid& rows = list.grid();
    const auto paste = [&] {
      rows.setCurrentCell(1, "Mobile");
      QGuiApplication::clipboard()->setText("912345678\n987654321\n9,12E+08");
      rows.paste();
      return QStringList{rows.text(1, "Mobile"), rows.text(2, "Mobile"), rows.text(3, "Mobile")};
    };
    const QStringList whole{"0912345678", "0987654321", own};
    QCOMPARE(paste(), whole);
    QTest::keyClick(&rows, Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(rows.text(1, "Mobile") + rows.text(2, "Mobile"), own + own);
    QCOMPARE(paste(), whole);
    list.DoToolBar("save");
    QCOMPARE(one("select Mobile from udeHoSoSV where mahs = ?", {rows.rowKey(2)}), whole[1]);
    QVERIFY(paste() == whole && !list.hasChanges());
  }

  void whoIsReadAnewStaysTheCurrentOne() {
    udeListHosoSV list(runningClass());
    list.grid().setCurrentCell(5, "Mobile");
    const QString student = list.grid().rowKey(5);
    db().exec("update udeHoSoSV set stt = 0 where mahs = ?", {student});
    list.DoToolBar("refresh");
    QCOMPARE(list.grid().rowKey(list.grid().currentRow()), student);
  }

  /// Rows that were pasted get their codes only when they are stored.
  void newStudentsAreCountedInTheTree() {
    QStringList counted;
    const QScopedValueRollback<std::function<void(const QStringList&)>> counting(
        recountInTrees, [&](const QStringList& codes) { counted = codes; });
    const TreeChoice lop = newClass();
    udeListHosoSV list(lop);
    paste(list.grid(), 2);
    list.DoToolBar("save");
    QCOMPARE(counted, QStringList({lop.code + "01", lop.code + "02"}));
  }

  void twoClerksAddToOneClass() {
    udeListHosoSV mine(runningClass()), theirs(runningClass());
    const int row = mine.grid().rowCount() + 1;
    for (udeListHosoSV* list : {&mine, &theirs}) {
      list->DoToolBar("new");
      list->grid().editCell(row, "Hoten", list == &mine ? "Của Tôi" : "Của Bạn");
      list->grid().editCell(row, "ngaySinh", "2006");
      list->grid().editCell(1, list == &mine ? "Mobile" : "Email", "1");
    }
    QCOMPARE(mine.grid().text(row, "mahs"), theirs.grid().text(row, "mahs"));
    theirs.DoToolBar("save");
    mine.DoToolBar("save");
    QCOMPARE(one("select count(distinct mahs) from udeHoSoSV where Hoten like ?", {"Của %"}), "2");
    const QString own = one("select mahs from udeHoSoSV where Hoten = ?", {"Của Tôi"});
    QCOMPARE(mine.grid().text(mine.grid().findRow(own), "mahs"), own);
    QCOMPARE(one("select Mobile + Email from udeHoSoSV where mahs = ?", {mine.grid().rowKey(1)}), "11");
  }

  void statementsDoNotGrowWithTheClass() {
    const auto statementsFor = [](int students, char letter) {
      const TreeChoice lop = newClass(letter);
      {
        udeListHosoSV list(lop);
        paste(list.grid(), students);
        list.DoToolBar("save");
      }
      const qint64 before = db().statementCount();
      udeListHosoSV list(lop);
      for (int row = 1; row <= students; ++row) list.grid().editCell(row, "Mobile", "09");
      list.DoToolBar("save");
      return db().statementCount() - before;
    };
    statementsFor(5, 'K');
    QCOMPARE(statementsFor(200, 'L'), statementsFor(20, 'M'));
  }

  void rightsOnFieldsAndLockedClassesHold() {
    db().exec("update udeSysFields set trich = 0, listacc = case when TenField = 'Mobile' then ? else '' end",
              {',' + GetMaHsByAccount("GIAOVU1") + ','});
    logInAs("GIAOVU1");
    Answers answers;
    udeListHosoSV list(runningClass());
    answers.expectError("chưa được cấp quyền");
    QVERIFY(!list.grid().editCell(1, "Email", "a") && list.grid().editCell(1, "Mobile", "1"));
    list.grid().setText(2, "Email", "past the editor");
    answers.expectError("Dòng 2, cột Email: bạn không có quyền");
    list.DoToolBar("save");
    list.grid().setText(2, "Email", {});
    db().exec("update udeLop set KhoaHoso = 1");
    answers.expectError("đã khóa");
    list.DoToolBar("save");
    QCOMPARE(count("udeHoSoSV where Mobile = '1'"), 0);
  }

  void deletingSparesPayersAndTheTwinOfADouble() {
    const TreeChoice lop = runningClass();
    db().exec("insert into udeHoSoSV (mahs, Hoten, stt) values (?, 'Twin', 0)", {lop.code + "02"});
    Answers answers;
    udeListHosoSV list(lop);
    const int rows = list.grid().rowCount();
    list.grid().setCurrentCell(1, "Hoten");
    list.grid().select({1, 2, 2, 2});
    answers.give(true);
    answers.expectError("Đã thu học phí");
    list.DoToolBar("del");
    QCOMPARE(list.grid().rowCount(), rows - 1);
    QCOMPARE(list.grid().rowKey(1), lop.code + "01");
    QCOMPARE(count("udeHoSoSV where mahs = ?", {lop.code + "02"}), 1);
    QVERIFY(count("udeGiaDinh where mahs = ?", {lop.code + "02"}) > 0);
  }

  void aStudyGroupIsReadAndGetsItsMonitor() {
    const QString group =
        one("select top 1 malopHP from udeLopHocPhanCT group by malopHP order by count(*) desc");
    db().exec("update udeLopHocPhan set NgayBD = '2025-09-05', NgayKt = null where malopHP = ?", {group});
    // Who has cancelled it is listed, too: his registration can be deleted here.
    db().exec("update udeLopHocPhanCT set Huy = 1 where malopHP = ? and mahs = (select max(mahs) from "
              "udeLopHocPhanCT where malopHP = ?)",
              {group, group});
    Answers answers;
    udeListHosoSV list({"nh", group, "Nhóm"});
    QVERIFY(list.grid().title().endsWith("\nTừ ngày 05/09/2025"));
    const int members = list.grid().rowCount();
    QVERIFY(members > 1 && !list.grid().isEditable());
    for (const int row : {1, 2}) {
      list.grid().setCurrentCell(row, "Hoten");
      list.DoToolBar("loptruong");
    }
    QCOMPARE(one("select mahs from udeLopHocPhanCT where malopHP = ? and loptruong = 1", {group}),
             list.grid().rowKey(2));
    const QString gone = list.grid().rowKey(2);
    answers.give(true);
    list.DoToolBar("del");
    QCOMPARE(count("udeLopHocPhanCT where malopHP = ?", {group}), members - 1);
    catalog::Nhom_DangKy(group, {gone});
    QVERIFY(list.grid().findRow(gone) > 0);
    list.DoToolBar("refresh0");
    const int women = list.grid().rowCount();
    list.DoToolBar("refresh1");
    QCOMPARE(women + list.grid().rowCount(), members);
  }

  void theClassIsPrinted() {
    std::unique_ptr<QWidget> preview;
    const QScopedValueRollback shown(ShowChildForm,
                                     std::function([&](QWidget* window) { preview.reset(window); }));
    udeListHosoSV list(runningClass());
    list.DoToolBar("in");
    const report::Document& document = qobject_cast<udeRptPrev*>(preview.get())->document();
    pages::grab(document, "records-print");
    QVERIFY(pages::texts(document).contains(list.grid().text(1, "masv")));
  }

  void numbersAndFirstPasswords() {
    using namespace records;
    QCOMPARE(PhatSinhMaSV(prefixPattern("12", "SV", 1), 2, {"sv00000001"}),
             (QStringList{"SV00000002", "SV00000003"}));
    QVERIFY_THROWS_EXCEPTION(Refusal, PhatSinhMaSV(prefixPattern("3", "AB", 10), 1, {}));
    QVERIFY_THROWS_EXCEPTION(Refusal, builtPattern("2024", "1", "AB", 1));
    const QString lop = runningClass().code;
    db().exec(
        "update udeHoSoSV set matkhau = case when mahs in (?, ?) then '' else 'x' end, "
        "ngaySinh = case when mahs = ? then '5/3/2006' else '2006' end",
        {lop + "01", lop + "02", lop + "01"});
    QCOMPARE(KhoiTaoMatKhau(), 2);
    QCOMPARE(one("select matkhau from udeHoSoSV where mahs = ?", {lop + "01"}), ScramblePass("05/03/2006"));
    QCOMPARE(one("select matkhau from udeHoSoSV where mahs = ?", {lop + "02"}),
             ScramblePass(proposedWebPassword()));
  }

  void aLostUsualPasswordIsAskedForAgain() {
    SetSecretConfig(kWebPasswordSetting, "462");
    SetConfig(kWebPasswordSetting, GetConfig(kWebPasswordSetting).chopped(8) + "AAAAAAAA");
    QVERIFY(isSecretLost(kWebPasswordSetting));
    const QString student = runningClass().code + "01";
    db().exec("update udeHoSoSV set matkhau = case when mahs = ? then '' else 'x' end, ngaySinh = ''",
              {student});
    Answers answers;
    udeListHosoSV list(runningClass());
    list.grid().setCurrentCell(1, "Hoten");
    answers.give(QVariant());
    list.DoToolBar("changepass");
    QVERIFY(answers.shown.last().contains("không mở được"));
    answers.give("mới");
    answers.give(true);
    list.DoToolBar("mksv");
    QCOMPARE(one("select matkhau from udeHoSoSV where mahs = ?", {student}), ScramblePass("mới"));
  }

  void photosFollowTheirPeople() {
    const QTemporaryDir folder;
    SetConfig("pathanh", folder.path());
    const auto forget = qScopeGuard([] { SetConfig("pathanh", {}); });
    const QString student = runningClass().code + "01", target = newClass().code;
    const QString teacher = one("select max(mahs) from udeHosoGV where mahs like '101%'");
    QImage picture(30, 40, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    for (const QString& code : {student, teacher}) records::storePhoto(code, picture);
    // Two records under one code in the class are no reason to keep others out.
    for (int i = 0; i < 2; ++i)
      db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, 'x')", {target + "01"});
    QCOMPARE(records::moveStudents({student}, target, "ql_sv").failed, QStringList());
    QCOMPARE(QDir(folder.path()).entryList(QDir::Files), (QStringList{teacher + ".jpg", target + "02.jpg"}));
    SetConfig("nhacviec" + teacher, "Nộp điểm");
    const QString moved = records::ChuyenBoPhanGV({teacher}, "102").newCodes.value(teacher);
    QCOMPARE(GetConfig("nhacviec" + moved), "Nộp điểm");
    QVERIFY(!records::photoOf(moved).isNull() && records::photoOf(teacher).isNull());
  }

  void aStudyGroupsLockKeepsResults() {
    const sql::Recordset member = db().query("select mahs, malopHP from udeLopHocPhanCT order by mahs");
    const QString student = member.first().text(0).trimmed(), group = member.first().text(1).trimmed();
    db().exec("delete from udeDiemLock");
    db().exec("delete from udeRights where menukey = 'nhapdiemDaKhoa'");
    db().exec("update udeRights set quyen = 15 where menukey = 'ql_sv'");
    db().exec("insert into udeDiemLock (Malop, mahp, MaDiem, Loai, lock) values (?, ?, 'KD01', 1, 1)",
              {group, group.left(7)});
    logInAs("DAOTAO");
    QVERIFY_THROWS_EXCEPTION(Refusal, records::HuyKetQua(student, {group.left(7)}));
    db().exec("update udeDiemLock set lock = 0");
    db().exec("update udeTKB set hoanthanh = 1 where mahp = ?", {group.left(7)});
    QVERIFY_THROWS_EXCEPTION(Refusal, records::HuyKetQua(student, {group.left(7)}));
    db().exec("update udeTKB set hoanthanh = 0 where mahp = ?", {group.left(7)});
    records::HuyKetQua(student, {group.left(7)});
  }

  void aRecordNamesItsFieldsBesideOpenPanels() {
    const QString student = runningClass().code + "01";
    udeHoso record({"sv", student});
    record.resize(800, 500);
    record.show();
    grab(record, "record-narrow");
    grid::Grid& sheet = record.grid();
    const int year = sheet.findRow("NAMTN");
    sheet.setCurrentCell(year, "nd");
    QCOMPARE(sheet.cellRect(year, "tt").left(), 0);

    Answers answers;
    QVERIFY(!sheet.editCell(year, "nd", "20211") && sheet.editCell(year, "nd", "2021"));
    record.DoToolBar("save");
    QCOMPARE(one("select namTN from udeHoSoSV where mahs = ?", {student}), "2021");
    sheet.editCell(sheet.findRow("MOBILE"), "nd", QString(51, '9'));
    answers.expectError("Di động: dài 51 ký tự");
    record.DoToolBar("save");
  }

  void aClosedPanelGivesTheKeysToTheRows() {
    QSplitter window;
    auto* list = new udeListHosoSV(runningClass());
    window.addWidget(list);
    window.addWidget(new QLineEdit);
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    list->DoToolBar("masv1");
    chooseIn(*list, "cboKhoa", "2025");
    for (QPushButton* button : list->findChildren<QPushButton*>())
      if (button->text() == "Đóng") {
        button->setFocus();
        button->click();
      }
    QVERIFY(list->grid().hasFocus());
    list->DoToolBar("masv1");
    QCOMPARE(list->findChild<ui::ComboList*>("cboKhoa")->currentText(), "2025");  // as the user chose
  }

  void theNextRecordKeepsTheKeys() {
    QSplitter window;
    auto* record = new udeHoso({"sv", runningClass().code + "01"});
    window.addWidget(new QLineEdit);
    window.addWidget(record);
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    record->openPage("udeGiaDinh");
    record->grid().setFocus();
    record->choose({"sv", runningClass().code + "02"});
    QVERIFY(record->grid().hasFocus());
  }

  void resultsStandAsInTheMarkSheet() {
    const QString student = runningClass().code + "01";
    udeHoso record({"sv", student});
    record.openPage("diem");
    grid::Grid& list = record.grid();
    int compared = 0;
    for (int row = 1; row <= list.rowCount(); ++row) {
      if (list.rowKey(row).isEmpty()) continue;
      const grades::UnitSheet sheet(list.rowKey(row), student.left(10), {student});
      for (int before = 0; const grades::MarkColumn& column : sheet.columns()) {
        const int place = list.visualColumn(column.key);
        if (place == 0) continue;  // without a mark
        QVERIFY2(place > before, qPrintable(list.rowKey(row) + ' ' + column.caption));
        before = place;
        ++compared;
      }
    }
    QVERIFY(compared > 10);
    record.resize(1300, 600);
    grab(record, "results");
  }

  /// What a filter hides isn't cancelled, ticked or not.
  void onlyTheUnitsShownAreCancelled() {
    const QString student = runningClass().code + "01",
                  marks = "udediem" + student.left(5) + " where mahs = ? and mahp = ?";
    udeHoso record({"sv", student});
    record.openPage("diem");
    grid::Grid& list = record.grid();
    QList<int> rows;
    for (int row = 1; row <= list.rowCount(); ++row)
      if (count(marks, {student, list.rowKey(row)}) > 0) rows += row;
    QVERIFY(rows.size() > 1);
    const QString shown = list.rowKey(rows[0]), hidden = list.rowKey(rows[1]);
    const QString name = list.text(rows[0], "TenHP"), hiddenName = list.text(rows[1], "TenHP");
    for (const int row : rows.first(2)) QVERIFY(list.editCell(row, "Huy", "1"));
    list.setRowVisible(rows[1], false);
    Answers answers;
    answers.give(true);
    record.DoToolBar("save");
    QVERIFY(answers.shown.value(0).contains(name) && !answers.shown.value(0).contains(hiddenName));
    QCOMPARE(count(marks, {student, shown}), 0);
    QVERIFY(count(marks, {student, hidden}) > 0);
  }

  void theListFollowsTheRecordWindow() {
    const QTemporaryDir folder;
    QImage picture(300, 400, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    picture.save(folder.filePath("new.png"));
    Answers answers;
    udeListHosoSV list(runningClass());
    const QString student = list.grid().rowKey(1);
    list.grid().editCell(2, "Mobile", "not saved yet");
    udeHoso record({"sv", student});
    record.resize(1100, 520);
    record.show();
    record.grid().setCurrentCell(record.grid().findRow("HOTEN"), "nd");
    QTest::keyClicks(&record.grid(), "Lan");
    const auto* why = record.grid().viewport()->findChild<QLabel*>("halt");
    QVERIFY2(why->text().contains("Danh sách sinh viên của lớp"), qPrintable(why->text()));
    QTest::keyClick(&record.grid(), Qt::Key_Escape);
    QVERIFY(!record.grid().isRowChanged(record.grid().currentRow()));
    type(record.grid(), "DOITUONG", "Hộ nghèo");
    type(record.grid(), "BTVH", "1");
    type(record.grid(), "NGAYNOPHS", "1.9.24");
    type(record.grid(), "TIENVAY", "nhiều");
    answers.expectError("Tiền vay");
    record.DoToolBar("save");
    type(record.grid(), "TIENVAY", "5000");
    answers.give(QString(__FILE__));
    answers.expectError("Không đọc được ảnh");
    record.DoToolBar("chonanh");
    answers.give(folder.filePath("new.png"));
    record.DoToolBar("chonanh");
    db().exec("update udeHoSoSV set Email = 'theirs', NGUOISUA = 'x' where mahs = ?", {student});
    record.DoToolBar("save");
    QCOMPARE(
        one("select Email from udeHoSoSV where mahs = ? and btvh = 1 and TienVay = 5000 and ngaynopHS = ?",
            {student, QDate(2024, 9, 1)}),
        "theirs");
    QCOMPARE(records::photoOf(student).size(), picture.size());
    QCOMPARE(list.grid().text(1, "Doituong"), "Hộ nghèo");
    QVERIFY(list.hasChanges() && list.grid().text(2, "Mobile") == "not saved yet");
    record.grid().setCurrentCell(9, "nd");
    grab(record, "records-sheet");

    SetConfig("pathanh", folder.path());
    records::storePhoto(student, picture.scaled(30, 40));
    QCOMPARE(QImage(GetHinhPath(student)).width(), 30);

    // The photos' folder is lost: a row that is typed beside a new one waits for it, and comes once.
    record.openPage("udeGiaDinh");
    const qsizetype relatives = count("udeGiaDinh where mahs = ?", {student});
    record.grid().editCell(record.grid().rowCount(), 2, "Bà");
    answers.give(folder.filePath("new.png"));
    record.DoToolBar("chonanh");
    SetConfig("pathanh", folder.filePath("new.png"));
    answers.expectError("Không ghi được");
    record.DoToolBar("save");
    SetConfig("pathanh", folder.path());
    record.DoToolBar("save");
    QCOMPARE(count("udeGiaDinh where mahs = ?", {student}), relatives + 1);
  }

  /// It counts for terms that are over, too. Who begins later is exempt in them, or sits their exams later.
  void theTickForGeneralEducationNamesTheAveragesThatItChanges() {
    const TreeChoice lop = runningClass();
    const QString unit = one("select min(mahp) from udeHocBong where Malop = ? and lanhb = 1", {lop.code});
    SetConfig("btvh", "1");
    db().exec("update udeSysFields set ViewList = 1 where TenField = 'btvh'");
    db().exec("update udeHocPhan set btvh = 1 where mahp = ?", {unit});
    db().exec("update udeHoSoSV set btvh = case when right(mahs, 2) < '04' then 0 else 1 end");
    db().exec("delete from udediem10101 where mahp = ? and right(mahs, 2) < '04'", {unit});
    const auto ticked = [&] {
      QString ticks;
      for (const sql::Row row :
           db().query("select top 5 btvh from udeHoSoSV where mahs like ? order by mahs", {lop.code + '%'}))
        ticks += row.text(0);
      return ticks;
    };
    Answers answers;
    udeListHosoSV list(lop);
    const auto tick = [&](const QString& serial) {
      QVERIFY(list.grid().editCell(list.grid().findRow(lop.code + serial), "btvh", "1"));
      list.DoToolBar("save");
    };
    answers.give(false);
    tick("01");
    QVERIFY2(answers.shown.last().contains(GetHoSoSV(lop.code + "01").name + ": 5.32 → 4.18 (học kỳ 1)\n"),
             qPrintable(answers.shown.last()));
    QCOMPARE(ticked(), "00011");
    QVERIFY(list.hasChanges());
    answers.give(true);
    list.DoToolBar("save");
    QCOMPARE(ticked(), "10011");

    db().execMany("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)",
                  {{lop.code + "02", unit, 0}, {lop.code + "03", unit, 1}});
    tick("02");
    tick("03");
    QCOMPARE(ticked(), "11111");

    udeHoso record({"sv", lop.code + "04"});
    type(record.grid(), "BTVH", "0");
    answers.give(false);
    record.DoToolBar("save");
    QVERIFY(record.hasChanges());
    QCOMPARE(ticked(), "11111");
    answers.give(true);
    record.DoToolBar("save");
    QCOMPARE(ticked(), "11101");
  }

  void pagesAreEditedAndResultsCancelled() {
    const QString student = runningClass().code + "01";
    db().exec(
        "insert into udeDiemdanh (mahs, mahp, ngay, Loai, SoTietVang, HPChiTiet) "
        "select top 2 ?, mahp, ?, 'KLT', 2, stt from udeHocPhanCT where Malop = ? order by ID",
        {student, kSmallSchoolDay, runningClass().code});
    Answers answers;
    udeHoso record({"sv", student});
    record.resize(1100, 520);
    record.show();
    for (const char* page : {"udeGiaDinh", "ddanh", "hocphi", "diem"}) {
      record.openPage(page);
      QVERIFY2(record.grid().rowCount() > 1, page);
      grab(record, QString("records-page-") + page);
    }
    const QString unit = record.grid().rowKey(2), marks = "udediem10101 where mahs = ? and mahp = ?";
    QCOMPARE(record.grid().number(2, "KD10"),
             one("select diem from " + marks + " and lan = 100", {student, unit}).toDouble());
    record.grid().setCurrentCell(2, "TenHP");
    record.DoToolBar("del");
    answers.give(true);
    record.DoToolBar("save");
    QCOMPARE(count(marks, {student, unit}), 0);
    QVERIFY(count(marks, {student, record.grid().rowKey(3)}) > 0);

    record.openPage("udeGiaDinh");
    const qsizetype relatives = count("udeGiaDinh where mahs = ?", {student});
    record.grid().select({1, 2, 1, record.grid().columnCount()});
    QTest::keyClick(&record.grid(), Qt::Key_Delete);
    answers.give(true);
    record.DoToolBar("save");
    QCOMPARE(count("udeGiaDinh where mahs = ?", {student}), relatives - 1);

    db().exec("delete from udeKyLuat");
    db().exec("delete from udeLockRL");
    record.openPage("udeKyLuat");
    record.grid().editCell(1, "MaHinhThuc", "Khiển trách");
    answers.expectError("Phải nhập học kỳ. Dòng: 1");
    record.DoToolBar("save");
    record.grid().editCell(1, "Nam", "2023");
    for (const char* term : {"1", "2"}) {  // the second save finds the row of the first
      record.grid().editCell(1, "HocKy", term);
      record.DoToolBar("save");
    }
    QCOMPARE(one("select sum(HocKy) from udeKyLuat where mahs = ?", {student}), "2");
    answers.expectError("không có trang");
    record.openPage("udeRights");
  }

  void graduatesAreClassifiedUnderEveryRegulation() {
    for (const sql::Row graduate : db().query("select min(mahs) from udeHoSoSV where lydoluu = 'LD01' group "
                                              "by left(mahs, 3), substring(mahs, 9, 2)")) {
      const records::StudyResults results = records::studyResultsOf(graduate.text(0));
      const double mark = results.graduation.mark.value_or(0);
      QVERIFY2(mark > 0 &&
                   mark <= std::max(results.average.value_or(0), results.graduation.exam.value_or(0)) + 0.5,
               qPrintable(graduate.text(0)));
    }
  }

  void aClassListMarksWhoHasLeft() {
    udeListHosoSV list(runningClass());
    const auto marked = [&] {
      QStringList rows;
      for (int row = 1; row <= list.grid().rowCount(); ++row)
        if (list.grid().cellBack(row, "Hoten") == QColor(255, 255, 0)) rows += list.grid().rowKey(row);
      return rows.join(' ');
    };
    db().exec("update udeHoSoSV set luu = 0 where mahs like ?", {runningClass().code + '%'});
    list.DoToolBar("refresh");
    QCOMPARE(marked(), "");
    const QString student = list.grid().rowKey(2);
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {student});
    list.DoToolBar("refresh");
    QCOMPARE(marked(), student);
  }

  void aRecordHasNoAverageOfWhatIsStillOpen() {
    const QString student = one("select min(mahs) from udeHoSoSV where mahs like ? and isnull(luu, 0) = 0",
                                {runningClass().code + '%'});
    const records::StudyResults results = records::studyResultsOf(student);
    QVERIFY(results.terms.first().average && !results.terms.last().average && !results.average);
  }

  /// Here everybody but the archived.
  void anImportKnowsWhomAFilterHides() {
    gListChoice.recordKinds = {"LT"};
    Answers answers;
    udeListHosoSV students(runningClass());
    udeListHosoGV staff({"ko", "101", "Khoa"});
    const auto ownerOf = [](PersonList& list, const QString& person) {
      QGuiApplication::clipboard()->setText("Họ và tên\tNgày sinh\n" + person + '\n');
      list.DoToolBar("excel");
      auto* import = list.findChild<tmClipImport*>();
      return import ? import->cells().text(3, 1) : QString();
    };
    const char* const first =
        "select top 1 Hoten + char(9) + ngaySinh from %1 where isnull(luu, 0) = 0 and "
        "mahs like ? order by mahs";
    const QString student = one(QString(first).arg("udeHoSoSV"), {runningClass().code + '%'}),
                  teacher = one(QString(first).arg("udeHosoGV"), {"101%"});
    QCOMPARE(ownerOf(students, student), "→ " + student.section('\t', 0, 0));
    QCOMPARE(ownerOf(staff, teacher), "→ " + teacher.section('\t', 0, 0));
    QCOMPARE(gListChoice.recordKinds, QStringList{"LT"});
  }

  void anImportKnowsAnEmptyClass() {
    const QString code = runningClass().code;
    db().exec("delete from udeHoSoSV where mahs like ?", {code + '%'});
    udeListHosoSV students({"lo", code, "Lớp"});
    QCOMPARE(students.grid().rowCount(), 0);
    QGuiApplication::clipboard()->setText("Họ và tên\tLớp\nLý Xa\tHàn 1\nLý Gần\t" + GetLopHPInfo(code));
    students.DoToolBar("excel");
    const grid::Grid& lines = students.findChild<tmClipImport*>()->cells();
    QCOMPARE(lines.text(3, 1), "lớp khác: Hàn 1");
    QCOMPARE(lines.text(4, 1), "mới");
  }

  void staffAreEnteredAndMovedWithAllTheyHave() {
    const QString teacher = GetMaHsByAccount("GV10103");
    db().exec("insert into udeHosoGV (mahs, Hoten, luu) values ('1120002', 'Hidden', 1)");
    gListChoice.recordKinds = {"HT"};
    Answers answers;
    udeListHosoGV list({"ko", "112", "Phòng"});
    list.DoToolBar("new");
    list.grid().editCell(2, "Hoten", "cô giáo mới");
    list.DoToolBar("save");
    QCOMPARE(one("select mahs from udeHosoGV where Hoten = ?", {"Cô Giáo Mới"}), "1120003");

    const auto holdings = [](const QString& code) {
      return QList{count("udeRights where mahs = ?", {code}), count("udeTKB_GV where MaGV = ?", {code}),
                   count("udeQTHT_GV where mahs = ?", {code})};
    };
    const QList<int> held = holdings(teacher);
    logInAs("DAOTAO");
    QVERIFY_THROWS_EXCEPTION(Refusal, records::ChuyenBoPhanGV({teacher}, "112"));
    logInAs("ADMIN");
    gClipGV = {teacher, "1120003"};
    answers.give(true);
    list.DoToolBar("clipmove");
    QCOMPARE(answers.shown.last(), "1 hồ sơ được chuyển vào bộ phận mới");
    QCOMPARE(GetMaHsByAccount("GV10103"), "1120004");
    QCOMPARE(holdings("1120004"), held);

    logInAs("DAOTAO");
    records::ChuyenMaGV("1120004", "1120003");
    QCOMPARE(holdings("1120003"), (QList{0, held[1], held[2]}));
    db().exec("update udeSysFields set listacc = ',1120004,1120004TS,1120003,'");
    DeleteHoSoGV({"1120004"});
    QCOMPARE(one("select max(listacc) from udeSysFields"), ",1120003,");
  }
};

QTEST_MAIN(Lists)
#include "tst_lists.moc"
