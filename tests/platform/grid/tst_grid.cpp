#include <QLineEdit>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTemporaryFile>
#include <QTest>

#include "grid/grid.h"
#include "grid/listing.h"

using namespace grid;

namespace {

const Column kColumns[] = {
    {"~tt", "TT", 30, Cell::RowNumber},
    {"ten", "Tên", 120},
    {"diem", "Điểm", 60, Cell::Number, Format("0.0")},
    {"lop", "Lớp", 80, Cell::Text, Group("Học tập")},
    {"khoa", "Khoa", 80, Cell::Text, Group("Học tập")},
};

struct Sheet : Grid {
  explicit Sheet(const QStringList& names = {}) {
    setColumns(kColumns);
    for (const QString& name : names) setText(addRow(name), "ten", name);
    resize(600, 300);
    show();
  }
  QStringList names() const {
    QStringList all;
    for (int row = 1; row <= rowCount(); ++row) all.append(text(row, "ten"));
    return all;
  }
  QStringList shown() const {
    QStringList all;
    for (int row = 1; row <= rowCount(); ++row)
      if (isRowVisible(row)) all.append(text(row, "ten"));
    return all;
  }
};

QStringList words(const char* text) { return QString::fromUtf8(text).split(u' '); }

}  // namespace

class GridTest : public QObject {
  Q_OBJECT
 private slots:
  void keepsEveryText() {
    Sheet sheet({"x"});
    for (const char* text :
         {"", "1", "8.5", "ngày 7", "éàüÿ÷ñß", "Nữ", "1234567", "12345678", "Nguyễn Thị Ánh\nHà Nội", "😀"}) {
      sheet.setText(1, "TEN", QString::fromUtf8(text));
      QCOMPARE(sheet.text(1, "ten"), QString::fromUtf8(text));
    }
    sheet.setText(1, "unknown", "lost");
    QCOMPARE(sheet.text(1, "unknown") + sheet.text(9, "ten"), QString());
  }

  void rowsMoveWithAllThatBelongsToThem() {
    Sheet sheet({"an", "binh", "chi"});
    sheet.setRowId(1, 77);
    sheet.setCell(1, "lop", "Lớp A", "A01");
    sheet.setNumber(1, "lop", 5);
    sheet.setNote(1, "lop", "ghi chú");
    sheet.setCellColours(1, "lop", Qt::red);
    sheet.setRowChanged(1, true);
    sheet.setCurrentCell(1, "ten");

    sheet.swapRows(1, 3);
    sheet.insertRow(1, "dau");
    sheet.removeRow(3);  // binh
    sheet.sort({{"ten"}});
    const int row = sheet.findRow("an");
    QCOMPARE(sheet.names(), QStringList({"an", "chi", ""}));
    QCOMPARE(sheet.rowId(row), 77);
    QCOMPARE(sheet.code(row, "lop") + sheet.note(row, "lop"), "A01ghi chú");
    QCOMPARE(sheet.number(row, "lop"), 5.0);
    QCOMPARE(sheet.cellBack(row, "lop"), QColor(Qt::red));
    QVERIFY(sheet.isRowChanged(row));

    sheet.insertColumn(2, {"moi", "Mới", 50});
    sheet.removeColumn("diem");
    QCOMPARE(sheet.text(row, "lop") + sheet.code(row, "lop"), "Lớp AA01");
    QCOMPARE(sheet.column("lop"), 4);
  }

