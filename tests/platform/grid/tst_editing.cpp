#include <QCalendarWidget>
#include <QClipboard>
#include <QLineEdit>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>

#include "grid/grid.h"
#include "widgets/combolist.h"
#include "widgets/halt.h"

using namespace grid;

namespace {

const Column kColumns[] = {
    {"~tt", "TT", 30, Cell::RowNumber},
    {"masv", "Mã SV", 80, Cell::Text, Locked},
    {"hoten", "Họ và tên", 150, Cell::Text, MaxLength(20)},
    {"diem", "Điểm", 60, Cell::Number, Format("0.0")},
    {"ngay", "Ngày", 80, Cell::Date},
    {"nop", "Đã nộp", 50, Cell::Check},
    {"tinh", "Tỉnh", 100, Cell::List},
    {"ghichu", "Ghi chú", 100, Cell::Memo},
};

struct Sheet : Grid {
  Sheet() {
    setColumns(kColumns);
    setRowCount(6);
    for (int row = 1; row <= 6; ++row) setText(row, "masv", QStringLiteral("SV%1").arg(row));
    setListItems("tinh",
                 ui::ComboItems{{"Miền Bắc", "", 0, {}, true}, {"Hà Nội", "01", 1}, {"Hải Phòng", "31", 2}});
    resize(900, 300);
    show();
    setFocus();
    if (!QTest::qWaitForWindowActive(this)) qFatal("no active window");
  }
  void type(const char* text) { QTest::keyClicks(this, QLatin1String(text)); }
  void press(Qt::Key key, Qt::KeyboardModifiers with = {}) { QTest::keyClick(this, key, with); }
  QPoint at(int row, Col column) const { return cellRect(row, column).center(); }
  void click(int row, Col column, Qt::KeyboardModifiers with = {}) {
    QTest::mouseClick(viewport(), Qt::LeftButton, with, at(row, column));
  }
  std::pair<int, int> current() const { return {currentRow(), currentColumn()}; }
};

using At = std::pair<int, int>;

}  // namespace

class EditingTest : public QObject {
  Q_OBJECT
 private slots:
  void clerkTypesMarks() {
    Sheet sheet;
    sheet.click(1, "diem");
    sheet.type("7,5");
    sheet.press(Qt::Key_Return);
    sheet.type("8");
    sheet.press(Qt::Key_Down);
    sheet.type("9");
    sheet.press(Qt::Key_Escape);
    QCOMPARE(sheet.text(1, "diem"), "7.5");
    QCOMPARE(sheet.text(2, "diem"), "8");
    QCOMPARE(sheet.shownText(2, "diem"), "8.0");
    QCOMPARE(sheet.text(3, "diem"), QString());
    QCOMPARE(sheet.current(), At(3, 4));
    QVERIFY(sheet.isRowChanged(2) && !sheet.isRowChanged(3));

    // F2 keeps the text and the arrow keys for it.
    sheet.setCurrentCell(1, "diem");
    sheet.press(Qt::Key_F2);
    sheet.press(Qt::Key_Left);
    sheet.press(Qt::Key_Backspace);
    sheet.press(Qt::Key_Return);
    QCOMPARE(sheet.text(1, "diem"), "75");
  }

  void amountsTakeThousandsSeparators() {
    Sheet sheet;
    QVERIFY(sheet.editCell(1, "diem", "1.500"));
    QCOMPARE(sheet.text(1, "diem"), "1.5");
    sheet.changeColumn("diem", [](Column& column) { column.format = "### ### ###"; });
    QVERIFY(sheet.editCell(1, "diem", "60.000"));
    QCOMPARE(sheet.text(1, "diem") + '=' + sheet.shownText(1, "diem"), "60000=60 000");
  }

  void tabRunsOverOpenCellsAndEnterReturns() {
    Sheet sheet;
    sheet.setCellLocked(2, "hoten", true);
    sheet.setCurrentCell(1, "hoten");
    sheet.type("An");
    sheet.press(Qt::Key_Tab);
    sheet.type("6");
    sheet.press(Qt::Key_Tab);
    QCOMPARE(sheet.current(), At(1, 5));
    sheet.press(Qt::Key_Return);
    QCOMPARE(sheet.current(), At(2, 3));
    sheet.setCurrentCell(1, "ghichu");
    sheet.press(Qt::Key_Tab);
    QCOMPARE(sheet.current(), At(2, 4));  // past the row number and two locked cells
    sheet.press(Qt::Key_Backtab);
    QCOMPARE(sheet.current(), At(1, 8));
    QCOMPARE(sheet.text(1, "diem"), "6");
  }

