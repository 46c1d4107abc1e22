#include <QTest>

#include "grid/grid.h"

using namespace grid;

namespace {

// What people's fingers know from their spreadsheets. The rows 1 to 8 of the columns A to E take numbers and
// hold their own row and column (B2: 22); column C is blank. The cell behind the keys is clicked first.
// Digits and letters are typed, S- is Shift, C- is Ctrl; click and dbl (a double click) go to cells, head to
// a column's heading. Then come all cells that have changed ("-": now blank), and the one into which the next
// value would go (*: no matter).
constexpr char kStreams[] = R"(
7 Enter 8 Enter                                   | B2 | B2=7 B3=8                          | B4
7 S-Enter 8 Enter                                 | B2 | B1=8 B2=7                          | B2
7 Down 8 Down 6 Enter                             | B2 | B2=7 B3=8 B4=6                     | B5
7 S-Down 8 Enter 6 Enter                          | B2 | B2=7 B3=8 B4=6                     | B5
7 S-PgDn 8 Enter                                  | B2 | B2=7 B8=8                          | B8
7 Right 8 Enter                                   | B2 | B2=7 C2=8                          | C3
7 C-Down 8 Enter                                  | B2 | B2=7 B8=8                          | B8
7 Enter Up 8 Enter                                | B2 | B2=8                               | B3
C-c Down C-v 7 Enter 8 Enter                      | B2 | B3=7 B4=8                          | B5
7 Tab 8 Enter                                     | B2 | B2=7 C2=8                          | B3
7 S-Tab 8 Enter                                   | B2 | A2=8 B2=7                          | B3
Tab Tab 7 Enter 8 Enter 6 Enter                   | B2 | D2=7 D3=8 D4=6                     | D5
Tab Tab Enter 7 Enter                             | B2 | D3=7                               | D4
Tab Tab 7 Down 8 Down 6 Enter                     | B2 | D2=7 D3=8 D4=6                     | D5
7 Tab 8 Tab 9 Enter 6 Tab 5 Tab 4 Enter 3 Enter   | B2 | B2=7 C2=8 D2=9 B3=6 C3=5 D3=4 B4=3 | B5
7 Tab 8 Enter 9 Enter 6 Enter                     | B2 | B2=7 C2=8 B3=9 B4=6                | B5
7 Tab 8 Down 9 Down 6 Enter                       | B2 | B2=7 C2=8 C3=9 C4=6                | C5
7 Tab 8 Up 9 Enter                                | B2 | C1=9 B2=7 C2=8                     | C2
7 Tab Enter 8 Enter                               | B2 | B2=7 B3=8                          | B4
7 Tab 8 Tab S-Tab 9 Enter 6 Enter                 | B2 | B2=7 C2=9 B3=6                     | B4
7 Tab 8 Right 9 Enter 6 Enter                     | B2 | B2=7 C2=8 D2=9 D3=6                | D4
7 Tab 8 click:D4 9 Enter 6 Enter                  | B2 | B2=7 C2=8 D4=9 D5=6                | D6
7 Enter Tab 8 Enter 9 Enter                       | B2 | B2=7 C3=8 C4=9                     | C5
7 Tab 8 Tab 9 Enter 6 Enter                       | D2 | D2=7 E2=8 D3=9 D4=6                | D5
7 Tab 8 Enter Enter Enter Tab Tab 9 Enter 6 Enter | B2 | B2=7 C2=8 D5=9 D6=6                | D7
7 Tab 8 Enter Tab 9 Enter 6 Tab 5 Enter           | B2 | B2=7 C2=8 C3=9 B4=6 C4=5           | B5
7 Home 8 Enter                                    | B2 | A2=8 B2=7                          | A3
7 End 8 Enter                                     | B2 | B2=7 E2=8                          | E3
7 PgDn 8 Enter                                    | B2 | B2=7 B8=8                          | B8
7 C-Home 8 Enter                                  | B2 | A1=8 B2=7                          | A2
7 BkSp 8 Enter                                    | B2 | B2=8                               | B3
7 BkSp Enter 8 Enter                              | B2 | B2=- B3=8                          | B4
7 Esc 8 Enter                                     | B2 | B2=8                               | B3
75 F2 Left 8 Enter                                | B2 | B2=785                             | B3
75 F2 Home 8 Enter                                | B2 | B2=875                             | B3
75 F2 Down 8 Enter                                | B2 | B2=75 B3=8                         | B4
75 S-Left S-Left 8 Enter                          | B2 | B2=8                               | B3
Del Enter 7 Enter                                 | B2 | B2=- B3=7                          | B4
7 Enter C-z 8 Enter                               | B2 | B2=8                               | B3
F2 9 Enter                                        | B2 | B2=229                             | B3
F2 Left 9 Enter                                   | B2 | B2=292                             | B3
F2 9 Esc 8 Enter                                  | B2 | B2=8                               | B3
7 click:D4 8 Enter                                | B2 | B2=7 D4=8                          | D5
7 head:D 8 Enter                                  | B2 | D1=8 B2=7                          | D2
head:D 7 Enter 8 Enter                            | B2 | D1=7 D2=8                          | D3
dbl:D4 9 Enter                                    | B2 | D4=9                               | D5
7 dbl:D4 8 Enter                                  | B2 | B2=7 D4=8                          | D5
7 Enter 8 Enter                                   | B8 | B8=7                               | B8
7 Down 8 Enter                                    | B8 | B8=7                               | B8
7 Tab 8 Enter 9 Enter                             | B8 | B8=7 C8=8                          | B8
7 Enter BkSp 8 Enter                              | B8 | B8=7                               | B8
7 Enter Up 8 Enter                                | B8 | B8=8                               | B8
7 Enter PgDn 8 Enter                              | B8 | B8=7                               | B8
7 Up 8 Enter                                      | B1 | B1=7                               | B1
75a Enter BkSp 5 Enter 6 Enter                    | B2 | B2=5 B3=6                          | B4
75a Enter 6 BkSp 6 Enter                          | B2 |                                    | B2
75a Enter 6 Enter Esc 5 Enter 6 Enter             | B2 | B2=5 B3=6                          | B4
75a Enter 6 Enter BkSp 5 Enter                    | B2 |                                    | B2
75a Enter click:D4 BkSp 5 Enter                   | B2 | B2=5                               | B3
75a Enter PgDn 5 Enter                            | B2 |                                    | B2
75a Enter C-z 5 Enter                             | B2 |                                    | B2
75a Enter F2 BkSp Enter 5 Enter                   | B2 | B2=75 B3=5                         | B4
75a Enter Esc Enter 5 Enter                       | B2 | B3=5                               | B4
S-Down S-Right 7 Enter 8 Enter 6 Enter 5 Enter    | B2 | B2=7 C2=6 B3=8 C3=5                | *
S-Down S-Down 7 Tab 8 Tab 6 Enter                 | B2 | B2=7 B3=8 B4=6                     | *
)";

