#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/graduation/diplomas.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/pages.h"
#include "tests/support/smallschool.h"
#include "widgets/designsurface.h"
#include "widgets/style.h"
#include "windows/graduation/blankdesigner.h"
#include "windows/graduation/registerbook.h"
#include "windows/graduation/registerwindow.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/reportpreview.h"
#include "windows/printing/showreport.h"

using namespace graduation;

/// The register, its book and the blanks.
class Diplomas : public QObject {
  Q_OBJECT
  static constexpr char kClass[] = "1010323Z31";
  static QString student(int number) { return kClass + QString("0%1").arg(number); }
  static Diploma stored(int number) { return diplomasOf({student(number)}).value(student(number)); }

  /// With the class's four students in their order; the third is not recognised.
  static void open(TN_udeVanBang& window) {
    window.findChild<QCheckBox*>("bmCheck1")->setChecked(true);
    window.DoToolBar("lop");
    window.DoToolBar("doc");
    QCOMPARE(window.grid().rowCount(), 4);
  }
  static void number(TN_udeVanBang& window, int row, const char* column, const char* start) {
    window.grid().setCurrentCell(row, column);
    window.DoToolBar("tang");
    window.findChild<QLineEdit*>("bmSText1")->setText("A");
    window.findChild<QLineEdit*>("bmSText2")->setText(start);
    window.findChild<QLineEdit*>("bmSText3")->setText("/TN");
    window.findChild<QPushButton*>("bmButton1")->click();
  }
  static QStringList column(grid::Grid& list, const char* key) {
    QStringList texts;
    for (int row = 1; row <= list.rowCount(); ++row) texts += list.text(row, key);
    return texts;
  }
  static void look(QWidget& window, const char* name, QSize size = {1340, 520}) {
    window.resize(size);
    window.show();
    grab(window, name);
  }
  const report::Document& printed() { return qobject_cast<udeRptPrev*>(preview_.get())->document(); }

  std::unique_ptr<QWidget> preview_;

 private slots:
  void initTestCase() {
    ui::applyStyle();
    ShowChildForm = [this](QWidget* window) { preview_.reset(window); };
  }
  void init() {
    useSmallSchool();
    currentChoice = [] { return TreeChoice{"lo", kClass}; };
    db().exec("delete from udeVanBang where left(mahs, 10) = ?", {kClass});
    db().execMany("insert into udeVanBang (mahs, namTN, xeploai, DiemTN) values (?, '2025', ?, 7.5)",
                  {{student(1), "Khá"}, {student(2), "Khá"}, {student(3), "Không đạt"}, {student(4), {}}});
  }
  void cleanup() { preview_.reset(); }

  void shownRowsAreNumberedFilledAndSaved() {
    Answers answers;
    TN_udeVanBang window;
    open(window);
    grid::Grid& list = window.grid();
    chooseIn(window, "CboLoai", "DA");
    answers.expectError("Phải điền số bắt đầu");
    number(window, 1, "SoHieu", "");
    number(window, 1, "SoHieu", "9");
    number(window, 2, "SovaoSo", "001");
    for (const auto& [key, text] : {std::pair("DanhHieu", "Kỹ sư thực hành"),
                                    {"ngayCap", "5/3/2026"},
                                    {"lanCap", "2"},
                                    {"KyNhan", "1"}}) {
      QVERIFY2(list.editCell(1, key, text), key);
      list.setCurrentCell(1, key);
      window.DoToolBar("copy");
    }
    QCOMPARE(column(list, "SoHieu"), QStringList({"A9/TN", "A10/TN", "", "A11/TN"}));
    QCOMPARE(column(list, "SovaoSo"), QStringList({"", "A001/TN", "", "A002/TN"}));

    // Neither a photo column at the end nor a colleague's work in another column is in the way.
    window.DoToolBar("chens");
    answers.expectError("Chỉ được chèn 1 cột");
    window.DoToolBar("chent");
    db().exec("update udeVanBang set SoQD = '77', DiemTN = 8 where mahs = ?", {student(4)});
    db().exec("update udeHoSoSV set Hoten = N'Lê Thị Mới' where mahs = ?", {student(4)});
    window.DoToolBar("luu");
    QCOMPARE(list.text(list.findRow(student(4)), "hoten11"), "Tên: Lê Thị Mới");
    QCOMPARE(list.text(list.findRow(student(4)), "diemTN"), "8.0");
    const Diploma last = stored(4);
    QCOMPARE(QStringList({last.sohieu, last.DanhHieu, last.SoQD}), QStringList({"A11/TN", "DH01", "77"}));
    QVERIFY(last.KyNhan && last.lanCap == 2 && last.NgayCap == QDate(2026, 3, 5));
    QVERIFY(!stored(3).NgayCap.isValid() && !window.hasChanges());
  }

