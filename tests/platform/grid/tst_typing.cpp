#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QRandomGenerator>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

#include "grid/grid.h"

using namespace grid;

namespace {

const Column kColumns[] = {
    {"ma", "Mã", 80},
    {"diem", "Điểm", 60, Cell::Number},
    {"ngay", "Ngày", 80, Cell::Date},
    {"dantoc", "Dân tộc", 100, Cell::List},
    {"ten", "Tên", 100, Cell::Text, Locked},
    {"ghichu", "Ghi chú", 100, Cell::Memo, MaxLength(5)},
};

constexpr int kStreams = 80;

/// Five students: the third one's mark is locked, and below the fourth stands a heading. The codes of those
/// stored are fixed. No mark may be over 10, and no 9 is stored.
struct Sheet : Grid {
  /// Somebody who doesn't look up has a list in mind that takes all.
  explicit Sheet(bool takesAll = false) {
    setColumns(kColumns);
    for (int row = 1; row <= 5; ++row) {
      addRow(QString("SV%1").arg(row));
      setText(row, "ma", QString("SV%1").arg(row));
      setText(row, "ten", QString("abcde"[row - 1]));
      setCellLocked(row, "ma", true);
    }
    insertRow(5);
    setRowLocked(5);
    setCellLocked(3, "diem", !takesAll);
    ui::ComboItems peoples;
    for (const char* name : {"Kinh", "Tày", "Thái", "Nùng", "Hoa", "Dao"})
      peoples.append({.text = name, .key = QString::number(peoples.size() + 1)});
    setListItems("dantoc", peoples);
    if (takesAll) {
      for (const char* column : {"diem", "ngay"})
        changeColumn(column, [](Column& any) { any.kind = Cell::Text; });
    } else {
      connect(this, &Grid::changing, this, [this](int, int column, const QString& text, bool& accept) {
        accept = column != this->column("diem") || text.toDouble() <= 10 || !refuse("Điểm tối đa là 10");
      });
      connect(this, &Grid::changesFinished, this, [this] {
        for (int row = 1; row <= rowCount(); ++row)
          if (text(row, "diem") == "9") refuse("Điểm đã khóa");
      });
    }
    resize(700, 300);
    show();
    if (!QTest::qWaitForWindowActive(this)) qFatal("no active window");
    setFocus();
  }

  /// As somebody does who looks at his paper: every key goes to whatever has the focus. "|" is Enter, ">"
  /// Tab, "<" Backspace, "!" Esc, "×" Delete, "⌦" that of the number pad, "⌧" the same with Shift, "«" and
  /// "»" are Home and End, "▲" and "▼" the Page keys, "V" and "Z" come with Ctrl.
  static void type(const QString& keys) {
    static const QHash<QChar, Qt::Key> kNamed = {
        {u'|', Qt::Key_Return}, {u'>', Qt::Key_Tab},      {u'<', Qt::Key_Backspace}, {u'!', Qt::Key_Escape},
        {u'↓', Qt::Key_Down},   {u'↑', Qt::Key_Up},       {u'←', Qt::Key_Left},      {u'→', Qt::Key_Right},
        {u'×', Qt::Key_Delete}, {u'«', Qt::Key_Home},     {u'»', Qt::Key_End},       {u'▲', Qt::Key_PageUp},
        {u'V', Qt::Key_V},      {u'▼', Qt::Key_PageDown}, {u'Z', Qt::Key_Z},         {u'⌦', Qt::Key_Delete},
        {u'⌧', Qt::Key_Delete}};
    for (const QChar key : keys) {
      QWidget* focus = QApplication::focusWidget();
      if (kNamed.contains(key)) {
        QTest::keyClick(focus, kNamed[key],
                        key.isUpper() ? Qt::ControlModifier
                        : key == u'⌦' ? Qt::KeypadModifier
                        : key == u'⌧' ? Qt::KeypadModifier | Qt::ShiftModifier
                                      : Qt::KeyboardModifiers());
      } else {
        QTest::sendKeyEvent(QTest::Click, focus, Qt::Key(key.toUpper().unicode()), QString(key), {});
      }
      QCoreApplication::processEvents();
    }
  }
  /// The same by an input method: each letter is composed before it is given.
  static void compose(const QString& keys) {
    for (const QChar key : keys) {
      if (!key.isLetterOrNumber()) {
        type(key);
        continue;
      }
      for (const bool done : {false, true}) {
        QInputMethodEvent event(done ? QString() : QString(key), {});
        if (done) event.setCommitString(key);
        QCoreApplication::sendEvent(QApplication::focusWidget(), &event);
        QCoreApplication::processEvents();
      }
    }
  }