  /// Old files have the Icelandic letter in place of "Đ".
  void whatLooksLikeOneLetterIsOne() {
    for (const char* typed : {"đinh t", "ðinh b"}) {
      Sheet sheet({"Đinh Tú", "Em", "Ðinh An", "ðinh Bê", "Dũng"});
      sheet.setEditable(false);
      sheet.sort({{"ten"}});
      QCOMPARE(sheet.names().join('|'), "Dũng|Ðinh An|ðinh Bê|Đinh Tú|Em");
      sheet.setCurrentCell(1, "ten");
      for (const QChar key : QString(typed))
        QTest::sendKeyEvent(QTest::Click, &sheet, Qt::Key(key.toUpper().unicode()), QString(key), {});
      QCOMPARE(sheet.text(sheet.currentRow(), "ten").right(2), typed == QString("đinh t") ? "Tú" : "Bê");
    }
    Sheet classes({"Ðiện"});
    classes.changeColumn("ten", [](Column& column) { column.names = RowName::Title; });
    for (const char* typed : {"Điện", "Ðo ðạc"}) {
      QVERIFY(classes.editCell(1, "ten", typed));
      QCOMPARE(classes.text(1, "ten"), typed == QString("Điện") ? "Điện" : "Đo đạc");
    }
  }

  /// Accents count only where they are typed, and a blank alone is no text to look for.
  void rowsAreFoundAsNamesAreSearched() {
    Sheet sheet({"An", "CĐ ĐCN", "CĐ CNTT", "Hoà", "Hoa", "Hòn", "Hòa An"});
    sheet.setEditable(false);
    for (const auto& [typed, found] :
         {std::pair("cd cntt", "CĐ CNTT"), {"cđ c", "CĐ CNTT"}, {"hòa", "Hoà"}, {"đcn", "An"}, {" ", "An"}}) {
      QTest::keyClick(&sheet, Qt::Key_Home);  // so that typing begins anew
      sheet.setCurrentCell(1, "ten");
      for (const QChar key : QString(typed))
        QTest::sendKeyEvent(QTest::Click, &sheet, Qt::Key(key.toUpper().unicode()), QString(key), {});
      QCOMPARE(sheet.text(sheet.currentRow(), "ten"), found);
    }
  }

  void sortsAsPeopleDo_data() {
    QTest::addColumn<QString>("column");
    QTest::addColumn<bool>("descending");
    QTest::addColumn<QString>("sorted");
    QTest::newRow("Vietnamese letters") << "ten" << false << "Anh ánh Dũng Đạt _";
    QTest::newRow("nameless stay last") << "ten" << true << "Đạt Dũng ánh Anh _";
    QTest::newRow("numbers by value, equal ones as they stood") << "diem" << false << "Đạt ánh Dũng _ Anh";
  }
  void sortsAsPeopleDo() {
    QFETCH(QString, column);
    QFETCH(bool, descending);
    QFETCH(QString, sorted);
    Sheet sheet({"Đạt", "", "ánh", "Dũng", "Anh"});
    const QStringList marks{"2", "10", "9.5", "9.5", ""};
    for (int row = 1; row <= 5; ++row) sheet.setText(row, "diem", marks[row - 1]);
    sheet.sort({{column, descending}});
    QCOMPARE(sheet.names().replaceInStrings(QRegularExpression("^$"), "_").join(' '), sorted);
  }

  void datesTypedAsTextsFollowTheCalendar() {
    Sheet sheet({"5/3/2007", "?", "30/01/2007", "2007", "31/12/2006"});
    sheet.sort({{"ten"}});
    QCOMPARE(sheet.names(), QStringList({"31/12/2006", "2007", "30/01/2007", "5/3/2007", "?"}));
    sheet.sort({{"ten", true}});
    QCOMPARE(sheet.names(), QStringList({"5/3/2007", "30/01/2007", "2007", "31/12/2006", "?"}));
  }