  /// The printer's list has plain names, and some have no accents.
  void numbersArePastedBesideTheirNames() {
    db().exec("update udeHoSoSV set Hoten = N'Đinh Văn Tám' where mahs = ?", {student(2)});
    TN_udeVanBang window;
    open(window);
    grid::Grid& list = window.grid();
    const QString gap(list.visualColumn("SoHieu") - list.visualColumn("hoten11"), '\t');
    const auto paste = [&](int row, const QString& name, const QString& number) {
      list.setCurrentCell(row, "hoten11");
      QApplication::clipboard()->setText(name + gap + number);
      QTest::keySequence(&list, QKeySequence::Paste);
      return list.text(row, "SoHieu");
    };
    QCOMPARE(paste(2, "Dinh Van Tam", "A1"), "A1");
    QCOMPARE(paste(1, "Đinh Văn Tám", "A2"), "");  // his own row is below

    // Alone they are those of the three who are recognised.
    list.setCurrentCell(1, "SoHieu");
    QApplication::clipboard()->setText("A3\nA4\nA5");
    QTest::keySequence(&list, QKeySequence::Paste);
    QCOMPARE(column(list, "SoHieu"), QStringList({"", "A2", "", ""}));
  }

  /// Whoever comes for a copy tells his name, not his cohort.
  void whoIsSoughtIsFoundInAnyCohort() {
    currentChoice = [] { return TreeChoice{}; };
    TN_udeVanBang window;
    chooseIn(window, "cboKhoa", "2020");
    auto* sought = window.findChild<QLineEdit*>("txtTim");
    for (const auto& [text, found] : {std::pair(student(1), 1), {"nobody", 0}}) {
      sought->setText(text);
      window.DoToolBar("doc");
      QCOMPARE(window.grid().rowCount(), found);
    }
  }

  void aMarkHasItsDecimals() {
    for (const auto& [classCode, mark] : {std::pair("1010121A21", "7.95"), {kClass, "7.5"}}) {
      currentChoice = [&] { return TreeChoice{"lo", classCode}; };
      TN_udeVanBang window({"lo", classCode});
      const grid::Grid& list = window.grid();
      QVERIFY(list.rowCount() > 0);
      const int row = std::max(list.findRow("1010121A2107"), 1);
      QCOMPARE(list.shownText(row, "diemTN"), mark);
    }
  }

  void aPastedPhotoIsShownAndPrinted() {
    Answers answers;
    TN_udeVanBang window;
    open(window);
    grid::Grid& list = window.grid();
    look(window, "register");
    list.setCurrentCell(2, "lop");
    window.DoToolBar("chent");
    QCOMPARE(list.visualColumn("anh") + 1, list.visualColumn("lop"));
    answers.expectError("Chỉ xóa cột Hình ảnh");
    window.DoToolBar("xoa");
    QImage photo(30, 40, QImage::Format_RGB32);
    photo.fill(Qt::magenta);
    QApplication::clipboard()->setImage(photo);
    list.setCurrentCell(2, "anh");
    QTest::keySequence(&list, QKeySequence::Paste);
    list.setCurrentCell(1, "anh");
    grab(window, "register-photo");
    QCOMPARE(list.viewport()->grab().toImage().pixelColor(list.cellRect(2, "anh").center()), Qt::magenta);
    ShowReport(list);
    pages::grab(printed(), "register-list");
    const QImage page = printed().image(0).convertToFormat(QImage::Format_RGB32);
    const std::span pixels(reinterpret_cast<const QRgb*>(page.constBits()), size_t(page.sizeInBytes() / 4));
    QVERIFY(std::ranges::count_if(pixels, [](QRgb dot) { return qRed(dot) - qGreen(dot) > 200; }) > 100);
    window.DoToolBar("xoa");
    QVERIFY(list.column("anh") == 0 && list.isEditable());
  }