  QString values(Col column) const {
    QStringList all;
    for (int row = 1; row <= rowCount(); ++row) all += text(row, column);
    return all.join(' ');
  }
  /// What stops who types.
  QString word() const {
    const auto* halt = viewport()->findChild<QLabel*>("halt");
    return halt->isVisible() ? halt->text().section('\n', 0, 0) : QString();
  }
};

}  // namespace

class TypingTest : public QObject {
  Q_OBJECT
 private slots:
  void valuesLandWhereTheCursorWas_data() {
    QTest::addColumn<QString>("column");
    QTest::addColumn<int>("from");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("values");
    QTest::addColumn<QString>("word");
    // clang-format off
    QTest::newRow("marks")                  << "diem" << 1 << "5|6|"            << "5 6    "     << "";
    QTest::newRow("a locked cell")          << "diem" << 1 << "5|6|7|8|4|"      << "5 6    "     << "Ô này không nhập được";
    QTest::newRow("passed by")              << "diem" << 1 << "5|6||8|4|"       << "5 6  8  4"   << "";
    QTest::newRow("one too many")           << "diem" << 4 << "8|4|3|"          << "   8  4"     << "Đã hết danh sách";
    QTest::newRow("one too many, by arrow") << "diem" << 4 << "8↓4↓3↓2↓"        << "   8  4"     << "Đã hết danh sách";
    QTest::newRow("ended, then along")      << "ngay" << 6 << "1/2/26|>Dao|"    << "     01/02/2026" << "";
    QTest::newRow("one line too many")      << "ngay" << 6 << "1/2/26>Dao|>Hoa|" << "     01/02/2026" << "Đã hết danh sách";
    QTest::newRow("looked up at the end")   << "diem" << 4 << "8|4|↑↑↑3|"       << "   3  4"     << "";
    QTest::newRow("no number")              << "diem" << 1 << "5a|6|7|"         << "     "       << "Cần nhập một số";
    QTest::newRow("mended")                 << "diem" << 1 << "5a|<5|6|"        << "5 6    "     << "";
    QTest::newRow("mended later")           << "diem" << 1 << "5a|6|!5|6|"      << "5 6    "     << "";
    QTest::newRow("Backspace comes late")   << "diem" << 1 << "5a|6|<5|6|"      << "     "       << "Cần nhập một số";
    QTest::newRow("a slip taken back")      << "diem" << 1 << "5a|6!7|8|"       << "     "       << "Cần nhập một số";
    QTest::newRow("looked after a slip")    << "diem" << 1 << "5a|6!!7|8|"      << "7 8    "     << "";
    QTest::newRow("given up")               << "diem" << 1 << "5a|6|!|6|"       << " 6    "      << "";
    QTest::newRow("refused by the window")  << "diem" << 1 << "75|6|"           << "     "       << "Điểm tối đa là 10";
    QTest::newRow("refused when stored")    << "diem" << 1 << "8|9|6|"          << "8     "      << "Điểm đã khóa";
    QTest::newRow("the old value is back")  << "diem" << 1 << "8|9|!|"          << "8     "      << "";
    QTest::newRow("8.5 without Num Lock")   << "diem" << 1 << "5|6|↑⌦4|"        << "5 6    "     << "Nhấn Num Lock hoặc thả phím Shift để gõ số";
    QTest::newRow("with Shift held down")   << "diem" << 1 << "5|6|↑⌧4|"        << "5 6    "     << "Nhấn Num Lock hoặc thả phím Shift để gõ số";
    QTest::newRow("its point in a text")    << "diem" << 1 << "5|6⌦5|"          << "5     "      << "Nhấn Num Lock hoặc thả phím Shift để gõ số";
    QTest::newRow("mended there")           << "diem" << 1 << "5|6⌦<7|"         << "5 7    "     << "";
    QTest::newRow("no such day")            << "ngay" << 1 << "31/2/26|1/2/26|" << "     "       << "Ngày không hợp lệ, cần nhập dạng ngày/tháng/năm";
    QTest::newRow("chosen from a list")     << "dantoc" << 1 << "Dao|Hoa|Tày|"  << "Dao Hoa Tày   " << "";
    QTest::newRow("in no list")             << "dantoc" << 1 << "Dao|Mèo|Tày|"  << "Dao     "    << "";
    QTest::newRow("along the row")          << "dantoc" << 1 << "Dao>abc>"      << "Dao     "    << "";
    QTest::newRow("an untouched list")      << "dantoc" << 1 << ">abc>"         << "     "       << "";
    QTest::newRow("a code is looked for")   << "ma" << 1 << "SV4"               << "SV1 SV2 SV3 SV4  SV5" << "";
    // clang-format on
  }
  void valuesLandWhereTheCursorWas() {
    QFETCH(QString, column);
    QFETCH(int, from);
    QFETCH(QString, typed);
    QFETCH(QString, values);
    QFETCH(QString, word);
    for (const bool composed : {false, true}) {
      Sheet sheet;
      sheet.setCurrentCell(from, column);
      composed ? Sheet::compose(typed) : Sheet::type(typed);
      QCOMPARE(sheet.values(column), values);
      QCOMPARE(sheet.word(), word);
    }
  }

