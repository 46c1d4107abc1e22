#include <QCheckBox>
#include <QDialog>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QToolButton>
#include <QtTest>

#include "grid/listing.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/pages.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/lists/menu/gridcolumns.h"
#include "windows/lists/menu/gridmenu.h"
#include "windows/printcentre/commands.h"
#include "windows/printcentre/storedlistwindow.h"
#include "windows/printcentre/userreports/reportlist.h"
#include "windows/printcentre/userreports/reportview.h"
#include "windows/printcentre/userreports/reportwizard.h"
#include "windows/printing/reportpreview.h"
#include "windows/shared/conditions/conditioneditor.h"

using namespace printcentre;

namespace {

void addField(ReportWizard& wizard, const QString& field) {
  for (int row = 1; row <= wizard.fields().rowCount(); ++row)
    if (wizard.fields().code(row, 1).compare(field, Qt::CaseInsensitive) == 0) {
      wizard.fields().setCurrentCell(row, 1);
      return wizard.findChild<QToolButton*>("right")->click();
    }
  QFAIL(qPrintable(field));
}

UserReport reportOf(const QList<ReportColumn>& columns) { return {.title = "Thử", .columns = columns}; }

}  // namespace

class UserReports : public QObject {
  Q_OBJECT
  std::unique_ptr<QTemporaryDir> folder_;
  std::vector<std::unique_ptr<QWidget>> shown_;