  void unfitTextsAreRefused_data() {
    QTest::addColumn<QString>("column");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("kept");  // "old" when refused
    // clang-format off
    QTest::newRow("number")                  << "diem"  << " 7,25 "         << "7.25";
    QTest::newRow("no number")               << "diem"  << "7a"             << "old";
    QTest::newRow("short date")              << "ngay"  << "5/3/95"         << "05/03/1995";
    QTest::newRow("date without signs")      << "ngay"  << "050326"         << "05/03/2026";
    QTest::newRow("date of a database")      << "ngay"  << "2024-02-29"     << "29/02/2024";
    QTest::newRow("no such day")             << "ngay"  << "29/02/2023"     << "old";
    QTest::newRow("too long")                << "hoten" << QString(21, 'x') << "old";
    QTest::newRow("item by name")            << "tinh"  << "hà nội"         << "Hà Nội";
    QTest::newRow("item by code")            << "tinh"  << "31"             << "Hải Phòng";
    QTest::newRow("heading is no item")      << "tinh"  << "Miền Bắc"       << "old";
    QTest::newRow("tick from a spreadsheet") << "nop"   << "TRUE"           << "1";
    QTest::newRow("locked")                  << "masv"  << "SV9"            << "old";
    QTest::newRow("emptied")                 << "diem"  << ""               << "";
    // clang-format on
  }
  void unfitTextsAreRefused() {
    QFETCH(QString, column);
    QFETCH(QString, typed);
    QFETCH(QString, kept);
    Sheet sheet;
    sheet.setText(1, column, "old");
    QSignalSpy changed(&sheet, &Grid::changed);
    const bool taken = kept != "old";
    QCOMPARE(sheet.editCell(1, column, typed), taken);
    QCOMPARE(sheet.text(1, column), kept);
    QCOMPARE(changed.count(), int(taken));
  }

  void wrongTextKeepsTheEditorOpen() {
    Sheet sheet;
    sheet.setText(1, "ngay", "01/01/2020");
    sheet.setCurrentCell(1, "ngay");
    sheet.type("31/02/2020");
    sheet.press(Qt::Key_Return);
    QCOMPARE(sheet.current(), At(1, 5));
    auto* line = sheet.findChild<QLineEdit*>();
    QVERIFY(line && line->isVisible());
    QCOMPARE(line->text(), "31/02/2020");
    sheet.press(Qt::Key_Escape);
    QCOMPARE(sheet.text(1, "ngay"), "01/01/2020");
  }

  void windowChecksEveryWayOfEditing() {
    Sheet sheet;
    connect(&sheet, &Grid::editing, &sheet, [](int row, int, bool& allow) { allow = row != 2; });
    connect(&sheet, &Grid::changing, &sheet, [](int, int, QString& text, bool& accept) {
      if (text == "75") text = "7.5";
      accept = text != "11";
    });
    QSignalSpy changed(&sheet, &Grid::changed), finished(&sheet, &Grid::changesFinished);
    sheet.setText(1, "diem", "3");
    sheet.setChecked(1, "nop", true);
    sheet.setCell(1, "tinh", "Hà Nội", "01");
    QCOMPARE(changed.count(), 0);
    QVERIFY(!sheet.isRowChanged(1));

    QGuiApplication::clipboard()->setText("75\n8\n11\n6\n");
    sheet.setCurrentCell(1, "diem");
    sheet.press(Qt::Key_V, Qt::ControlModifier);
    const QStringList marks{sheet.text(1, "diem"), sheet.text(2, "diem"), sheet.text(3, "diem"),
                            sheet.text(4, "diem")};
    QCOMPARE(marks, QStringList({"7.5", "", "", "6"}));
    QCOMPARE(changed.count(), 2);
    QCOMPARE(finished.count(), 1);

    sheet.setCurrentCell(2, "diem");
    sheet.type("5");
    QVERIFY(!sheet.findChild<QLineEdit*>());
    sheet.click(2, "nop");
    QCOMPARE(sheet.text(2, "nop"), QString());
    sheet.click(3, "nop");
    QVERIFY(sheet.isChecked(3, "nop"));
  }