  /// Scrolling would take the text: where the row is higher than the list, its refusal ends the scrolling.
  void refusedTextStaysInView() {
    Sheet sheet;
    sheet.setRowHeight(1, 400);
    sheet.setCurrentCell(1, "ngay");
    Sheet::type("31/2/26");
    sheet.verticalScrollBar()->setValue(100);
    QVERIFY(sheet.isCellOpen());
    QCOMPARE(sheet.verticalScrollBar()->value(), 0);
  }

  /// Neither a click nor a tool takes a refused text away.
  void refusedTextWaits() {
    Sheet sheet;
    sheet.setCurrentCell(1, "ngay");
    Sheet::type("31/2/26|");
    const auto* line = sheet.viewport()->findChild<QLineEdit*>();
    QVERIFY(line && line->selectedText() == "31/2/26");
    QTest::mouseClick(sheet.viewport(), Qt::LeftButton, {}, sheet.cellRect(4, "diem").center());
    QCOMPARE(sheet.currentRow(), 1);
    QVERIFY(!sheet.takeTyped());
    for (const Qt::Key key : {Qt::Key_F2, Qt::Key_Home, Qt::Key_Delete}) QTest::keyClick(&sheet, key);
    Sheet::type("|");
    QCOMPARE(sheet.text(1, "ngay"), "01/02/2026");
  }

  void userDecidesForTheOldValue() {
    Sheet sheet;
    sheet.setText(1, "diem", "7");
    connect(&sheet, &Grid::changing, &sheet, [](int, int, const QString& text, bool& accept) {
      if (text == "3") accept = !Grid::refuse({});
    });
    sheet.setCurrentCell(1, "diem");
    Sheet::type("3|4|");
    QCOMPARE(sheet.values("diem"), "7     ");
    Sheet::type("!↓4|");
    QCOMPARE(sheet.values("diem"), "7 4    ");
  }

