#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QRandomGenerator>
#include <QTest>

#include "grid/listing.h"

using namespace grid;

namespace {

const Column kColumns[] = {
    {"tt", "TT", 30, Cell::RowNumber},
    {"ten", "Tên", 80, Cell::Text, Locked, Names(RowName::Title)},
    {"diem", "Điểm", 60, Cell::Number},
    {"ghichu", "Ghi chú", 100},
};

/// Students with a sum below them, who are read anew by every save, and whenever somebody types a 9.
struct Sheet : Grid {
  QStringList students{"An", "Bình", "Chi", "Dung", "Em"};
  QHash<QString, QString> marks;

  Sheet() {
    fill();
    connect(this, &Grid::changed, this, [this](int row) { marks[rowKey(row)] = text(row, "diem"); });
    connect(this, &Grid::changesFinished, this, [this] {
      if (marks.values().contains("9")) fill();
    });
    resize(500, 300);
    show();
    if (!QTest::qWaitForWindowActive(this)) qFatal("no active window");
    setFocus();
  }

  void fill() {
    setColumns(kColumns);
    const Loading loading(*this);
    for (const QString& student : std::as_const(students)) {
      const int row = addRow(student);
      setText(row, "ten", student);
      setText(row, "diem", marks.value(student));
    }
    const int sum = addRow();
    setText(sum, "ten", "Tổng " + QString::number(marks.size()));
    setRowAside(sum, Aside::Last);
    numberRows();
    setCurrentCell(1, "ten");
  }
  void save() {
    keepPlaces([this] { fill(); });
  }
  void chooseList() {
    QLineEdit tree(viewport());
    tree.show();
    tree.setFocus();
    keepChosen([this] { fill(); });
    setFocus();
  }
  void comeBackWith(const QList<Column>& columns) {
    keepPlaces([&] {
      setColumns(columns);
      for (const QString& student : std::as_const(students)) addRow(student);
    });
  }

  void type(const QString& keys) {
    for (const QChar key : keys) {
      if (key == '|')
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
      else if (key == '>' || key == '!')
        QTest::keyClick(QApplication::focusWidget(), key == '>' ? Qt::Key_Tab : Qt::Key_Escape);
      else if (key == '^')
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Up);
      else if (key == 's')
        save();
      else if (key == 'f')  // F5
        keepChosen([this] { fill(); });
      else if (key == 'l')
        chooseList();
      else if (key == '+')
        students.insert(students.indexOf(rowKey(currentRow())) + 1, "Bích"), save();
      else if (key == '-')
        students.removeOne(rowKey(currentRow())), save();
      else if (key == 'h')
        keepPlaces([this] { setRowVisible(currentRow(), false); });
      else if (key == 'x' || key == 'v')
        QTest::keyClick(QApplication::focusWidget(), key == 'x' ? Qt::Key_Delete : Qt::Key_Down);
      else
        QTest::keyClick(QApplication::focusWidget(), key.toLatin1());
    }
  }

  /// The rows as they are seen, the current one in brackets.
  QString shown() const {
    QStringList all;
    for (const int row : shownRows(*this)) {
      const QString line = (text(row, "tt") + text(row, "ten") + ' ' + text(row, "diem")).trimmed();
      all += row == currentRow() ? '[' + line + ']' : line;
    }
    return all.join(", ");
  }
};

}  // namespace

class Refilling : public QObject {
  Q_OBJECT
 private slots:
  void typingGoesOn_data() {
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("shown");
    // clang-format off
    QTest::newRow("saved in between") << "5|6|s7|"        << "1Em 5, 2Dung 6, 3Chi 7, [4An], 5Tổng 2";
    QTest::newRow("read by typing")   << "5|9|7|"         << "1Em 5, 2Dung 9, 3Chi 7, [4An], 5Tổng 3";
    QTest::newRow("by rows")          << "5>a|s6>b|s7|"   << "1Em 5, 2Dung 6, 3Chi 7, [4An], 5Tổng 2";
    QTest::newRow("at the end")       << "5|6|7|8|s4|3|s2|" << "1Em 5, 2Dung 6, 3Chi 7, [4An 8], 5Tổng 4";
    // clang-format on
  }
  /// Sorted downwards and without Bình.
  void typingGoesOn() {
    QFETCH(QString, typed);
    QFETCH(QString, shown);
    Sheet sheet;
    sheet.sort({{"ten", true}});
    sheet.setRowVisible(sheet.findRow("Bình"), false);
    sheet.numberRows();
    sheet.setCurrentCell(1, "diem");
    sheet.type(typed);
    QCOMPARE(sheet.shown(), shown);
  }

