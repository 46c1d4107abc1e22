#include <QClipboard>
#include <QLabel>
#include <QTest>

#include "grid/listing.h"

using namespace grid;

namespace {

const Column kColumns[] = {
    {"ten", "Tên", 80, Cell::Text, Locked},
    {"diem", "Điểm", 60, Cell::Number},
    {"nop", "Đã nộp", 60, Cell::Check},
};

/// Two classes of two students under their headings, to which a heading's values go; one of them, a2, has a
/// line below him, and is no heading for that.
struct Sheet : Grid {
  Sheet() {
    setColumns(kColumns);
    for (const char* name : {"A", "a1", "a2", "+a2", "B", "b1", "b2"}) {
      const int row = addRow(name);
      const bool isHeading = QChar(*name).isUpper();
      setRowLevel(row, isHeading ? Heading : *name == '+' ? Group2 : Group1);
      setText(row, "ten", name);
      if (!isHeading) continue;
      setRowLocked(row);
      for (const char* column : {"diem", "nop"}) setCellLocked(row, column, false);
    }
    connect(this, &Grid::changed, this, [this](int row, int column) {
      if (rowLevel(row) == Heading)
        for (const int below : rowsUnder(*this, row)) setText(below, column, text(row, column));
    });
    resize(500, 400);
    show();
    if (!QTest::qWaitForWindowActive(this)) qFatal("no active window");
    setFocus();
  }

  /// "|" is Enter, ">" Tab, "_" the space bar, "x" Delete, "↓" the arrow, "↑" the one back, and "V" pasting.
  void type(const QString& keys) {
    static const QHash<QChar, Qt::Key> kNamed = {{u'|', Qt::Key_Return}, {u'>', Qt::Key_Tab},
                                                 {u'_', Qt::Key_Space},  {u'x', Qt::Key_Delete},
                                                 {u'↓', Qt::Key_Down},   {u'↑', Qt::Key_Up}};
    for (const QChar key : keys)
      if (key == u'V')
        paste();
      else if (kNamed.contains(key))
        QTest::keyClick(this, kNamed[key]);
      else
        QTest::keyClick(this, key.toLatin1());
  }
  QString values(Col column) const {
    QStringList all;
    for (int row = 1; row <= rowCount(); ++row) all += text(row, column);
    return all.join(',');
  }
};

}  // namespace

class Headings : public QObject {
  Q_OBJECT
 private slots:
  void runningNumbersShowInANarrowColumn() {
    Grid grid;
    grid.setColumns(QList<Column>{{"tt", "TT", 45, Cell::Text, Locked, Centred}});
    for (const int level : {Heading, Group1}) grid.setRowLevel(grid.addRow(), level);
    const QImage empty = grid.grab().toImage();
    grid.setText(2, "tt", "10");
    QVERIFY(grid.grab().toImage() != empty);
  }

  void typingPassesThem_data() {
    QTest::addColumn<QString>("from");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("marks");
    // clang-format off
    QTest::newRow("down")            << "a1" << "1|2|3|4|5|" << ",1,2,3,,4,5";
    QTest::newRow("by arrow")        << "a1" << "1↓2↓3↓4↓5↓" << ",1,2,3,,4,5";
    QTest::newRow("by rows")         << "+a2" << "1>_>2|3|"  << ",,,1,,2,3";
    QTest::newRow("heading to heading") << "A" << "1|2|3|"   << "1,1,1,1,2,2,2";
    QTest::newRow("corrected")       << "+a2" << "1|↑2↓↑3|" << ",,,3,,,";
    QTest::newRow("far back")        << "a1" << "1|2|3|4|↑↑↑5|"  << ",1,5,3,,4,";
    QTest::newRow("reached at the top") << "a1" << "1|↑↑2|"       << "2,2,2,2,,,";
    QTest::newRow("reached")         << "+a2" << "↓2|"       << ",,,,2,2,2";
    // clang-format on
  }
  void typingPassesThem() {
    QFETCH(QString, from);
    QFETCH(QString, typed);
    Sheet sheet;
    sheet.setCurrentCell(sheet.findRow(from), "diem");
    sheet.type(typed);
    QTEST(sheet.values("diem"), "marks");
  }