  /// Until he has looked, no key leads elsewhere or changes anything.
  void refusalsStopEveryKey_data() {
    QTest::addColumn<QString>("typed");
    QTest::newRow("no number") << "5a|";
    QTest::newRow("refused by the window") << "75|";
    QTest::newRow("refused when stored") << "9|";
    QTest::newRow("a locked cell") << "↓7|";
  }
  void refusalsStopEveryKey() {
    QFETCH(QString, typed);
    QGuiApplication::clipboard()->setText("3");
    for (const QString begun : {"", "6|", "6"})
      for (const QChar key : QString("↓↑←→«»▲▼×VZ|><")) {
        if (key == '<' && begun.isEmpty()) continue;  // mends
        Sheet sheet;
        sheet.setCurrentCell(1, "diem");
        Sheet::type("4|");
        Sheet::type(typed + begun + key + "8|");
        QVERIFY2(sheet.values("diem") == "4     ", qPrintable(typed + begun + key));
        Sheet::type("!!↑↑5|");
        QCOMPARE(sheet.values("diem"), "5     ");
      }
  }

  /// At random, with slips and skipped lines: what a list takes is what its user has in mind for that cell.
  void nothingGoesAstray() {
    QRandomGenerator random(7);
    const auto oneOf = [&](const QString& keys) { return keys.mid(random.bounded(int(keys.size())), 1); };
    QGuiApplication::clipboard()->setText("3");
    for (int stream = 0; stream < kStreams; ++stream) {
      QStringList strokes;
      for (int i = 0; i < 12; ++i) {
        const int dice = random.bounded(20);
        const QString value = QString("%1.%2").arg(random.bounded(4, 9)).arg(10 * i + 1);
        strokes += dice < 11   ? value + oneOf("||||↓↓↓>")
                   : dice < 13 ? oneOf("|↓")
                   : dice < 14 ? "5x|"
                   : dice < 15 ? "75" + oneOf("|↓")
                   : dice < 16 ? "9" + oneOf("|↓")
                   : dice < 17 ? "6<" + value + '|'
                   : dice < 18 ? "6!" + value + '|'
                               : oneOf("↑←→«»▲▼×VZ");
      }
      QList<QSet<QString>> meant;
      const auto cells = [](const Sheet& sheet) {
        QStringList all;
        for (int row = 1; row <= sheet.rowCount(); ++row)
          for (const char* column : {"diem", "ngay", "ghichu"}) all += sheet.text(row, column);
        return all;
      };
      const auto begin = [](Sheet& sheet) {
        sheet.setColumnVisible("dantoc", false);  // there an arrow chooses
        for (int row = 1; row <= sheet.rowCount(); ++row) sheet.setText(row, "diem", QString::number(row));
        sheet.setCurrentCell(1, "diem");
      };
      {
        Sheet mind(true);
        begin(mind);
        for (const QString& keys : QStringList("") + strokes) {
          Sheet::type(keys);
          const QStringList now = cells(mind);
          meant.resize(now.size());
          for (qsizetype i = 0; i < now.size(); ++i) meant[i] += now[i];
        }
      }
      Sheet sheet;
      begin(sheet);
      Sheet::type(strokes.join(""));
      const QStringList now = cells(sheet);
      for (qsizetype i = 0; i < now.size(); ++i)
        QVERIFY2(meant[i].contains(now[i]), qPrintable(strokes.join(' ') + ": " + now.join(' ')));
    }
  }