  void noNumberIsGivenTwice() {
    db().exec("update udeVanBang set xeploai = ? where mahs = ?", {"Khá", student(3)});
    Answers answers;
    TN_udeVanBang here, there;
    open(here);
    open(there);
    number(here, 4, "SoHieu", "5");
    there.grid().editCell(1, "SoHieu", "a5/tn");
    there.grid().editCell(2, "SoQD", "12");
    here.DoToolBar("luu");
    answers.expectError("đã cấp cho");
    there.DoToolBar("luu");
    QCOMPARE(stored(1).sohieu + stored(2).SoQD, "");
    there.grid().editCell(1, "SoHieu", "");
    there.grid().editCell(4, "SoHieu", "B1");
    answers.expectError("Người khác vừa sửa");
    there.DoToolBar("luu");

    // Numbering anew may take over the numbers of its own rows, but nobody else's.
    answers.give(true);
    number(here, 1, "SoHieu", "4");
    here.DoToolBar("luu");
    QCOMPARE(stored(2).sohieu, "A5/TN");
    answers.give(true);
    answers.expectError("A4/TN đã cấp cho");
    number(here, 3, "SoHieu", "4");
    QCOMPARE(here.grid().text(3, "SoHieu"), "A6/TN");

    // A book number comes again in the book of another year, and in that of another level.
    const Facts year{{"namTN", "2025"}}, entered{{"namTN", "2025"}, {"SovaoSo", "1"}};
    const auto enter = [&](int line, const Facts& facts) {
      QList<DiplomaEdit> edits{{student(line), year, facts}};
      SaveVanBang(edits);
    };
    enter(1, entered);
    QVERIFY_THROWS_EXCEPTION(Refusal, enter(2, entered));
    enter(2, {{"namTN", "2026"}, {"SovaoSo", "1"}});
    requireFreeNumbers({{"1010323Z2101", year, entered}});
  }

  void lateGraduatesAreNumberedInTheBookOfTheirYear_data() {
    QTest::addColumn<QString>("numbers");
    QTest::newRow("SovaoSo") << "A1/TN, A1/TN, A2/TN, A2/TN";
    QTest::newRow("SoHieu") << "A3/TN, A1/TN, A2/TN, A4/TN";
  }
  /// Between them stand last year's, who keep theirs.
  void lateGraduatesAreNumberedInTheBookOfTheirYear() {
    QFETCH(QString, numbers);
    const char* const key = QTest::currentDataTag();
    for (const int line : {2, 3})
      db().exec(
          "update udeVanBang set xeploai = N'Khá', namTN = '2024', SoHieu = ?, SovaoSo = ? where mahs = ?",
          {QString("A%1/TN").arg(line - 1), QString("A%1/TN").arg(line - 1), student(line)});
    Answers answers;
    TN_udeVanBang window;
    open(window);
    grid::Grid& list = window.grid();
    answers.give(false);
    number(window, 1, key, "1");
    QCOMPARE(column(list, key).join(", "), numbers);

    // The list's own menu counts on from what is typed.
    list.editCell(4, key, "");
    list.setCurrentCell(1, key);
    answers.give(false);
    QCOMPARE(lists::numberDown(list), 1);
    QCOMPARE(column(list, key).join(", "), numbers);
    window.DoToolBar("luu");
    QVERIFY(!window.hasChanges());
  }

  void deletingKeepsWhatWasTypedElsewhere() {
    Answers answers;
    TN_udeVanBang window;
    open(window);
    window.grid().editCell(1, "SoQD", "12");
    window.grid().setCurrentCell(3, "SoQD");
    answers.give(false);
    window.DoToolBar("xoahs");
    QVERIFY(stored(3).id > 0);
    answers.give(true);
    window.DoToolBar("xoahs");
    window.grid().editCell(2, "SoQD", "13");
    db().exec("delete from udeVanBang where mahs = ?", {student(1)});
    answers.expectError("vừa bị xóa ở máy khác");
    window.DoToolBar("luu");
    QVERIFY(window.grid().findRow(student(1)) == 0 && window.hasChanges());
    window.DoToolBar("luu");
    QVERIFY(stored(3).id == 0 && stored(1).id == 0 && stored(2).SoQD == "13");

    db().exec("update udeRights set quyen = 10 where menukey in ('tn_ds', 'tn_in')");
    logInAs("DAOTAO");
    QVERIFY_THROWS_EXCEPTION(Refusal, deleteDiplomas({student(1)}));
    QVERIFY_THROWS_EXCEPTION(Refusal, deleteBlank(addBlank("Thẻ")));
  }