  void typingStaysAmongSelectedCells() {
    Sheet sheet;
    sheet.sort({{"ten", true}});
    sheet.select({1, 3, 2, 4});
    sheet.type("5|s6|s7|");
    QCOMPARE(sheet.shown(), "1Em 5, [2Dung 6], 3Chi, 4Bình, 5An, 6Tổng 2");
    QCOMPARE(sheet.currentColumn(), 4);
  }

  /// Whose row has left the list looks before he types on; who has emptied it himself knows.
  void nobodyElseGetsWhatIsTyped_data() {
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("shown");
    QTest::newRow("typed on") << "5|-67|8|"
                              << "1An 5, 2Chi 4, 3Dung, 4Em, 5Tổng 3";
    QTest::newRow("only hidden") << "5|h67|8|"
                                 << "1An 5, 3Chi 4, 4Dung, 5Em, 6Tổng 2";
    QTest::newRow("emptied") << "5|-x8|"
                             << "1An 5, 2Chi 4, 3Dung, 4Em, 5Tổng 3";
    QTest::newRow("skipped") << "5|-v8|"
                             << "1An 5, 2Chi 8, [3Dung], 4Em, 5Tổng 3";
    QTest::newRow("skipped after typing in vain") << "5|-6|v8|"
                                                  << "1An 5, 2Chi 4, 3Dung, 4Em, 5Tổng 3";
    QTest::newRow("another cell chosen") << "5|-6|!8|"
                                         << "1An 5, 2Chi 8, [3Dung], 4Em, 5Tổng 3";
    QTest::newRow("gone by what he typed") << "5|9|8|"
                                           << "1An 5, 2Chi 4, 3Dung, 4Em, 5Tổng 3";
    QTest::newRow("gone as he emptied it") << "5|x-8|"
                                           << "1An 5, 2Chi 8, [3Dung], 4Em, 5Tổng 3";
    QTest::newRow("a newcomer below") << "5|+6|7f8|"
                                      << "1An 5, 2Bình 6, [3Bích], 4Chi 4, 5Dung, 6Em, 7Tổng 3";
    QTest::newRow("another list chosen") << "5|+6|7l8|"
                                         << "1An 5, 2Bình 6, 3Bích 8, [4Chi 4], 5Dung, 6Em, 7Tổng 3";
    QTest::newRow("upwards") << "5^^8|"
                             << "[1An 5], 2Bình 3, 3Chi 4, 4Dung, 5Em, 6Tổng 2";
    QTest::newRow("read anew behind the end") << "5|||6|7|f8|"
                                              << "1An 5, 2Bình 3, 3Chi 4, 4Dung 6, [5Em 7], 6Tổng 5";
    QTest::newRow("a newcomer behind the end") << "5|||6|7|+v8|"
                                               << "1An 5, 2Bình 3, 3Chi 4, 4Dung 6, [5Em 7], 6Bích, 7Tổng 5";
  }
  void nobodyElseGetsWhatIsTyped() {
    QFETCH(QString, typed);
    Sheet sheet;
    sheet.marks = {{"Bình", "3"}, {"Chi", "4"}};
    sheet.fill();
    connect(&sheet, &Grid::changed, &sheet, [&](int row, int column) {
      if (sheet.text(row, column) == "9") sheet.students.removeOne(sheet.rowKey(row));
    });
    sheet.setCurrentCell(1, "diem");
    sheet.type(typed);
    QTEST(sheet.shown(), "shown");
  }