  /// The window writes what it finds stored, be it before or after it says something.
  void whatIsStoredIsShown_data() {
    using Store = std::function<void(Sheet&)>;
    QTest::addColumn<Store>("store");
    QTest::addColumn<QString>("values");
    QTest::addColumn<QString>("word");
    QTest::addColumn<int>("row");
    const auto add = [](const char* name, const char* values, const char* word, int row, const Store& store) {
      QTest::newRow(name) << store << values << word << row;
    };
    add("a colleague has emptied it", "     ", "Đã xóa", 1, [](Sheet& sheet) {
      sheet.setText(1, "diem", {});
      Grid::refuse("Đã xóa");
    });
    add("a colleague was faster", "6     ", "Đã sửa", 1, [](Sheet& sheet) {
      Grid::refuse("Đã sửa");
      sheet.setText(1, "diem", "6");
    });
    add("the line is lost", "7     ", "Mất kết nối", 1, [](Sheet&) { Grid::refuse("Mất kết nối"); });
    add("stored before the line was lost", "3     ", "Mất kết nối", 2, [](Sheet& sheet) {
      Grid::refuse("Mất kết nối");
      sheet.setText(1, "diem", "3.0");
    });
    add("a remark", "3     ", "Cần xem lại", 2, [](Sheet&) { Grid::remark("Cần xem lại"); });
  }
  void whatIsStoredIsShown() {
    QFETCH(std::function<void(Sheet&)>, store);
    QFETCH(QString, word);
    Sheet sheet;
    sheet.setText(1, "diem", "7");
    sheet.setCurrentCell(1, "diem");
    connect(&sheet, &Grid::changesFinished, &sheet, [&] { store(sheet); });
    Sheet::type("3|4|");
    QTEST(sheet.values("diem").replace("3.0", "3"), "values");
    QCOMPARE(sheet.word(), word);
    QTEST(sheet.currentRow(), "row");
    QTEST(sheet.isCellOpen() ? 1 : 2, "row");  // a refused text stays open

    // A pasted cell has no editor, but the same word.
    sheet.closeEditor();
    sheet.setText(1, "diem", "7");
    sheet.setCurrentCell(1, "diem");
    QGuiApplication::clipboard()->setText("3");
    sheet.paste();
    QTEST(sheet.values("diem").replace("3.0", "3"), "values");
    QCOMPARE(sheet.word(), word);
  }

  /// The paper has a blank where nothing can be typed.
  void blanksMayMeetLockedCells() {
    Sheet sheet;
    sheet.setCurrentCell(1, "diem");
    QGuiApplication::clipboard()->setText("7\n8\n\n6");
    Sheet::type("V5|");
    QCOMPARE(sheet.values("diem").simplified(), "5 8 6");
    QCOMPARE(sheet.word(), QString());
  }

  /// Something else may be stored than the cell shows.
  void whatIsTypedAgainIsAnEntry() {
    Sheet sheet;
    sheet.setText(1, "diem", "7");
    sheet.setCurrentCell(1, "diem");
    QSignalSpy changed(&sheet, &Grid::changed);
    QTest::keyClick(&sheet, Qt::Key_F2);
    Sheet::type("|↑7!");
    QCOMPARE(changed.count(), 0);
    Sheet::type("7|");
    QCOMPARE(changed.count(), 1);
    sheet.setText(1, "ghichu", "một");
    sheet.setCurrentCell(1, "diem");
    QGuiApplication::clipboard()->setText("7.0\t\t\t\tmột");
    Sheet::type("V");
    QCOMPARE(changed.count(), 2);
  }

  /// The line breaks as the first letter asks the window, and is back for the next one.
  void whatBeganInVainIsDroppedWhole() {
    Sheet sheet;
    bool isBroken = true;
    connect(&sheet, &Grid::editing, &sheet, [&] {
      if (std::exchange(isBroken, false)) throw std::runtime_error("Mất kết nối");
    });
    sheet.setCurrentCell(1, "diem");
    Sheet::type("0963|");
    QCOMPARE(sheet.values("diem"), "     ");
    QCOMPARE(sheet.word(), "Mất kết nối");
    Sheet::type("!4|");
    QCOMPARE(sheet.values("diem"), "4     ");
  }