  void theBookCountsAndFindsWhatIsMissing() {
    currentChoice = [] { return TreeChoice(); };
    TN_TKVanbang window;
    grid::Grid& list = window.grid();
    QCOMPARE(list.rowCount(), db().value("select count(*) from udeVanBang").integer());
    look(window, "register-book");
    ShowReport(list);
    pages::grab(printed(), "register-book-paper");
    QSize signature;
    for (int i = 0; i < printed().pageCount(); ++i)
      for (const report::Box* caption : printed().page(i).texts())
        if (printed().page(i).textOf(*caption).startsWith("Người nhận"))
          for (const report::Box* cell : printed().page(i).cells(true))
            if (cell->left == caption->left && cell->top > caption->top) signature = cell->rect().size();
    QVERIFY(signature.width() >= report::millimetres(25) && signature.height() >= report::millimetres(10));
    const auto resultOf = [&](int number) { return list.text(list.findRow(student(number)), "ketqua"); };
    QCOMPARE(QStringList({resultOf(1), resultOf(3), resultOf(4)}), QStringList({"Đạt", "", ""}));
    chooseIn(window, "CboLoai", "Giỏi");
    QCOMPARE(QString::number(list.rowCount()),
             window.findChild<ui::ComboList*>("CboLoai")->current().more[0]);
    chooseIn(window, "CboLoai", "Chưa có");
    QVERIFY(list.rowCount() == 1 && list.rowKey(1) == student(4));
    chooseIn(window, "CboLoai", "Tất cả");
    chooseIn(window, "cboQuyetDinh", "Chưa có Quyết định");
    window.DoToolBar("doc1");
    QVERIFY(list.findRow(student(1)) > 0 && column(list, "SoQD").join("").isEmpty());
    db().exec("update udeVanBang set SoQD = 'Q9' where mahs = ?", {student(1)});
    window.DoToolBar("doc1");
    QVERIFY(list.rowCount() > 0 && list.findRow(student(1)) == 0);
    chooseIn(window, "cboQuyetDinh", "Q9");
    window.DoToolBar("doc1");
    QVERIFY(list.rowCount() == 1 && list.rowKey(1) == student(1));
    db().exec("update udeVanBang set SoQD = '' where mahs = ?", {student(1)});
    window.DoToolBar("doc1");
    QCOMPARE(list.rowCount(), 0);
  }

  void aFieldIsPrintedWhereItWasPlaced() {
    constexpr int kSerial = 12;
    db().exec("update udeVanBang set sohieu = 'HX1' where mahs = ?", {student(1)});
    Answers answers;
    TN_ThietKePhoi designer;
    designer.show();
    answers.give(true);
    designer.DoToolBar("xoa");  // the blank that it opened on
    answers.expectError("Phải xác định loại in cần in");
    designer.DoToolBar("in");
    answers.give("Chứng chỉ");
    designer.DoToolBar("them");
    designer.findChild<QDoubleSpinBox*>("txtRong")->setValue(297);
    designer.findChild<QDoubleSpinBox*>("txtleft")->setValue(567);
    auto* marginTop = designer.findChild<QDoubleSpinBox*>("txtTren");
    marginTop->selectAll();
    QTest::keyClicks(marginTop, "0,5");
    designer.findChild<QCheckBox*>("bmCheck3")->click();

    auto& surface = *designer.findChild<ui::DesignSurface*>();
    const auto drag = [&](QPointF from, QPointF by) {
      QTest::mousePress(surface.viewport(), Qt::LeftButton, {}, surface.toView(from).toPoint());
      QTest::mouseMove(surface.viewport(), surface.toView(from + by).toPoint());
      QTest::mouseRelease(surface.viewport(), Qt::LeftButton, {}, surface.toView(from + by).toPoint());
    };
    const QRectF before = surface.field(kSerial).place;
    drag(before.center(), QPointF(20, 30) - before.topLeft());
    drag(surface.field(kSerial).place.bottomRight(), {15, 3});
    for (int i = 0; i < 4; ++i) QTest::keyClick(&surface, Qt::Key_Down);
    const QRectF placed = surface.field(kSerial).place;
    QVERIFY((placed.topLeft() - QPointF(20, 32)).manhattanLength() < 0.6);
    QVERIFY(std::abs(placed.width() - before.width() - 15) < 0.4);

    gClipSV = {student(1), student(2)};
    designer.DoToolBar("in");
    QCOMPARE(printed().pageCount(), 2);
    const QTemporaryDir folder;
    printed().savePdf(folder.filePath("blank.pdf"));
    QProcess reader;
    reader.start("pdftotext", {"-bbox", folder.filePath("blank.pdf"), "-"});
    QVERIFY(reader.waitForFinished());
    const QRegularExpressionMatch found =
        QRegularExpression(R"x(<page width="(.*?)" height="(.*?)">[\s\S]*xMin="(.*?)" yMin="(.*?)".*>HX1<)x")
            .match(QString::fromUtf8(reader.readAllStandardOutput()));
    for (int i = 0; const double wanted : {297.0, 170.0, placed.x() + 10, placed.y()}) {
      const double measured = found.captured(++i).toDouble() * 25.4 / 72;
      QVERIFY2(std::abs(measured - wanted) < 0.5, qPrintable(QString("%1 for %2").arg(measured).arg(wanted)));
    }

    const int id = designer.findChild<ui::ComboList*>("bmCombo1")->currentNumber();
    const Blank kept = loadBlank(id);
    QVERIFY(kept.fields.size() == kBlankFields && kept.fields[kSerial].place == placed && kept.landscape);
    answers.give(true);
    designer.DoToolBar("xoa");
    QCOMPARE(db().value("select count(*) from UdeChitietIn where mathe = ?", {id}).integer(), 0);
  }