struct Sheet : Grid {
  Sheet() {
    for (const char* name : {"A", "B", "C", "D", "E"}) addColumn({name, name, 60, Cell::Number});
    for (int row = 1; row <= 8; ++row) {
      addRow(QString::number(row));
      for (int column = 1; column <= 5; ++column)
        if (column != 3) setText(row, column, QString::number(10 * row + column));
    }
    resize(400, 300);
    show();
    if (!QTest::qWaitForWindowActive(this)) qFatal("no active window");
    setFocus();
  }

  QPoint placeOf(const QString& cell) const { return cellRect(cell.mid(1).toInt(), cell.left(1)).center(); }

  void press(QString key) {
    static const QHash<QString, Qt::Key> kNamed = {
        {"Enter", Qt::Key_Return},  {"Tab", Qt::Key_Tab},        {"Esc", Qt::Key_Escape},
        {"Up", Qt::Key_Up},         {"Down", Qt::Key_Down},      {"Left", Qt::Key_Left},
        {"Right", Qt::Key_Right},   {"Home", Qt::Key_Home},      {"End", Qt::Key_End},
        {"PgDn", Qt::Key_PageDown}, {"Del", Qt::Key_Delete},     {"F2", Qt::Key_F2},
        {"c", Qt::Key_C},           {"BkSp", Qt::Key_Backspace}, {"v", Qt::Key_V},
        {"z", Qt::Key_Z},           {"Backtab", Qt::Key_Backtab}};
    Qt::KeyboardModifiers with;
    if (key.startsWith("S-")) with = Qt::ShiftModifier;
    if (key.startsWith("C-")) with = Qt::ControlModifier;
    if (with) key.remove(0, 2);
    if (with == Qt::ShiftModifier && key == "Tab") key = "Backtab";
    const QString place = key.section(':', 1);
    if (key.startsWith("click:"))
      QTest::mouseClick(viewport(), Qt::LeftButton, {}, placeOf(place));
    else if (key.startsWith("dbl:"))
      QTest::mouseDClick(viewport(), Qt::LeftButton, {}, placeOf(place));
    else if (key.startsWith("head:"))
      QTest::mouseClick(viewport(), Qt::LeftButton, {}, headerRect(place).center());
    else if (kNamed.contains(key))
      QTest::keyClick(windowHandle(), kNamed[key], with);
    else
      for (const QChar one : key) QTest::keyClick(windowHandle(), one.toLatin1());
    QCoreApplication::processEvents();
  }

  QString nameOf(int row, int column) const { return columnAt(column).key + QString::number(row); }
  QString changes() const {
    QStringList all;
    for (int row = 1; row <= rowCount(); ++row)
      for (int column = 1; column <= columnCount(); ++column) {
        const QString now = text(row, column),
                      was = column == 3 ? QString() : QString::number(10 * row + column);
        if (now != was) all += nameOf(row, column) + '=' + (now.isEmpty() ? "-" : now);
      }
    all.sort();
    return all.join(' ');
  }
};

}  // namespace

class KeysTest : public QObject {
  Q_OBJECT
 private slots:
  void doWhatSpreadsheetsDo_data() {
    QTest::addColumn<QString>("cells");
    QTest::addColumn<QString>("cursor");
    for (const QString& line : QString(kStreams).split('\n', Qt::SkipEmptyParts)) {
      const QStringList parts = line.split('|');
      QTest::newRow(qPrintable(parts[1].simplified() + ": " + parts[0].simplified()))
          << parts[2].simplified() << parts[3].simplified();
    }
  }
  void doWhatSpreadsheetsDo() {
    QFETCH(QString, cells);
    QFETCH(QString, cursor);
    Sheet sheet;
    const QString stream = QTest::currentDataTag();
    sheet.press("click:" + stream.section(": ", 0, 0));
    for (const QString& key : stream.section(": ", 1).split(' ')) sheet.press(key);
    QStringList expected = cells.split(' ', Qt::SkipEmptyParts);
    expected.sort();
    QCOMPARE(sheet.changes(), expected.join(' '));
    if (cursor != "*") QCOMPARE(sheet.nameOf(sheet.currentRow(), sheet.currentColumn()), cursor);
  }
};

QTEST_MAIN(KeysTest)
#include "tst_keys.moc"