  void namesTellWhoseMarksArePasted_data() {
    QTest::addColumn<int>("column");
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("marks");
    QTest::addColumn<QString>("word");
    const auto add = [](const char* name, int column, const char* pasted, const char* marks,
                        const char* word) { QTest::newRow(name) << column << pasted << marks << word; };
    add("in order", 2, "Lê An\t5\nLê Hoà\t6\nLê Chi\t7", "5 6 7", "");
    add("one has left", 2, "Lê An\t5\nLê Chi\t7\nLê Em\t8", "  ",
        "Dòng của Lê Hòa nhận dữ liệu của Lê Chi, nên chưa dán ô nào. Hãy copy đúng cột và thứ tự ở đây");
    add("two have left", 2, "Lê An\t5\nLê Bình\t6\nLê Hòa\t7\nLê Chi\t8", "  ",
        "Dòng của Lê Hòa nhận dữ liệu của Lê Bình, nên chưa dán ô nào. Hãy copy đúng cột và thứ tự ở đây");
    add("renamed since", 1, "1\tLê Ân\t5\n2\tLê Hoa\t6", "5 6 ", "");
    add("with its zeros", 1, "01\tLê An\t5\n02\tLê Hòa\t6", "5 6 ", "");
    add("a namesake", 1, "1\tLê An\t5\n3\tLê Hòa\t6", "  ",
        "Dòng của 2 nhận dữ liệu của 3, nên chưa dán ô nào. Hãy copy đúng cột và thứ tự ở đây");
    add("one column too far", 3, "Lê An\t5\nLê Hòa\t6", "  ",
        "Cột \"Điểm\" nhận toàn chữ, nên chưa dán ô nào. Hãy dùng nút \"Cập nhật … Clipboard\", nếu có");
    add("two too far, headed", 3, "Số\tTên\n1\tLê An\n2\tLê Hòa", "  ",
        "Cột \"Điểm 2\" nhận toàn chữ, nên chưa dán ô nào. Hãy dùng nút \"Cập nhật … Clipboard\", nếu có");
  }
  void namesTellWhoseMarksArePasted() {
    QFETCH(int, column);
    QFETCH(QString, pasted);
    const Column columns[] = {{"ma", "Mã", 50, Cell::Text, Locked, Names(RowName::Code)},
                              {"ten", "Tên", 100, Cell::Text, Locked, Names(RowName::Title)},
                              {"diem", "Điểm", 60, Cell::Number},
                              {"diem2", "Điểm 2", 60, Cell::Number}};
    Grid list;
    list.setColumns(columns);
    for (const char* name : {"Lê An", "Lê Hòa", "Lê Chi"}) {
      const int row = list.addRow(name);
      list.setText(row, "ma", QString::number(row));
      list.setText(row, "ten", name);
    }
    list.resize(400, 200);
    list.show();
    list.setCurrentCell(1, column);
    QGuiApplication::clipboard()->setText(pasted.normalized(QString::NormalizationForm_D));
    list.paste();
    QTEST(list.text(1, "diem") + ' ' + list.text(2, "diem") + ' ' + list.text(3, "diem"), "marks");
    const auto* halt = list.viewport()->findChild<QLabel*>("halt");
    QTEST(halt->isVisible() ? halt->text().section('\n', 0, 0) : QString(), "word");
  }

  /// The list scrolls as it becomes shorter, and the refused text stays open for all that.
  void refusalMayShortenTheList() {
    Sheet sheet;
    while (sheet.rowCount() < 40) sheet.addRow("X" + QString::number(sheet.rowCount()));
    connect(&sheet, &Grid::changesFinished, &sheet, [&] {
      sheet.setRowCount(30);
      Grid::refuse("Đã xóa");
    });
    sheet.setCurrentCell(40, "diem");
    sheet.setCurrentCell(30, "diem");
    Sheet::type("3|4|");
    QCOMPARE(sheet.word(), "Đã xóa");
    QVERIFY(sheet.isCellOpen());
    QCOMPARE(sheet.text(30, "diem"), QString());
  }

  void longTextsAreCut() {
    Sheet sheet;
    sheet.setCurrentCell(1, "ghichu");
    Sheet::type("abcdefgh|");
    QCOMPARE(sheet.text(1, "ghichu"), "abcde");
  }

  void namesakesKeepTheirCodes() {
    Sheet sheet;
    sheet.setListItems("dantoc", ui::ComboItems{{"Hương", "101"}, {"Hương", "102"}, {"Lan", "103"}});
    QVERIFY(!sheet.editCell(1, "dantoc", "Hương"));
    QVERIFY(sheet.editCell(1, "dantoc", "102"));
    sheet.setCurrentCell(1, "dantoc");
    sheet.copySelection();
    QVERIFY(sheet.editCell(2, "dantoc", "101"));
    sheet.select({2, 4, 3, 4});
    sheet.paste();
    QCOMPARE(sheet.code(2, "dantoc") + sheet.code(3, "dantoc"), "102102");
  }
};

QTEST_MAIN(TypingTest)
#include "tst_typing.moc"