  void foldsSumsAndSortsAnOutline() {
    Sheet sheet(words("K2 L2 b a L1 c K1 L3 d"));
    const int levels[] = {0, 16, 32, 32, 16, 32, 0, 16, 32};
    for (int row = 1; row <= 9; ++row) {
      sheet.setRowLevel(row, levels[row - 1]);
      if (levels[row - 1] == 32) sheet.setNumber(row, "diem", row);
    }
    for (const int level : {32, 16}) sheet.sumIntoHeadings("diem", level);
    QCOMPARE(sheet.number(1, "diem"), 13.0);
    QCOMPARE(sheet.number(2, "diem"), 7.0);
    QCOMPARE(sheet.number(7, "diem"), 9.0);

    sheet.setRowVisible(3, false);
    sheet.setFolded(2, true);
    sheet.setFolded(1, true);
    QCOMPARE(sheet.shown(), words("K2 K1 L3 d"));
    sheet.setFolded(1, false);
    QCOMPARE(sheet.shown(), words("K2 L2 L1 c K1 L3 d"));
    sheet.setFolded(2, false);
    QCOMPARE(sheet.shown(), words("K2 L2 a L1 c K1 L3 d"));  // what the window hid stays hidden
    sheet.setFolded(2, true);
    QCOMPARE(sheet.shown(), words("K2 L2 L1 c K1 L3 d"));
    {
      const Grid::Loading loading(sheet);
      sheet.setFolded(2, false);
      sheet.insertRow(1);
      sheet.removeRow(1);
    }
    QCOMPARE(sheet.shown(), words("K2 L2 a L1 c K1 L3 d"));
    sheet.numberRows();
    QCOMPARE(sheet.text(3, 1) + sheet.text(9, 1), "8");

    sheet.sort({{"ten"}});
    QCOMPARE(sheet.names(), words("K1 L3 d K2 L1 c L2 a b"));
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {},
                      sheet.cellRect(1, "ten").topLeft() + QPoint(9, 9));
    QVERIFY(sheet.isFolded(1));
  }

  void currentCellLeavesWhatIsHidden() {
    Sheet sheet(words("K a b c d L e"));
    for (const int row : {2, 3, 4, 5, 7}) sheet.setRowLevel(row, Level::Group1);
    sheet.setCurrentCell(3, "ten");
    QSignalSpy moved(&sheet, &Grid::currentChanged);
    const auto hide = [&](const QList<int>& rows) {
      const Grid::Loading loading(sheet);
      for (int row = 1; row <= sheet.rowCount(); ++row) sheet.setRowVisible(row, !rows.contains(row));
    };
    hide({3, 4});
    QCOMPARE(sheet.currentRow(), 5);
    QCOMPARE(moved.count(), 1);  // windows read what belongs to the row
    sheet.removeRow(5);
    QCOMPARE(sheet.currentRow(), 5);
    sheet.setCurrentCell(4, "ten");
    QCOMPARE(sheet.currentRow(), 5);

    // What is done to a heading reaches the rows that are folded away, and none that a filter hides.
    sheet.setCurrentCell(2, "ten");
    sheet.setFolded(1, true);
    QCOMPARE(sheet.currentRow(), 1);
    QCOMPARE(rowsUnder(sheet, 1), QList<int>{2});
    hide({1, 2, 3, 4, 5, 6});
    QCOMPARE(sheet.currentRow(), 0);
  }

  void theTitleTellsWhatIsHidden() {
    Sheet sheet(words("K a b mean sum legend"));
    sheet.setTitle("Lớp A");
    sheet.setRowLevel(2, Level::Group1);
    sheet.setRowLocked(4);
    sheet.setRowAside(5, Aside::Last);
    sheet.setRowKey(6, {});
    const auto title = [&] {
      return sheet.viewport()->grab({0, 0, sheet.width(), sheet.headerRect(1).top()}).toImage();
    };
    const QImage whole = title();
    for (const int row : {1, 4, 5, 6}) sheet.setRowVisible(row, false);
    QCOMPARE(title(), whole);
    sheet.setRowVisible(3, false);
    const QImage one = title();
    QVERIFY(one != whole);
    sheet.setRowVisible(2, false);
    QVERIFY(title() != one);
    sheet.clear();
    QCOMPARE(title(), whole);
  }

  void aFailedLoadingEndsWithOneFailure() {
    Sheet sheet(words("a b"));
    sheet.setCurrentCell(1, "ten");
    connect(&sheet, &Grid::currentChanged, &sheet, [] { throw std::runtime_error("second"); });
    try {
      const Grid::Loading loading(sheet);
      sheet.setRowVisible(1, false);
      throw std::runtime_error("first");
    } catch (const std::runtime_error& failure) {
      QCOMPARE(failure.what(), "first");
    }
    QCOMPARE(sheet.currentRow(), 2);
  }

  void linesAsideFollowTheirRowOrStayLast() {
    Sheet sheet(words("c c1 b a sum"));
    sheet.setRowAside(2, Aside::WithRowAbove);
    sheet.setRowAside(5, Aside::Last);
    sheet.sort({{"ten", true}});
    QCOMPARE(sheet.names(), words("c c1 b a sum"));
    sheet.sort({{"ten"}});
    QCOMPARE(sheet.names(), words("a b c c1 sum"));
  }

  void mergedCellsFollowTheirRows() {
    Sheet sheet(words("a b c d e f"));
    sheet.merge(2, "lop", 3, 2);
    sheet.merge(6, "ten", 1, 3);
    QCOMPARE(sheet.spanAt(2, "lop"), QSize(2, 3));
    QCOMPARE(sheet.spanAt(3, "khoa"), QSize(0, 0));
    QCOMPARE(sheet.cellRect(4, "khoa"), sheet.cellRect(2, "lop"));
    sheet.insertRow(3);
    QCOMPARE(sheet.spanAt(2, "lop"), QSize(2, 4));
    sheet.removeRow(4);
    sheet.removeRow(1);
    QCOMPARE(sheet.spanAt(1, "lop"), QSize(2, 3));
    QCOMPARE(sheet.spanAt(4, "lop"), QSize(1, 1));
    sheet.swapRows(1, 5);  // a row taken out of a tall cell ends it; a text across columns goes along
    QCOMPARE(sheet.spanAt(2, "lop"), QSize(1, 1));
    QCOMPARE(sheet.spanAt(5, "lop"), QSize(1, 1));
    QCOMPARE(sheet.spanAt(1, "ten"), QSize(3, 1));
    sheet.merge(1, "ten", 1, 1);
    QCOMPARE(sheet.spanAt(1, "diem"), QSize(1, 1));
  }

  void rowsComeAndGoByTheirCount() {
    Sheet sheet(words("c b a"));
    sheet.merge(1, "lop", 3, 1);
    sheet.setRowCount(2);
    QCOMPARE(sheet.spanAt(1, "lop"), QSize(1, 2));
    sheet.sort({{"ten"}});
    sheet.setRowCount(3);
    QCOMPARE(sheet.rowsInOrder(), QList<int>({2, 1, 3}));
  }

  void selectedColumnsMayGo() {
    Sheet sheet({"an"});
    sheet.select({1, 2, 1, 5});
    sheet.removeColumn("khoa");
    Grid::keepPlaces([&] {
      sheet.clear();
      sheet.addRow("an");
    });
    QCOMPARE(sheet.selection().right, 4);
  }

  void fitsRowsAsTheyAreAdded() {
    Sheet sheet({"a"});
    QVERIFY(sheet.cellRect(1, "lop").isValid());  // from here on the columns keep their widths
    for (const int columns : {1, 2}) {
      const int row = sheet.addRow();
      sheet.setText(row, "lop", "Công nghệ thông tin");
      sheet.merge(row, "lop", 1, columns);
      sheet.fitRow(row);
    }
    QVERIFY(sheet.rowHeight(2) > sheet.rowHeight(1));
    QCOMPARE(sheet.rowHeight(3), sheet.rowHeight(1));
  }

  void longListsShowWholeRowNumbers() {
    Grid grid;
    grid.setColumns(QList<Column>{{"tt", "TT", 30, Cell::RowNumber}, {"ten", "Tên", 100}});
    grid.setRowCount(20000);
    grid.numberRows();
    const QString last = grid.text(20000, "tt");
    QCOMPARE(last, "20000");
    QVERIFY(grid.headerRect("tt").width() > grid.fontMetrics().horizontalAdvance(last));
  }

  void namesAreShownWhole() {
    Grid grid;
    grid.resize(200, 300);
    grid.showWhole({"ten"});
    grid.setColumns(QList<Column>{{"lop", "Lớp", 150}, {"Ten", "Tên", 100}});
    grid.setRowCount(300);
    const QString name = "Nguyễn Ngọc Hoàng Phương Quỳnh";
    grid.setText(300, "ten", name);
    const int width = grid.headerRect("ten").width();
    QVERIFY(width > grid.fontMetrics().horizontalAdvance(name));
    grid.setSecondLine(300, "ten", "Ngày sinh: 21/06/2004\nNơi sinh: Bình Định");  // each is shorter
    QCOMPARE(grid.headerRect("ten").width(), width);
    grid.changeColumn("ten", [](Column& column) { column.width = 50; });  // as the user does
    QVERIFY(grid.headerRect("ten").width() < 100);
  }

  void headerTakesTheMouse() {
    Sheet sheet({"Nguyễn Thị Phương Thảo Nguyên Hạnh"});
    QSignalSpy clicked(&sheet, &Grid::headerClicked), resized(&sheet, &Grid::columnResized);
    const auto drag = [&](QPoint from, QPoint to) {
      QTest::mousePress(sheet.viewport(), Qt::LeftButton, {}, from);
      QTest::mouseMove(sheet.viewport(), to);
      QTest::mouseRelease(sheet.viewport(), Qt::LeftButton, {}, to);
    };
    QRect header = sheet.headerRect("ten");
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, header.center());
    QCOMPARE(clicked.value(0).value(0).toInt(), 2);

    const QPoint edge(header.right(), header.center().y());
    drag(edge, edge - QPoint(40, 0));
    QCOMPARE(sheet.headerRect("ten").width(), header.width() - 40);
    header = sheet.headerRect("ten");
    QTest::mouseDClick(sheet.viewport(), Qt::LeftButton, {}, {header.right(), header.center().y()});
    QVERIFY(sheet.headerRect("ten").width() > 200);
    QCOMPARE(resized.count(), 2);

    drag(sheet.headerRect("ten").center(), sheet.headerRect("lop").center() + QPoint(20, 0));
    QCOMPARE(sheet.visualColumn("ten"), 4);
    QCOMPARE(sheet.visualColumn("lop"), 3);
    QCOMPARE(sheet.column("ten"), 2);
    QCOMPARE(clicked.count(), 1);
  }

  void aDialogMayTakeTheRelease() {
    Sheet sheet(words("a b c"));
    const QPoint from = sheet.cellRect(1, "ten").center(), to = sheet.cellRect(3, "ten").center();
    for (const Qt::MouseButton held : {Qt::LeftButton, Qt::NoButton}) {
      QTest::mousePress(sheet.viewport(), Qt::LeftButton, {}, from);
      QMouseEvent move(QEvent::MouseMove, to, sheet.viewport()->mapToGlobal(to), Qt::NoButton, held, {});
      QApplication::sendEvent(sheet.viewport(), &move);
      QCOMPARE(sheet.isRowSelected(3), held == Qt::LeftButton);
    }
  }

  void picksRowsWithCtrl() {
    Sheet sheet(words("a b c d e"));
    const auto click = [&](int row, Qt::KeyboardModifiers with) {
      QTest::mouseClick(sheet.viewport(), Qt::LeftButton, with, sheet.cellRect(row, "ten").center());
    };
    click(1, {});
    click(3, Qt::ControlModifier);
    click(5, Qt::ControlModifier);
    QCOMPARE(sheet.selectedRows(), QList<int>({1, 3, 5}));
    click(3, Qt::ControlModifier);
    sheet.removeRow(1);
    QCOMPARE(sheet.selectedRows(), QList<int>({4}));
    click(2, {});
    click(4, Qt::ShiftModifier);
    QCOMPARE(sheet.selectedRows(), QList<int>({2, 3, 4}));
  }

  /// The name stays in view with whatever stands before it, wherever the user puts it.
  void frozenColumnsFollowTheName() {
    Sheet sheet({"An"});
    sheet.resize(300, 200);
    sheet.setFrozen(0, sheet.column("ten"));
    const auto scrolled = [&](const char* column) {
      sheet.horizontalScrollBar()->setValue(0);
      const int before = sheet.cellRect(1, column).left();
      sheet.horizontalScrollBar()->setValue(sheet.horizontalScrollBar()->maximum());
      return sheet.cellRect(1, column).left() != before;
    };
    QVERIFY(!scrolled("ten") && scrolled("diem"));
    sheet.moveColumn("ten", "~tt");
    QVERIFY(!scrolled("ten") && scrolled("~tt"));
    sheet.moveColumn("diem", "ten");
    QVERIFY_THROWS_EXCEPTION(std::out_of_range, sheet.setColumnOrder({2, 99}));  // another list's
    QVERIFY(!scrolled("ten") && !scrolled("diem") && scrolled("~tt"));
    QVERIFY(sheet.editCell(1, "ten", "Ánh"));
    sheet.sort({{"ten"}});
    QVERIFY(!scrolled("ten"));
  }

  /// As beside a page that is shown for a moment, too, and then behind it.
  void cursorStaysInPlaceAndInSight() {
    QWidget window;
    Grid sheet(&window);
    QLineEdit next(&window);
    sheet.setColumns(
        std::initializer_list<Column>{{"tt", "Thông tin", 200, Cell::Text, Locked}, {"nd", "Nội dung", 400}});
    sheet.setFrozen(0, 1);
    sheet.setRowCount(3);
    sheet.setEditable(true);
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    sheet.setFocus();
    sheet.resize(150, 200);
    sheet.setCurrentCell(1, "nd");
    sheet.resize(400, 200);
    QCOMPARE(sheet.horizontalScrollBar()->value(), 0);
    sheet.hide();
    QVERIFY(next.hasFocus());
    QCOMPARE(sheet.currentRow(), 1);
  }

  void layoutComesBack() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("lop.bml");
    Sheet sheet;
    sheet.moveColumn("khoa", "ten");
    sheet.changeColumn("ten", [](Column& column) { column.width = 222; });
    sheet.setColumnVisible("diem", false);
    sheet.saveLayout(path);
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, sheet.saveLayout(folder.filePath("no/such/folder.bml")));

    Sheet other;
    other.insertColumn(4, {"moi", "Mới", 50});  // unknown to the file: stays fourth
    QVERIFY(other.loadLayout(path));
    QCOMPARE(other.visualColumn("khoa"), 2);
    QCOMPARE(other.visualColumn("ten"), 3);
    QCOMPARE(other.visualColumn("moi"), 4);
    QCOMPARE(other.columnAt("ten").width, 222);
    QVERIFY(other.columnAt("diem").hidden);
  }

  void damagedLayoutChangesNothing_data() {
    QTest::addColumn<QByteArray>("content");
    QTest::newRow("empty") << QByteArray();
    QTest::newRow("foreign") << QByteArray("BML\x01\x00\xff 12", 10);
    QTest::newRow("another kind") << QByteArray(R"({"kind":"report","columns":[]})");
    QTest::newRow("cut") << QByteArray("{\"kind\":\"grid layout\",\"columns\":[");
    QTest::newRow("one bad column") << QByteArray(
        R"({"kind":"grid layout","columns":[{"key":"ten","width":9,"visible":false},)"
        R"({"key":"lop","width":-5,"visible":true}]})");
  }
  void damagedLayoutChangesNothing() {
    QFETCH(QByteArray, content);
    QTemporaryFile file;
    QVERIFY(file.open());
    file.write(content);
    file.close();
    Sheet sheet;
    QVERIFY(!sheet.loadLayout(file.fileName()));
    QVERIFY(!sheet.loadLayout("/no/such.bml"));
    QCOMPARE(sheet.columnAt("ten").width, 120);
    QCOMPARE(sheet.visualColumn("ten"), 2);
  }
};

QTEST_MAIN(GridTest)
#include "tst_grid.moc"