  void pastedLinesKeepTheirPlaces_data() {
    QTest::addColumn<QString>("lines");
    QTest::addColumn<QString>("marks");
    QTest::addColumn<bool>("told");
    QTest::newRow("under their caption") << "điểm\n7\n8"
                                         << "7,8,,,," << false;
    QTest::newRow("under an unknown heading") << "Thi lần 2\n7\n8"
                                              << ",,,,," << true;
    QTest::newRow("one too many") << "Thi lần 2\n1\n2\n3\n4\n5\n6"
                                  << ",,,,," << true;
    QTest::newRow("more than rows") << "1\n2\n3\n4\n5\n6\n7"
                                    << ",,,,," << true;
    QTest::newRow("a word that is no caption") << "vắng\n7"
                                               << ",,,,," << true;
    QTest::newRow("a heading and one too few") << "Thi lần 2\n2\n3\n4\n5\n6"
                                               << ",,,,," << true;
    QTest::newRow("one for each row") << "\n2\n3\n4\n5\n6"
                                      << ",2,3,4,5,6" << false;
  }
  void pastedLinesKeepTheirPlaces() {
    QFETCH(QString, lines);
    Sheet sheet;
    sheet.setCurrentCell(1, "diem");
    QGuiApplication::clipboard()->setText(lines);
    sheet.press(Qt::Key_V, Qt::ControlModifier);
    QStringList marks;
    for (int row = 1; row <= 6; ++row) marks += sheet.text(row, "diem");
    QTEST(marks.join(','), "marks");
    QTEST(sheet.findChild<ui::Halt*>()->isOn(), "told");
  }

  void typingGoesOnAfterAnImportTellsWhatItLeftOut() {
    Sheet sheet;
    connect(&sheet, &Grid::changing, &sheet, [](int row, int, const QString&, bool& accept) {
      accept = row != 2 || !Grid::refuse("không phải là ngày");
    });
    sheet.setCurrentCell(1, "diem");
    QList<qsizetype> refused;
    QCOMPARE(sheet.editCells({{2, "ghichu", "31/4"}, {3, "ghichu", "30/4"}}, &refused), 1);
    QCOMPARE(refused, QList<qsizetype>{0});
    sheet.type("7");
    sheet.press(Qt::Key_Return);
    QCOMPARE(sheet.text(1, "diem"), "7");
  }

  void choosesFromAList() {
    Sheet sheet;
    sheet.setCell(1, "tinh", "Hà Nội", "01");
    sheet.setCurrentCell(1, "tinh");
    sheet.press(Qt::Key_F2);
    auto* list = sheet.findChild<ui::ComboList*>();
    QVERIFY(list);
    QCOMPARE(list->currentKey(), "01");
    emit list->chosen(list->items()[2]);
    QCOMPARE(sheet.text(1, "tinh"), "Hải Phòng");
    QCOMPARE(sheet.code(1, "tinh"), "31");
    QCOMPARE(sheet.number(1, "tinh"), 2.0);
    sheet.press(Qt::Key_Delete);
    QCOMPARE(sheet.text(1, "tinh") + sheet.code(1, "tinh"), QString());

    sheet.setListItems("tinh", ui::ComboItems{{"Hòa Bình", "23", 1},
                                              {"Lê Thúy", "1", 2},
                                              {"Lê Thuý", "2", 3},
                                              {"Vợ, chồng", "3", 4},
                                              {"Gia Rai", "DT10", 8},
                                              {"H'Mông", "DT08", 9},
                                              {"Phòng 1-12", "P1", 10},
                                              {"Huế", "46", 0, {}, true},
                                              {"THPT Hai Bà Trưng, Huế", "46001", 5},
                                              {"THPT Thuận Hóa, Huế", "46002", 6},
                                              {"Hà Nội", "01", 0, {}, true},
                                              {"THPT Hai Bà Trưng, Hà Nội", "01001", 7}});
    for (const auto& [typed, code] : {std::pair("Hoà Bình", "23"),
                                      {"Lê Thuý", "2"},
                                      {"lê thúy", "1"},
                                      {"THPT Thuận Hoá", "46002"},
                                      {"Gia-rai", "DT10"},
                                      {"Hmông", "DT08"},
                                      {"H’ mông", "DT08"},
                                      {"", ""}}) {
      QVERIFY(sheet.editCell(1, "tinh", typed));
      QCOMPARE(sheet.code(1, "tinh"), code);
    }
    for (const char* typed : {"THPT Hai Bà Trưng", "THPT Thuận Hóa, Hà Nội", "Vợ", "Huế", "Phòng 11-2"})
      QVERIFY(!sheet.editCell(1, "tinh", typed));
  }