  void whoseDiplomaLacksItsNumbersIsNamed_data() {
    QTest::addColumn<int>("place");
    QTest::addColumn<bool>("ofDiploma");
    QTest::addColumn<bool>("isNamed");
    for (const auto& [name, place] :
         {std::pair("number", 12), {"entry", 13}, {"day", 10}, {"English day", 37}})
      QTest::newRow(name) << place << true << true;
    QTest::newRow("day of the entry") << 44 << true << false;
    QTest::newRow("title") << 19 << true << false;
    QTest::newRow("a card's day") << 10 << false << false;
  }
  void whoseDiplomaLacksItsNumbersIsNamed() {
    QFETCH(int, place);
    QFETCH(bool, ofDiploma);
    QFETCH(bool, isNamed);
    constexpr int kName = 7, kRank = 5;
    const qint64 blank = db().insert("insert into udemauIn (tenThe, Rong, dai) values ('M', 250, 170)");
    db().execMany("insert into UdeChitietIn (mathe, Indexs, Rong, cao, KoIn) values (?, ?, 90, 8, ?)",
                  {{blank, kName, false}, {blank, place, false}, {blank, kRank, !ofDiploma}});
    const QString day = "2025-07-01";
    db().exec("update udeVanBang set sohieu = 'B1', SoVaoSo = '1', NgayCap = ?, ngayVaoSo = ? where mahs = ?",
              {day, day, student(2)});
    const Printout printout = printDesignedBlank(int(blank), {student(1), student(2)});
    QCOMPARE(printout.document.pageCount(), 2);
    const QString remarks = printout.remarks.join('|');
    QVERIFY2(remarks.contains(GetHoSoSV(student(1)).name) == isNamed, qPrintable(remarks));
    QVERIFY2(!remarks.contains(GetHoSoSV(student(2)).name), qPrintable(remarks));
  }

  void theSamplesBlankPrintsWholeAndOnlyEditorsChangeIt() {
    const QString graduate = db().value("select min(mahs) from udeVanBang where sohieu <> ''").text();
    Answers answers;
    for (const char* account : {"DAOTAO", "HIEUTRUONG"}) {
      logInAs(account);
      gClipSV = {graduate};
      TN_ThietKePhoi designer;
      chooseIn(designer, "bmCombo1", "Bằng tốt nghiệp cao đẳng");
      chooseIn(designer, "cboNen", "Nền mẫu CD");
      auto& surface = *designer.findChild<ui::DesignSurface*>();
      surface.select(7);
      QTest::keyClick(&surface, Qt::Key_Right);
      look(designer, account, {1120, 860});
      designer.DoToolBar("in");
      const Blank blank = loadBlank(designer.findChild<ui::ComboList*>("bmCombo1")->currentNumber());
      QCOMPARE(blank.fields[7].place.x(), standardFields()[7].place.x() + 0.5);
      QCOMPARE(pages::faults(printed()).join("; "), "");
      Edited<Blank> edit{{}, blank};
      if (!designer.may(Right::Edit)) QVERIFY_THROWS_EXCEPTION(Refusal, SaveMauIn(edit));
    }
    pages::grab(printed(), "diploma");
  }
};

QTEST_MAIN(Diplomas)
#include "tst_diplomas.moc"