  /// What is done to the selected rows reaches those people, and nobody who has come between them or stands
  /// in the place of one who has left.
  void rowsAreSelectedNotPlaces_data() {
    QTest::addColumn<Grid::Range>("range");
    QTest::addColumn<std::function<void(Sheet&)>>("happens");
    QTest::addColumn<QString>("selected");
    const auto add = [](const char* name, const Grid::Range& range, const char* selected,
                        const std::function<void(Sheet&)>& happens) {
      QTest::newRow(name) << range << happens << selected;
    };
    const auto read = [](const QStringList& students) {
      return [students](Sheet& sheet) { sheet.students = students, sheet.save(); };
    };
    const auto remove = [](int row) {
      return [row](Sheet& sheet) { Grid::keepPlaces([&] { sheet.removeRow(row); }); };
    };
    const Grid::Range two{2, 3, 3, 3}, three{2, 3, 4, 3}, upwards{4, 3, 2, 3};
    add("one comes between", two, "Bình Chi", read({"An", "Bình", "Bích", "Chi", "Dung"}));
    add("the first leaves", three, "Chi Dung", read({"An", "Chi", "Dung", "Em"}));
    add("the last leaves", upwards, "Bình Chi", read({"An", "Bình", "Chi", "Em"}));
    add("all leave", two, "", read({"An", "Dung", "Em"}));
    add("one is inserted", two, "Bình Chi", [](Sheet& sheet) {
      sheet.insertRow(3, "Bích");
      sheet.setText(3, "diem", "5");
    });
    add("one above is taken out", two, "Bình Chi", remove(1));
    add("the current one is taken out", two, "Chi", remove(2));
    add("the only one is taken out", {2, 3, 2, 3}, "", remove(2));
    add("the user takes it out", {2, 3, 2, 3}, "Chi", [](Sheet& sheet) { sheet.removeRow(2); });
    add("the user's filter hides it", {2, 3, 2, 3}, "Chi",
        [](Sheet& sheet) { sheet.setRowVisible(2, false); });
    add("a filter between them ends", {1, 3, 4, 3}, "An Chi", [](Sheet& sheet) {
      for (const int row : {2, 4}) sheet.setRowVisible(row, false);
      sheet.select({1, 3, 3, 3});
      for (const int row : {2, 4}) sheet.setRowVisible(row, true);
    });
    add("read as if opened", two, "Bình Chi", [](Sheet& sheet) {
      sheet.students = {"Bích", "Bình", "An", "Chi"};
      Grid::keepChosen([&] { sheet.fill(); });
    });
  }
  void rowsAreSelectedNotPlaces() {
    QFETCH(Grid::Range, range);
    QFETCH(std::function<void(Sheet&)>, happens);
    Sheet sheet;
    for (const char* student : {"Bích", "An", "Bình", "Chi", "Dung", "Em"}) sheet.marks[student] = "5";
    sheet.fill();
    sheet.select(range);
    happens(sheet);
    QTEST(selectedKeys(sheet).join(' '), "selected");
    QTest::keyClick(&sheet, Qt::Key_Delete);
    QStringList emptied;
    for (int row = 1; row < sheet.rowCount(); ++row)
      if (sheet.text(row, "diem").isEmpty()) emptied += sheet.rowKey(row);
    QTEST(emptied.join(' '), "selected");
  }

  /// A colleague has added Bảo and deleted Dung.
  void othersComeAndGo() {
    Sheet sheet;
    sheet.sort({{"ten", true}});
    sheet.select({2, 3, 3, 4});
    sheet.students = {"An", "Bảo", "Bình", "Chi", "Em"};
    sheet.save();
    QCOMPARE(sheet.shown(), "1Em, [2Chi], 3Bình, 4An, 5Bảo, 6Tổng 0");
    const Grid::Range selected = sheet.selection();
    QCOMPARE(QList({selected.top, selected.left, selected.bottom, selected.right}), QList({2, 3, 2, 4}));
  }