  void picksADate() {
    Sheet sheet;
    sheet.setText(2, "ngay", "05/03/2003");
    sheet.setCurrentCell(2, "ngay");
    sheet.press(Qt::Key_F4);
    auto* calendar = sheet.findChild<QCalendarWidget*>();
    QVERIFY(calendar);
    QCOMPARE(calendar->selectedDate(), QDate(2003, 3, 5));
    emit calendar->clicked({2003, 4, 30});
    QCOMPARE(sheet.text(2, "ngay"), "30/04/2003");

    // The row under it may be another one by then.
    sheet.press(Qt::Key_F4);
    QVERIFY(QApplication::activePopupWidget());
    sheet.insertRow(1);
    QVERIFY(!QApplication::activePopupWidget());
  }

  void undoesWholeActions() {
    Sheet sheet;
    sheet.setCell(2, "tinh", "Hà Nội", "01");
    sheet.editCell(1, "diem", "5");
    QGuiApplication::clipboard()->setText("6\t\t\t31\n7\t\t\t31\n");
    sheet.setCurrentCell(1, "diem");
    sheet.press(Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(sheet.text(1, "diem") + sheet.text(2, "diem") + sheet.code(2, "tinh"), "6731");
    sheet.swapRows(1, 3);
    sheet.press(Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(sheet.text(3, "diem") + sheet.text(2, "diem") + sheet.text(2, "tinh") + sheet.code(2, "tinh"),
             "5Hà Nội01");
    sheet.press(Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(sheet.text(3, "diem"), QString());
  }

  void takesBackWhatTheWindowFilledIn() {
    Sheet sheet;
    sheet.setCell(1, "tinh", "Hà Nội", "01");
    sheet.setNumber(2, "diem", 4);
    connect(&sheet, &Grid::changed, &sheet, [&](int row) {
      sheet.setCell(row, "tinh", {}, {});
      sheet.setCellLocked(row, "ngay", true);
      sheet.setText(2, "diem", "10");
      sheet.setRowChanged(2, true);
    });
    connect(&sheet, &Grid::changesFinished, &sheet,
            [&] { sheet.setText(6, "diem", QString::number(sheet.number(1, "diem") + 1)); });
    const auto undo = [&] { sheet.press(Qt::Key_Z, Qt::ControlModifier); };
    sheet.setCurrentCell(3, "hoten");
    sheet.editCell(1, "diem", "5");
    QCOMPARE(sheet.text(1, "tinh") + sheet.text(2, "diem") + sheet.text(6, "diem"), "106");
    undo();
    QCOMPARE(sheet.code(1, "tinh") + sheet.text(1, "diem") + sheet.text(2, "diem"), "014");
    QCOMPARE(sheet.text(6, "diem"), "1");  // a sum follows
    QVERIFY(!sheet.isCellLocked(1, "ngay") && !sheet.isRowChanged(1) && !sheet.isRowChanged(2));
    QCOMPARE(sheet.current(), At(1, 4));

    // Nothing can be taken back over what was stored, or over what the window wrote since.
    QSignalSpy undone(&sheet, &Grid::undoPressed);
    sheet.editCell(1, "diem", "5");
    sheet.forgetChanges();
    undo();
    sheet.editCell(1, "diem", "6");
    sheet.setText(1, "diem", "7");
    undo();
    sheet.editCell(1, "diem", "8");
    sheet.insertRow(1);
    undo();
    QCOMPARE(sheet.text(2, "diem"), "8");
    QCOMPARE(undone.count(), 3);
  }

  void windowPlacesItsOwnEditor() {
    Sheet sheet;
    QLineEdit own;
    connect(&sheet, &Grid::editing, &sheet, [&](int row, int column, bool& allow) {
      if (column != 3) return;
      allow = false;
      sheet.placeEditor(row, column, &own);
    });
    sheet.setCurrentCell(1, "hoten");
    sheet.press(Qt::Key_F2);
    QVERIFY(own.isVisible() && own.hasFocus());
    QVERIFY(sheet.cellRect(1, "hoten").contains(own.geometry().center()));
    QTest::keyClick(&own, Qt::Key_Escape);
    QVERIFY(!own.isVisible() && sheet.hasFocus());
    sheet.press(Qt::Key_F2);
    sheet.click(3, "diem");
    QVERIFY(!own.isVisible());
  }

  void readOnlyGridTakesNothing() {
    Sheet sheet;
    sheet.setText(1, "hoten", "An");
    sheet.setEditable(false);
    sheet.setCopyAllowed(false);
    QSignalSpy activated(&sheet, &Grid::activated), deleted(&sheet, &Grid::deletePressed);
    QGuiApplication::clipboard()->setText("x");
    sheet.setCurrentCell(1, "hoten");
    sheet.type("B");
    sheet.press(Qt::Key_V, Qt::ControlModifier);
    sheet.press(Qt::Key_Delete);
    sheet.press(Qt::Key_C, Qt::ControlModifier);
    sheet.press(Qt::Key_Return);
    QCOMPARE(sheet.text(1, "hoten"), "An");
    QCOMPARE(QGuiApplication::clipboard()->text(), "x");
    QCOMPARE(activated.count() + deleted.count(), 2);
  }

  void rangesTravelThroughSpreadsheets() {
    Sheet sheet;
    sheet.setText(1, "hoten", "Có \"ngoặc\"");
    sheet.setText(2, "hoten", "hai\ndòng");
    sheet.setText(3, "hoten", "ẩn");
    sheet.setText(4, "hoten", "\"đầu\"");
    sheet.setNumber(4, "diem", 7.5);
    sheet.setRowVisible(3, false);
    sheet.select({1, 3, 4, 4});
    sheet.press(Qt::Key_C, Qt::ControlModifier);
    const QString copied = QGuiApplication::clipboard()->text();
    const QString mark = "7" + QLocale::system().decimalPoint() + "5";
    QCOMPARE(copied, "Có \"ngoặc\"\t\n\"hai\ndòng\"\t\n\"\"\"đầu\"\"\"\t" + mark + "\n");
    const QString table = QGuiApplication::clipboard()->mimeData()->html();
    QVERIFY2(table.contains("<tr><td sdnum=\"1033;0;@\">hai<br>dòng</td><td></td></tr>"), qPrintable(table));
    QVERIFY2(table.contains("<td sdval=\"7.5\" sdnum=\"1033;\">" + mark + "</td>"), qPrintable(table));

    Sheet other;
    other.setColumnVisible("masv", false);
    other.setCurrentCell(2, "hoten");
    other.press(Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(other.text(2, "hoten"), "Có \"ngoặc\"");
    QCOMPARE(other.text(3, "hoten"), "hai\ndòng");
    QCOMPARE(other.text(4, "hoten"), "\"đầu\"");
    QCOMPARE(other.text(4, "diem"), "7.5");
    QCOMPARE(other.text(5, "hoten"), QString());  // the trailing line end is no row
    QCOMPARE(other.selection().bottom, 4);

    other.setRowAside(3, Aside::WithRowAbove);
    other.setCurrentCell(2, "diem");
    QGuiApplication::clipboard()->setText("1\n2\n3\n");
    other.press(Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(other.text(2, "diem") + other.text(3, "diem") + other.text(4, "diem") + other.text(5, "diem"),
             "123");
    other.select({2, 4, 5, 4});
    other.press(Qt::Key_C, Qt::ControlModifier);
    QCOMPARE(QGuiApplication::clipboard()->text(), "1\n2\n3\n");

    QGuiApplication::clipboard()->setText("9");  // one cell fills the selection
    other.select({1, 4, 6, 4});
    other.press(Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(other.text(6, "diem"), "9");
    other.setCurrentCell(2, "hoten");
    other.press(Qt::Key_C, Qt::ControlModifier);
    QVERIFY(!QGuiApplication::clipboard()->mimeData()->hasHtml());  // a name goes into a letter as a word
  }
};

QTEST_MAIN(EditingTest)
#include "tst_editing.moc"
