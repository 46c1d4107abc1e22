#include <QDoubleSpinBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QTest>

#include "report/page.h"
#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/clock.h"
#include "system/machine.h"
#include "tests/lists/marklist.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "windows/base/commands.h"
#include "windows/base/gridhelpers.h"
#include "windows/printing/designedblank.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/reportoptions.h"
#include "windows/printing/reportpreview.h"
#include "windows/printing/showreport.h"

class TestPrinting : public QObject {
  Q_OBJECT
  QTemporaryDir folder;
  std::unique_ptr<QWidget> shown;

  QString page() const { return static_cast<udeRptPrev&>(*shown).document().pageText(0); }

 private slots:
  void initTestCase() {
    useSmallSchool();
    sys::setAppFolder(folder.path() + '/');
    ShowChildForm = [this](QWidget* window) { shown.reset(window); };
  }

  void optionsChangeTheNextReport() {
    Answers answers;
    grid::Grid list;
    fillMarkList(list);
    udeRptOption options(gridTemplateFile(list), list.layoutName());
    options.findChildren<QPlainTextEdit*>().first()->setPlainText("BẢNG ĐIỂM\nLớp A");
    auto* height = options.findChild<QDoubleSpinBox*>();
    height->selectAll();
    QTest::keyClicks(height, "7,5");
    options.accept();
    QCOMPARE(options.result(), int(QDialog::Accepted));
    QCOMPARE(udeRptOption(gridTemplateFile(list), list.layoutName()).findChild<QDoubleSpinBox*>()->value(),
             7.5);
    list.setPrintInfo(JoinLayoutValues("", "1050012", "Học kỳ 3", "Phòng A101"));
    ShowReport(list, {.rptFieldFoot = "Hết danh sách"});
    for (const char* text : {"BẢNG ĐIỂM", "Lớp A", "HỌC KỲ 3", "Phòng A101", "Hết danh sách", "Xếp loại"})
      QVERIFY2(page().contains(text), text);
  }

  void blankCarriesTheStudentsTexts() {
    const qint64 blank =
        db().insert("insert into udemauIn (tenThe, Rong, dai) values (?, ?, ?)", {"Bằng", 200, 140});
    const QString key = QString::number(blank);
    const auto place = [&](int index, const char* font, bool hidden) {
      db().exec(
          "insert into UdeChitietIn (mathe, Indexs, Trai, Tren, Rong, cao, fname, InHoa, KoIn) "
          "values (?, ?, 10, ?, 120, 8, ?, 1, ?)",
          {blank, index, 10 * index % 120, font, hidden});
    };
    place(2, "Times New Roman", false);
    place(7, "Times New Roman", false);
    place(9, "Times New Roman", true);
    place(24, "Times New Roman", false);
    place(27, "Times New Roman", false);
    const QString student = db().value("select top 1 mahs from udehososv").text();
    db().exec("update udehososv set Hoten = ?, GioiTinh = 0, NoiSinh = '' where mahs = ?",
              {"Đỗ Thị Ánh", student});

    SetConfig("tengoitruong", "");
    gDonVi = "Trường Cao đẳng|Sông Xanh";
    const Printout printout = printDesignedBlank(int(blank), {student, "nobody"});
    QCOMPARE(printout.document.pageCount(), 1);
    QCOMPARE(printout.document.pageText(0).split('\n', Qt::SkipEmptyParts),
             QStringList({"MS DO THI ANH", "TRƯỜNG CAO ĐẲNG SÔNG XANH", "ĐỖ THỊ ÁNH"}));
    QVERIFY(printout.remarks.value(0).contains("nobody"));

    QVERIFY(printDesignedBlank(int(blank), {student, student}).document.page(1).ownSheet);

    // The stored alignment holds: 2 moves the texts from the left edge of their fields to the middle.
    const auto leftmostInk = [&] {
      const QImage page = printDesignedBlank(int(blank), {student}).document.image(0, 50);
      for (int x = 0; x < page.width(); ++x)
        for (int y = 0; y < page.height(); ++y)
          if (qGray(page.pixel(x, y)) < 128) return x;
      return page.width();
    };
    const int atLeft = leftmostInk();
    db().exec("update UdeChitietIn set Canhle = 2 where mathe = ?", {blank});
    QVERIFY(leftmostInk() > atLeft + 20);
  }

  void listPrinterTakesItsRows() {
    const int list =
        int(db().insert("insert into udemauIn (tenThe, Loai) values (?, 10)", {"Danh sách ký tên"}));
    for (const auto& [name, value] : {std::pair("Tieude", "DANH SÁCH THI"),
                                      {"arrMa7", "hoten"},
                                      {"arrCot7", "x"},
                                      {"arrTieude7", "Họ và tên"},
                                      {"arrRong7", "200"}})
      db().exec("insert into udeMauInDanhSach (IDmau, Thongtin, GiaTri) values (?, ?, ?)",
                {list, name, value});
    QStringList codes, names;
    for (const sql::Row row : db().query("select top 3 mahs, Hoten from udehososv order by mahs")) {
      codes << row.text(0);
      names << row.text(1).section(' ', -1);
    }
    SetConfig("InChungtest", QString::number(list), {}, Scope::User);
    InChung window({.vKey = "test", .VlistMaHs = codes, .VThongTinThem = "Thi lại"});
    window.show();
    for (const QPushButton* button : window.findChildren<QPushButton*>())
      QCOMPARE(button->isDefault(), button->text() == "Xem trước");  // what Enter does
    window.findChildren<QSpinBox*>().first()->setValue(2);
    window.print(true);
    QVERIFY(page().contains("DANH SÁCH THI"));
    QVERIFY(page().contains(names[1]));
    QVERIFY(!page().contains(names[0]));
    QVERIFY(page().contains("Thi lại"));
    // The calling window's line is no exam hour that the user typed.
    QCOMPARE(GetConfig("InChungThitest", {}, Scope::User), "");

    // What he types holds for the exam's other lists, which are printed on the same day.
    const auto back = qScopeGuard([] { sys::setToday(kSmallSchoolDay); });
    const auto hourIn = [](const InChung& list) {
      const auto* form = qobject_cast<QFormLayout*>(list.layout());
      return qobject_cast<QLineEdit*>(form->itemAt(2, QFormLayout::FieldRole)->widget());
    };
    InChung typed({.vKey = "test", .VlistMaHs = codes});
    hourIn(typed)->setText("7h30");
    typed.print(true);
    QVERIFY(page().contains("7h30"));
    QCOMPARE(hourIn(InChung({.vKey = "test", .VlistMaHs = codes}))->text(), "7h30");
    sys::setToday(kSmallSchoolDay.addDays(1));
    QCOMPARE(hourIn(InChung({.vKey = "test", .VlistMaHs = codes}))->text(), "");
  }
};

QTEST_MAIN(TestPrinting)
#include "tst_printing.moc"