 private slots:
  void initTestCase() {
    ui::applyStyle();
    addCommands(CommandRegistry::instance());
    ShowChildForm = [this](QWidget* window) { shown_.emplace_back(window); };
  }
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    sys::setAppFolder(folder_->path());
    useSmallSchool();
  }
  void cleanup() { shown_.clear(); }

  void aReportIsBuiltSavedRunPrintedAndExported() {
    Answers answers;
    udeListBaoCao list;
    list.DoToolBar("new");
    ReportWizard& wizard = *list.findChild<ReportWizard*>();
    answers.expectError("Không có cột dữ liệu");
    press(wizard, "Lưu");
    for (const char* field : {"GioiTinh", "ngaySinh", "GioiTinh", "masv"}) addField(wizard, field);
    grid::Grid& columns = wizard.columns();
    QCOMPARE(columns.rowCount(), 3);
    columns.chooseItem(3, "sapxep", {.text = "Giảm dần", .key = "Giảm dần"});
    wizard.findChild<QToolButton*>("up")->click();
    columns.editCell(1, "hienthi", "0");
    answers.giveDialog([&](QDialog& dialog) {
      dialog.findChild<ConditionEditor*>()->setRows({{.field = "GioiTinh", .value = "0"}});
      answers.expectError("Phải xác định tên gọi điều kiện");
      dialog.accept();
      dialog.findChild<QLineEdit*>("txtTen")->setText("Nữ");
      grab(dialog, "userreport-condition");
      dialog.accept();
      return true;
    });
    emit columns.buttonClicked(1, columns.column("dk"));
    grab(wizard, "userreport-wizard");
    answers.expectError("Phải có tên báo cáo");
    press(wizard, "Lưu");
    wizard.findChild<QLineEdit*>("tenbc")->setText("Nữ sinh viên");
    grab(wizard, "userreport-texts");
    answers.give(reportFolder() + "nu.bcr");
    press(wizard, "Lưu");
    QCOMPARE(list.list().text(1, "ten"), QString("Nữ sinh viên"));

    list.DoToolBar("open");
    auto& view = static_cast<ReportView&>(*shown_.at(0));
    grid::Grid& rows = view.list();
    QStringList found, expected;
    for (int row = 1; row <= rows.rowCount(); ++row)
      if (!rows.rowKey(row).isEmpty()) found += rows.rowKey(row);
    for (const sql::Row row : db().query("select mahs from udeHoSoSV where isnull(GioiTinh, 0) = 0 order by "
                                         "left(mahs, 10), masv desc, mahs"))
      expected += row.text(0);
    QCOMPARE(found, expected);
    QCOMPARE(rows.text(1, "~tt"), QString("***"));
    QCOMPARE(rows.column("udeHoSoSV_GioiTinh"), 0);
    QCOMPARE(rows.column("udeHoSoSV_masv"), 4);
    view.resize(1000, 500);
    grab(view, "userreport-view");

    rows.changeColumn(4, [](grid::Column& column) { column.width = 222; });
    view.DoToolBar("save");
    QCOMPARE(ReportView(reportFolder() + "nu.bcr").list().columnAt(4).width, 222);

    currentChoice = [&] { return TreeChoice{"lo", expected.first().left(10)}; };
    view.findChild<QCheckBox*>()->click();
    currentChoice = [] { return TreeChoice(); };
    QCOMPARE(rows.rowCount() - 1, expected.filter(expected.first().left(10)).size());
    view.DoToolBar("view");
    const report::Document& paper = static_cast<udeRptPrev&>(*shown_.at(1)).document();
    pages::grab(paper, "userreport", 1);
    QVERIFY(pages::texts(paper).contains("NỮ SINH VIÊN") && pages::texts(paper).contains(expected.first()));

    const QString exported = folder_->filePath("nu.xlsx");
    answers.give(exported);
    answers.give(false);
    RunGridMenu({.grid = rows, .column = 2, .rights = view.rights()}, "g_excel");
    QVERIFY(QFileInfo(exported).size() > 0);
  }

  void eachReportKeepsItsOwnColumns() {
    const auto isShown = [](const char* file) {
      ReportView view(reportFolder() + file);
      view.show();
      return !view.list().columnAt("udeHoSoSV_masv").hidden;
    };
    for (const char* file : {"a.bcr", "b.bcr"})
      SaveCustRep(reportFolder() + file, reportOf({{"udeHoSoSV", "masv", "Số thẻ"}}));
    {
      ReportView view(reportFolder() + "a.bcr");
      view.show();
      Answers answers;
      answers.giveDialog([](QDialog& dialog) {
        grid::Grid& columns = static_cast<GridColumns&>(dialog).columns();
        columns.setChecked(columns.findRow("udeHoSoSV_masv"), "shown", false);
        return true;
      });
      RunGridMenu({.grid = view.list(), .column = 1, .window = "ReportView"}, "g_cot");
    }
    QVERIFY(!isShown("a.bcr"));
    QVERIFY(isShown("b.bcr"));
  }

  void aTextMayLieInARange() {
    using enum statistics::Comparison;
    const RecordField number = statistics::searchableFields("udeHoSoSV", {"TenField = 'masv'"}).first();
    QVERIFY(std::ranges::count(statistics::comparisonItems(number), int(AtLeast), &ui::ComboItem::number));
    const sql::Recordset last = db().query("select top 3 masv from udeHoSoSV order by masv desc");
    const statistics::ConditionRow from{.field = "masv", .comparison = AtLeast, .value = last.row(2).text(0)};
    int students = 0;
    for (const ReportRow& row :
         RunReport(reportOf({{.table = "udeHoSoSV", .field = "masv", .condition = {from}}})))
      students += !row.further;
    QCOMPARE(students, 3);
  }

  void birthDatesSortByTheCalendar() {
    const QString cls = db().value("select min(left(mahs, 10)) from udeHoSoSV where mahs like '1%'").text();
    db().exec("delete from udeHoSoSV where mahs like ? and right(mahs, 2) > '05'", {cls + '%'});
    const QStringList born{"không rõ", "2/2007", "30/1/2007", "31/12/2006", "5.3.07"};
    for (int i = 0; i < born.size(); ++i)
      db().exec("update udeHoSoSV set ngaySinh = ? where mahs = ?",
                {born[i], cls + QString("0%1").arg(i + 1)});
    for (const auto& [way, order] : {std::pair(Sort::Ascending, "43251"), {Sort::Descending, "52341"}}) {
      QString ends;
      for (const ReportRow& row :
           RunReport(reportOf({{.table = "udeHoSoSV", .field = "ngaySinh", .sort = way}}), cls))
        ends += row.code.back();
      QCOMPARE(ends, order);
    }
  }

  void aFileKeepsEverything() {
    UserReport report{"Tên", "Mô tả", false, false, false, false, "Đầu\ntrang", "Cuối", {40, 120}};
    report.columns = {{"udeHosoGV",
                       "Email",
                       "Thư",
                       "Có thư",
                       {{.field = "Email", .comparison = statistics::Comparison::NotEqual}},
                       Sort::Descending,
                       {},
                       false,
                       Alignment::Centre}};
    SaveCustRep(reportFolder() + "a.bcr", report);
    QCOMPARE(LoadCustRep(reportFolder() + "a.bcr"), report);
    logInAs("HIEUTRUONG");
    QVERIFY_THROWS_EXCEPTION(Refusal, SaveCustRep(reportFolder() + "a.bcr", report));
    QVERIFY_THROWS_EXCEPTION(Refusal, deleteReport(reportFolder() + "a.bcr"));
  }

  void aDamagedOrHostileFileRunsNothing_data() {
    QTest::addColumn<QByteArray>("content");
    const auto with = [](const ReportColumn& column) { return storedForm(reportOf({column})); };
    const QByteArray sound = with({.table = "udeHoSoSV", .field = "masv", .sort = Sort::Ascending});
    QTest::newRow("empty") << QByteArray();
    QTest::newRow("cut") << sound.left(sound.size() / 2);
    QTest::newRow("sort") << QByteArray(sound).replace("\"asc\"", "\"asc; drop table udeLop\"");
    QTest::newRow("password") << with({"udeHoSoSV", "MatKhau"});
    QTest::newRow("table") << with({"udeConfig", "VarValue"});
    QTest::newRow("field") << with({"udeHoSoSV", "masv from udeHosoGV --"});
    QTest::newRow("condition") << with(
        {.table = "udeHoSoSV", .field = "masv", .condition = {{.field = "MatKhau"}}});
  }
  void aDamagedOrHostileFileRunsNothing() {
    QFETCH(QByteArray, content);
    QDir().mkpath(reportFolder());
    QFile file(reportFolder() + "la.bcr");
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(content);
    file.close();
    udeListBaoCao list;
    QVERIFY(QStringList({"Thử", "la.bcr (không đọc được)"}).contains(list.list().text(1, "ten")));
    QVERIFY_THROWS_EXCEPTION(Refusal, ReportView(file.fileName()));
  }

  void rowsKeepToTheScope() {
    logInAs("GIAOVU2");
    UserReport ofStaff = reportOf({{"udeHosoGV", "MaChucvu"}});
    ofStaff.ofStudents = false;
    for (const UserReport& report : {reportOf({{"udeHoSoSV", "masv"}}), ofStaff}) {
      const QList<ReportRow> rows = RunReport(report);
      QVERIFY(!rows.isEmpty());
      for (const ReportRow& row : rows) QVERIFY2(!row.code.startsWith("101"), qPrintable(row.code));
    }
  }

  void aPageGivesFurtherRows() {
    const QString student = db().value("select min(mahs) from udeHoSoSV").text();
    db().exec("delete from udeQTHT where mahs = ?", {student});
    for (const char* place : {"B", "A"})
      db().exec("insert into udeQTHT (mahs, NoiHocTap) values (?, ?)", {student, place});
    const UserReport report = reportOf(
        {{"udeHoSoSV", "masv"}, {.table = "udeQTHT", .field = "NoiHocTap", .sort = Sort::Ascending}});
    const QList<ReportRow> rows = RunReport(report, student);
    QCOMPARE(rows.size(), 2);
    QVERIFY(!rows[0].further && !rows[0].cells[0].isEmpty() && rows[1].further);
    QCOMPARE(rows[1].cells, (QStringList{"", "B"}));
    const QString path = folder_->filePath("pages");
    SaveCustRep(path, report);
    ReportView view(path);
    QVERIFY(!grid::isHeadingRow(view.list(), view.list().findRow(student)));  // or it prints as one
  }

  /// Every field that the wizard offers can be shown and sorted by.
  void everyOfferedFieldRuns() {
    for (const bool ofStudents : {true, false})
      for (const FieldGroup& group : reportFields(ofStudents)) {
        UserReport report{.ofStudents = ofStudents};
        for (const RecordField& field : group.fields)
          report.columns.append({.table = group.table, .field = field.name, .sort = Sort::Ascending});
        QVERIFY(!RunReport(report).isEmpty());
      }
  }

  void theClipboardIsStoredRenamedOpenedAndDeleted() {
    Answers answers;
    const QString cls = db().value("select min(malop) from udeLop").text();
    const QStringList team{cls + "02", cls + "01"};
    gClipSV = team;
    answers.give("Đội bóng");
    CommandRegistry::instance().find("clip_luu")->action({});
    gClipSV = {cls + "03"};

    udeBaoCao1 window(statistics::ListKind::Students);
    const int row = window.list().rowCount();
    window.list().setCurrentCell(row, "tenBC");
    for (const char* title : {"Đội cờ ", "Đội văn nghệ"}) {  // the first is stored without its blank
      window.list().editCell(row, "tenBC", title);
      press(window, "Lưu");
    }
    QCOMPARE(storedLists(statistics::ListKind::Students).last().title, QString("Đội văn nghệ"));
    press(window, "Chọn");
    QCOMPARE(gClipSV, team);
    grab(window, "storedlists");
    answers.give(true);
    press(window, "Xóa");
    QCOMPARE(storedLists(statistics::ListKind::Students).size(), row - 1);
  }
};

QTEST_MAIN(UserReports)
#include "tst_userreports.moc"