  /// Tab leads through what was selected, and then the list has fewer columns.
  void aSelectionEndsWithTheLastColumn() {
    for (const QList<Column>& columns :
         {QList{kColumns[0], kColumns[1], kColumns[2]}, {kColumns[0], kColumns[2]}}) {
      Sheet sheet;
      sheet.select({1, 3, 2, 4});
      sheet.type("5>a>");
      sheet.comeBackWith(columns);
      const Grid::Range selected = sheet.selection();
      const int last = int(columns.size());
      QCOMPARE(QList({selected.top, selected.left, selected.bottom, selected.right}),
               QList({1, last, 2, last}));
    }
  }

  /// Enter leads down what was selected, and then a column before it has come or gone.
  void typingStaysInItsColumn() {
    for (const QList<Column>& columns :
         {QList{kColumns[1], kColumns[2], kColumns[3]},
          {kColumns[0], kColumns[1], {"lan1", "Lần 1", 60}, kColumns[2], kColumns[3]}}) {
      Sheet sheet;
      sheet.select({1, 3, 4, 3});
      sheet.type("5|");
      sheet.comeBackWith(columns);
      sheet.type("6|7|8|");
      QCOMPARE(QStringList({sheet.marks["Bình"], sheet.marks["Chi"], sheet.marks["Dung"]}).join(' '),
               "6 7 8");
    }
  }

  /// Tab has led to the middle column, and then another one is dragged.
  void aDraggedColumnLeadsNobodyAway() {
    Sheet sheet;
    sheet.select({1, 2, 4, 4});
    sheet.type(">");
    sheet.moveColumn("ghichu", "ten");
    sheet.type("5|6|7|");
    QCOMPARE(QStringList({sheet.marks["An"], sheet.marks["Bình"], sheet.marks["Chi"]}).join(' '), "5 6 7");
  }

  /// Reading it once more, as if it were opened, brings nobody back.
  void whoseRowIsGoneIsToldWheneverHeTypes() {
    Sheet sheet;
    sheet.setCurrentCell(2, "diem");
    sheet.students.removeOne("Bình");
    for (int times = 0; times < 2; ++times) {
      Grid::keepChosen([&] { sheet.fill(); });
      QCOMPARE(sheet.currentRow(), 0);
    }
    sheet.type("7");
    const auto* word = sheet.findChild<QLabel*>("halt");
    QVERIFY(word && word->isVisible());
  }