  void rangesLeaveThemOut_data() {
    QTest::addColumn<Grid::Range>("range");
    QTest::addColumn<QString>("lines");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("marks");
    const auto add = [](const char* name, int top, int bottom, const char* lines, const char* typed,
                        const char* marks) {
      QTest::newRow(name) << Grid::Range{top, 2, bottom, 2} << lines << typed << marks;
    };
    add("a paper's column", 2, 2, "1\n2\n3\n4\n5", "V", "0,1,2,3,0,4,5");
    add("the list's own", 1, 1, "0\n1\n2\n3\n\n4\n5", "V", "0,1,2,3,0,4,5");
    add("one for all", 2, 6, "1", "V", "0,1,1,1,0,1,0");
    add("one for a heading", 5, 5, "1", "V", "0,0,0,0,1,1,1");
    add("emptied", 3, 6, "", "x", "0,0,,,0,,0");
  }
  void rangesLeaveThemOut() {
    QFETCH(Grid::Range, range);
    QFETCH(QString, lines);
    QFETCH(QString, typed);
    Sheet sheet;
    for (int row = 1; row <= sheet.rowCount(); ++row) sheet.setText(row, "diem", "0");
    QGuiApplication::clipboard()->setText(lines);
    sheet.select(range);
    sheet.type(typed);
    QTEST(sheet.values("diem"), "marks");
  }

  void aBlankMayFallOnOne_data() {
    QTest::addColumn<QString>("lines");
    QTest::addColumn<QString>("marks");
    // clang-format off
    QTest::newRow("in a paper's column") << "1\n2\n3\n\n5\n6"    << ",1,2,3,,,5,6";
    QTest::newRow("in its first part")   << "1\n2\n3\n\n5"       << ",,,,,,,";
    QTest::newRow("at its end")          << "1\n2\n3\n\n\n"      << ",1,2,3,,,,";
    QTest::newRow("in the list's own")   << "1\n2\n3\n\n5\n6\n7" << ",1,2,3,,5,6,7";
    // clang-format on
  }
  void aBlankMayFallOnOne() {
    QFETCH(QString, lines);
    Sheet sheet;
    sheet.setRowLevel(sheet.addRow("b3"), Group1);
    QGuiApplication::clipboard()->setText(lines);
    sheet.setCurrentCell(2, "diem");
    sheet.type("V");
    QTEST(sheet.values("diem"), "marks");
    if (sheet.values("diem").contains('1')) return;
    QVERIFY(sheet.viewport()->findChild<QLabel*>("halt")->text().contains("\"B\""));

    // Copied here, the same lines have one for each heading.
    for (const int row : {2, 3, 4, 6}) sheet.setText(row, "diem", QString::number(row));
    sheet.select({2, 2, 6, 2});
    sheet.copySelection();
    for (const int row : {2, 3, 4, 6}) sheet.setText(row, "diem", "0");
    sheet.setCurrentCell(2, "diem");
    sheet.type("V");
    QCOMPARE(sheet.values("diem"), ",2,3,4,,6,,");

    // So have rows that stand without one.
    sheet.setText(3, "diem", "");
    sheet.select({2, 2, 4, 2});
    sheet.copySelection();
    sheet.setCurrentCell(4, "diem");
    sheet.type("V");
    QCOMPARE(sheet.values("diem"), ",2,,2,,,4,");
  }

  /// With its headings, though words stand there over marks, and with its sum.
  void aCopiedListGoesBackWhole() {
    Sheet sheet;
    const int sum = sheet.addRow();
    sheet.setRowAside(sum, Aside::Last);
    sheet.setText(sum, "ten", "Tổng");
    sheet.setText(1, "diem", "Lớp A");
    for (const int row : {2, 3, 4, 6, 7}) sheet.setText(row, "diem", QString::number(row));
    sheet.select({1, 1, sum, 3});
    sheet.copySelection();
    for (const int row : {2, 3, 4, 6, 7}) sheet.setText(row, "diem", "0");
    sheet.setCurrentCell(1, "ten");
    sheet.type("V");
    QCOMPARE(sheet.values("diem"), "Lớp A,2,3,4,,6,7,");
  }

  void ticksLeaveThemOut() {
    Sheet sheet;
    sheet.select({3, 3, 6, 3});
    sheet.type("_");
    QCOMPARE(sheet.values("nop"), ",,1,1,,1,");
    sheet.editCells({{4, "nop", "0"}, {5, "nop", "0"}});
    QCOMPARE(sheet.values("nop"), ",,1,0,,1,");
  }

  void aCaptionLeadsToARow() {
    Sheet sheet;
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, sheet.headerRect("diem").center());
    QCOMPARE(sheet.currentRow(), 2);
  }
};

QTEST_MAIN(Headings)
#include "tst_headings.moc"