  /// A line that breaks while the list is read anew doesn't take the word along.
  void aWordOutlivesWhatCannotBeRead() {
    Sheet sheet;
    sheet.setCurrentCell(2, "diem");
    sheet.students.removeOne("Bình");
    sheet.save();
    const auto fail = [&] {
      sheet.clear();
      throw std::runtime_error("no line");
    };
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, Grid::readAnew(fail));
    QCOMPARE(sheet.shown(), "1An, 2Chi, 3Dung, 4Em, 5Tổng 0");
    sheet.type("7");
    const auto* word = sheet.findChild<QLabel*>("halt");
    QVERIFY(word && word->isVisible());
  }

  /// Somebody types from paper and looks up only when he is stopped. Then he strikes out who is missing, adds
  /// who is new, and goes on. At random a colleague brings and deletes students.
  void valuesReachThoseOnThePaper_data() {
    QTest::addColumn<bool>("hasColleague");
    QTest::newRow("with a colleague") << true;
    QTest::newRow("alone") << false;
  }
  void valuesReachThoseOnThePaper() {
    QFETCH(bool, hasColleague);
    QRandomGenerator random(5);
    const auto oneOf = [&](qsizetype count) { return random.bounded(int(count)); };
    for (int stream = 0; stream < 150; ++stream) {
      Sheet sheet;
      sheet.students = {"An", "Bình", "Chi", "Dung", "Em", "Giang", "Hà", "Khoa"};
      sheet.fill();
      if (oneOf(2)) sheet.sort({{"ten", true}});
      if (oneOf(2)) sheet.setRowVisible(3, false);
      QStringList paper = shownKeys(sheet), happened;
      int newcomers = 0;
      const auto change = [&] {
        if (oneOf(2)) {
          const QString code = "Mới" + QString::number(++newcomers);
          sheet.students.insert(oneOf(sheet.students.size()), code);
          happened += '+' + code;
        } else if (sheet.students.size() > 2) {
          happened += '-' + sheet.students.takeAt(oneOf(sheet.students.size()));
        }
      };
      for (const char* column : {"diem", "ghichu", "diem"}) {
        sheet.setCurrentCell(sheet.findRow(paper.value(0)), column);
        for (qsizetype line = 0; line < paper.size();) {
          if (oneOf(4) == 0) {
            if (hasColleague) change();
            sheet.save();
          }
          const QString student = paper[line], value = QString::number(100 + oneOf(800)).replace('9', '8');
          const bool isBlank = oneOf(6) == 0;
          happened += student + (isBlank ? QString() : '=' + value);
          QStringList given;
          QObject typing;
          connect(&sheet, &Grid::changed, &typing, [&](int row) { given += sheet.rowKey(row); });
          sheet.type((isBlank ? QString() : value) + (oneOf(3) ? "|" : "v"));
          const QString why = happened.join(' ') + " in " + column;
          QVERIFY2(given.isEmpty() || given == QStringList(student), qPrintable(why));
          const auto* word = sheet.findChild<QLabel*>("halt");
          if (!word->isVisible() || word->text().startsWith("Đã hết danh sách")) {
            ++line;
            continue;
          }
          QVERIFY2(hasColleague, qPrintable(word->text() + why));
          while (word->isVisible()) sheet.type("!");
          const QStringList now = shownKeys(sheet), before = paper;
          while (line < before.size() && !now.contains(before[line])) ++line;
          if (line == before.size()) break;
          paper = now;
          line = paper.indexOf(before[line]);
          while (sheet.rowKey(sheet.currentRow()) != paper[line])
            QTest::keyClick(&sheet,
                            sheet.currentRow() < sheet.findRow(paper[line]) ? Qt::Key_Down : Qt::Key_Up);
        }
      }
    }
  }

  void anotherListIsNoNews_data() {
    QTest::addColumn<QStringList>("students");
    QTest::newRow("another class") << QStringList{"Giang", "Hà", "Khoa", "Lan", "An"};
    QTest::newRow("the whole year") << QStringList{"An", "Bình", "Chi", "Dung", "Em", "Giang",
                                                   "Hà", "Khoa", "Lan", "Minh", "Nga"};
  }
  /// What was typed before is saved on the way.
  void anotherListIsNoNews() {
    QFETCH(QStringList, students);
    Sheet sheet;
    Grid::keepChosen([&] {
      sheet.save();
      sheet.students = students;
      sheet.fill();
    });
    sheet.setCurrentCell(1, "diem");
    sheet.type("5|6|7|8|3|");
    QVERIFY(sheet.shown().contains("5An 3") || sheet.shown().contains("5Em 3"));
  }

  /// A pasted column waits once where it reaches over such a place, unless the names come along.
  void aPastedColumnIsHeldOnce() {
    Sheet sheet;
    sheet.setCurrentCell(1, "diem");
    sheet.students.insert(2, "Bính");
    sheet.save();
    QGuiApplication::clipboard()->setText("5\n6\n7\n8");
    sheet.paste();
    QCOMPARE(sheet.shown(), "[1An], 2Bình, 3Bính, 4Chi, 5Dung, 6Em, 7Tổng 0");
    QCOMPARE(sheet.findChild<QLabel*>("halt")->text().section('\n', 0, 0),
             "Các dòng ở đây vừa thay đổi, hãy so lại tên, nên chưa dán ô nào");
    sheet.paste();
    QVERIFY(sheet.shown().startsWith("[1An 5], 2Bình 6, 3Bính 7, 4Chi 8"));

    sheet.students.removeOne("Bính");
    sheet.save();
    sheet.setCurrentCell(1, "ten");
    QGuiApplication::clipboard()->setText("An\t1\nBình\t2\nChi\t3");
    sheet.paste();
    QVERIFY(sheet.shown().startsWith("[1An 1], 2Bình 2, 3Chi 3"));
  }

  /// A colleague's student comes above them while the column is stored.
  void whoKeepsHisValueIsNamed() {
    Sheet sheet;
    sheet.marks = {{"An", "4"}, {"Bình", "5"}, {"Chi", "6"}};
    sheet.save();
    sheet.students.prepend("Ái");
    sheet.setCurrentCell(1, "diem");
    QGuiApplication::clipboard()->setText("9\nV\n7");
    sheet.paste();
    const QString word = sheet.viewport()->findChild<QLabel*>("halt")->text();
    QVERIFY2(word.contains("\nGiữ giá trị cũ: Bình\n"), qPrintable(word));
  }

  void whoseNeighbourGoesTooFindsTheNextOne() {
    Sheet sheet;
    sheet.setCurrentCell(3, "diem");
    Grid::keepPlaces([&] {
      for (const int row : {3, 2}) sheet.removeRow(row);
    });
    sheet.type("v");
    QCOMPARE(sheet.shown(), "1An, [4Dung], 5Em, 6Tổng 0");
  }

  /// Ctrl and a click take a row out of the selection, where the cursor stays.
  void theCurrentRowNeedNotBeSelected() {
    Sheet sheet;
    sheet.setCurrentCell(1, "diem");
    for (const int row : {2, 3, 2})
      QTest::mouseClick(sheet.viewport(), Qt::LeftButton, Qt::ControlModifier,
                        sheet.cellRect(row, "diem").center());
    sheet.type("s7|");
    QCOMPARE(selectedKeys(sheet).join(' '), "An Chi");
    QCOMPARE(sheet.shown(), "1An, 2Bình 7, [3Chi], 4Dung, 5Em, 6Tổng 0");
  }

  /// A student stands under each of his units, where only the standing may change.
  void namesakesAreToldByTheirCodes() {
    Sheet sheet;
    const auto fill = [&](int standing) {
      sheet.clear();
      for (const char* unit : {"Toán", "Lý"}) {
        const int row = sheet.addRow("An", unit == QString("Toán") ? standing : 1);
        sheet.setCode(row, "tt", unit);
        sheet.setText(row, "ten", unit);
      }
    };
    fill(1);
    sheet.sort({{"ten"}});
    Grid::keepPlaces([&] { fill(2); });
    QCOMPARE(sheet.text(1, "ten") + sheet.text(2, "ten"), "LýToán");
  }

  /// A class that a colleague has taken out of a unit isn't the one that he has put there instead.
  void rowsOfOneKeyAreToldByTheirIds() {
    Sheet sheet;
    const auto fill = [&](const QList<qint64>& classes) {
      sheet.clear();
      for (const qint64 one : classes) sheet.addRow("Toán", one);
    };
    fill({0, 7, 8});
    sheet.setCurrentCell(2, "diem");
    Grid::keepPlaces([&] { fill({0, 8, 9}); });
    QCOMPARE(sheet.currentRow(), 0);
  }

  void sortingIsNoOrderToKeep() {
    Sheet sheet;
    const auto kept = [&] {
      QStringList names;
      for (const int row : sheet.rowsInOrder()) names += sheet.text(row, "ten").left(1);
      return names.join(QString());
    };
    sheet.sort({{"ten", true}});
    sheet.save();
    QCOMPARE(kept(), "ABCDET");
    sheet.setText(sheet.addRow(), "ten", "Y");
    sheet.insertRow(sheet.findRow("Chi") + 1);
    sheet.setText(sheet.findRow("Chi") + 1, "ten", "X");
    QCOMPARE(kept(), "ABCXDETY");
    sheet.swapRows(1, 2);
    QCOMPARE(kept(), "DECXBATY");
  }

  /// Another list is none that was filled anew, though it may have some of the same rows.
  void otherwiseTheListIsNew() {
    Sheet sheet;
    sheet.sort({{"ten", true}});
    sheet.setCurrentCell(1, "diem");
    sheet.fill();
    QCOMPARE(sheet.shown(), "[1An], 2Bình, 3Chi, 4Dung, 5Em, 6Tổng 0");
    sheet.setCurrentCell(3, "diem");
    sheet.students = {"Xuân", "Yến"};
    Grid::keepChosen([&] { sheet.fill(); });
    QCOMPARE(sheet.shown(), "[1Xuân], 2Yến, 3Tổng 0");
  }
};

QTEST_MAIN(Refilling)
#include "tst_refilling.moc"
