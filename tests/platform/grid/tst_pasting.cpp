#include <QClipboard>
#include <QLabel>
#include <QRandomGenerator>
#include <QTest>
#include <numeric>

#include "grid/grid.h"

using namespace grid;

namespace {

const Column kColumns[] = {
    {"ten", "Tên", 80, Cell::Text, Locked, Names(RowName::Title)},
    {"diem", "Điểm", 60, Cell::Number},
    {"diem2", "Điểm 2", 60, Cell::Number},
};

/// People of whom lists may lack some.
struct Sheet : Grid {
  Sheet(const QStringList& people, const QSet<QString>& leftOut, std::span<const Column> columns = kColumns) {
    setColumns(columns);
    for (const QString& one : people) setText(addRow(one), "ten", one);
    setLeftOut([leftOut](const QStringList&) { return leftOut; });
  }
  void paste(const QStringList& lines, const char* column = "diem") {
    setCurrentCell(1, column);
    QGuiApplication::clipboard()->setText(lines.join('\n') + '\n');
    Grid::paste();
  }
  QStringList marks() const {
    QStringList all;
    for (int row = 1; row <= rowCount(); ++row) all += text(row, "diem");
    return all;
  }
  QString word() const { return viewport()->findChild<QLabel*>("halt")->text().section('\n', 0, 0); }
};

/// Twelve candidates by their numbers, "000001" and on, or by the codes of their papers, from 12 down.
struct Room : Sheet {
  static std::span<const Column> columns(bool byCode) {
    static const Column kByCode[] = {
        {"ma", "Số phách", 60, Cell::Text, Locked, Names(RowName::Number)},
        {"diem", "Điểm", 60, Cell::Number, Format("0.0")},
        {"diem2", "Điểm 2", 60, Cell::Number, Format("0.0")},
    };
    static const Column kByNumber[] = {
        {"ma", "SBD", 60, Cell::Text, Locked, Names(RowName::Number)}, kColumns[0], kByCode[1], kByCode[2]};
    return byCode ? std::span<const Column>(kByCode) : kByNumber;
  }
  Room(bool byCode, const QList<int>& numbers, const QList<int>& codes)
      : Sheet(QStringList(numbers.size()), {}, columns(byCode)) {
    for (int row = 1; row <= rowCount(); ++row) {
      const int code = codes[row - 1];
      setText(row, "ma",
              byCode ? QString::number(code) : QString("%1").arg(numbers[row - 1], 6, 10, QChar('0')));
      setText(row, "ten", "Thí sinh " + QString::number(code));
      if (!byCode) setNumber(row, "ma", code);
    }
  }
};

}  // namespace

class Pasting : public QObject {
  Q_OBJECT
 private slots:
  void aListMayLackSomebody_data() {
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("marks");
    const QString nothing = ",,0,,,";
    // clang-format off
    QTest::newRow("it lacks him")              << "1,2,4,5,6"    << nothing;
    QTest::newRow("the next one has none")     << "1,2,,5,6"     << nothing;
    QTest::newRow("a part of it")              << "1,2,4"        << nothing;
    QTest::newRow("a part above him")          << "1,2"          << "1,2,0,,,";
    QTest::newRow("a part, blank beside him")  << "1,2,,4"       << nothing;
    QTest::newRow("blank beside him")          << "1,2,,4,5,6"   << "1,2,0,4,5,6";
    QTest::newRow("blank at the end, too")     << "1,2,,4,5,"    << "1,2,0,4,5,";
    QTest::newRow("what he has")               << "1,2,0.0,4,5," << "1,2,0,4,5,";
    QTest::newRow("something for the last")    << "1,2,3,4,,6"   << "1,2,3,4,,6";
    // clang-format on
  }
  void aListMayLackSomebody() {
    QFETCH(QString, pasted);
    QFETCH(QString, marks);
    Sheet sheet({"An", "Bình", "Chi", "Dung", "Em", "Giang"}, {"Chi"});
    sheet.setText(3, "diem", "0");
    sheet.paste(pasted.split(','));
    QCOMPARE(sheet.marks().join(','), marks);
    const bool isBlankBesideHim = pasted.split(',').value(2, "-").isEmpty();
    QCOMPARE(sheet.word(), marks == ",,0,,,"
                               ? "Danh sách copy có thể thiếu Chi, nên chưa dán ô nào. Hãy chừa ô trống ở đó "
                                 "và copy đủ 6 dòng"
                           : isBlankBesideHim ? "Ô trống giữ giá trị cũ: Chi"
                                              : "");
  }

  void aListMayEndEarly_data() {
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("word");
    const QString lacks = "Danh sách copy không có dòng cho ";
    // clang-format off
    QTest::newRow("by one")               << ""            << "1,2,3,4,5"   << lacks + "Giang";
    QTest::newRow("by two")               << ""            << "1,2,3,4"     << lacks + "Em, Giang";
    QTest::newRow("a part")               << ""            << "1,2,3"       << "";
    QTest::newRow("one line")             << "1,2,3,4"     << "5\t6"        << "";
    QTest::newRow("the last was absent")  << ""            << "1,2,3,4,5,"  << "";
    QTest::newRow("in place of others")   << "1,2,3,4,5,6" << "6,5,4,3,2"   << lacks + "Giang";
    QTest::newRow("he came in meanwhile") << "1,2,4,5,6,"  << "1,2,V,4,5,6" << "Giữ giá trị cũ: Chi";
    QTest::newRow("he has none")          << "1,2,,4,5,"   << "1,2,V,4,5,6" << "";
    // clang-format on
  }
  /// Hà is known to have left, and Kim takes nothing.
  void aListMayEndEarly() {
    QFETCH(QString, before);
    QFETCH(QString, pasted);
    QFETCH(QString, word);
    Sheet sheet({"An", "Bình", "Chi", "Dung", "Em", "Giang", "Hà", "Kim"}, {"Hà"});
    connect(&sheet, &Grid::editing, &sheet, [](int row, int, bool& allow) { allow = row != 8; });
    for (int row = 1; row <= 6; ++row) sheet.setText(row, "diem", before.split(',').value(row - 1));
    sheet.paste(pasted.split(','));
    QStringList words = sheet.findChild<QLabel*>("halt")->text().split('\n');
    words.removeIf(
        [](const QString& line) { return !line.contains(" không có dòng ") && !line.contains("cũ"); });
    QCOMPARE(words.join('\n'), word);
  }

  /// Typing leads to Bình, who has left. A list that begins there may lack him.
  void nobodyChoosesARowThatTakesNothing() {
    Sheet sheet({"An", "Bình", "Chi", "Dung"}, {"Bình"});
    connect(&sheet, &Grid::editing, &sheet, [](int row, int, bool& allow) { allow = row != 2; });
    sheet.setCurrentCell(2, "diem");
    QGuiApplication::clipboard()->setText("3\n4\n");
    sheet.Grid::paste();
    QCOMPARE(sheet.marks().join(','), ",,,");
  }

  void aFilterHidesSomebody() {
    Sheet sheet({"An", "Bình", "Chi", "Dung", "Em"}, {});
    sheet.paste({"1", "2", "3", "4", "5"});
    sheet.setRowVisible(3, false);
    sheet.select({1, 2, 5, 2});
    sheet.copySelection();
    sheet.setRowVisible(3, true);
    sheet.setCurrentCell(1, "diem2");
    sheet.Grid::paste();
    QCOMPARE(sheet.word(), "Danh sách copy không có dòng cho Em");

    sheet.setRowVisible(3, false);
    sheet.setRowLocked(4);
    sheet.paste({"6", "7"});  // all above the heading
    QCOMPARE(sheet.word(), "");
  }

  void namesDecideByThemselves() {
    Sheet sheet({"Đinh An", "Đinh Bình", "Chi"}, {"Đinh Bình"});
    sheet.paste({"Ðinh An\t1", "Dinh Binh\t2"}, "ten");  // the Icelandic letter
    QCOMPARE(sheet.marks().join(','), "1,2,");
    sheet.paste({"Đinh An\t3", "Chi\t4"}, "ten");
    QCOMPARE(sheet.marks().join(','), "3,2,4");
    sheet.paste({"Chi\t6", "Đinh An\t5"}, "ten");
    QCOMPARE(sheet.marks().join(','), "5,2,6");
    sheet.paste({"Chi\tvắng", "Đinh An\t5"}, "ten");
    QCOMPARE(sheet.marks().join(','), "5,2,6");
    QVERIFY2(sheet.word().startsWith("Đã dán 1 ô, 1 ô không nhận được"), qPrintable(sheet.word()));
    QTest::keyClick(&sheet, Qt::Key_Delete);  // nobody's between them
    QCOMPARE(sheet.marks().join(','), "5,2,6");
    sheet.setCell(1, "ten", "Tên: Đinh An", "Đinh An");
    for (const char* lines : {"Chi\t6,Đinh An\t5", "Chi\t6,Tên: Đinh An\t5"}) {
      sheet.setText(1, "diem", {});
      sheet.paste(QString(lines).split(','), "ten");
      QCOMPARE(sheet.marks().join(','), "5,2,6");
    }
    for (const char* other : {"Dung\t9", "Chi\t9"}) {
      sheet.paste({"Chi\t8", other}, "ten");
      QCOMPARE(sheet.marks().join(','), "5,2,6");
      QVERIFY(sheet.word().endsWith("Hãy copy đúng cột và thứ tự ở đây"));
    }
  }

  /// Teachers write names their own way. Other exams have the same numbers.
  void codesTellWithoutTheName() {
    for (const RowName names : {RowName::Code, RowName::Number}) {
      const Column columns[] = {kColumns[0], kColumns[1], {"ma", "Mã", 60, Cell::Text, Locked, Names(names)}};
      Sheet sheet({"Lê An", "Lê Thị Bình"}, {}, columns);
      for (const int row : {1, 2}) sheet.setText(row, "ma", QString::number(row));
      sheet.paste({"L. T. Bình\t6\t2", "L. An\t5\t1"}, "ten");
      QCOMPARE(sheet.marks().join(','), names == RowName::Code ? "5,6" : ",");
      sheet.paste({"Lê Thị Bình\t8\t", "Lê An\t7\t"}, "ten");  // a list without them
      QCOMPARE(sheet.marks().join(','), "7,8");
    }
  }

  void otherExamsHaveTheSameNumbers_data() {
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("marks");
    // clang-format off
    QTest::newRow("one more sat")    << "1 Lê An,2 Đỗ Bình,3 Lê Dung,4 Lê Em" << ",,,";
    QTest::newRow("another at last") << "1 Lê An,2 Đỗ Bình,3 Lê Chi,4 Lê Em"  << ",,,";
    QTest::newRow("one less sat")    << "1 Lê An,2 Lê Chi,3 Lê Dung"          << ",,,";
    QTest::newRow("given names")     << "1 An,2 Bình,3 Chi"                   << "1,2,3,";
    QTest::newRow("old fonts")       << "2 §ç B×nh,1 Leâ An,3 Lª Chi"         << "2,1,3,";
    // clang-format on
  }
  void otherExamsHaveTheSameNumbers() {
    QFETCH(QString, pasted);
    QFETCH(QString, marks);
    const Column columns[] = {
        {"ma", "Mã", 60, Cell::Text, Locked, Names(RowName::Number)}, kColumns[0], kColumns[1]};
    Sheet sheet({"Lê An", "Đỗ Bình", "Lê Chi", "Lê Dung"}, {}, columns);
    for (const int row : {1, 2, 3, 4}) sheet.setText(row, "ma", QString::number(row));
    QStringList lines;
    for (const QString& line : pasted.split(','))
      lines +=
          line.section(' ', 0, 0) + '\t' + line.section(' ', 1) + '\t' + QString::number(lines.size() + 1);
    sheet.paste(lines, "ma");
    QCOMPARE(sheet.marks().join(','), marks);
    QCOMPARE(sheet.word().contains(" nhận dữ liệu của Lê "), marks == ",,,");
  }

  /// Rooms and students come back in another order, and lessons and marks hang on their rows.
  void storedRowsKeepTheirTypedNames() {
    const Column columns[] = {{"ten", "Tên", 80, Cell::Text, Names(RowName::Typed)},
                              {"diem", "Điểm", 60, Cell::Number}};
    Sheet sheet({"A1", "A2", "A3"}, {}, columns);
    const auto rows = [&] {
      QStringList all;
      for (int row = 1; row <= sheet.rowCount(); ++row)
        all += sheet.text(row, "ten") + sheet.text(row, "diem");
      return all.join(',');
    };
    sheet.paste({"A3\t30", "A1\t10", "A2\t20"}, "ten");
    QCOMPARE(rows(), "A110,A220,A330");
    for (const char* added : {"A1b", "A4"}) {
      sheet.paste({"A1\t11", QString(added) + "\t12"}, "ten");
      QCOMPARE(rows(), "A110,A220,A330");
      QVERIFY2(sheet.word().startsWith(QString("Dòng của A2 nhận dữ liệu của ") + added),
               qPrintable(sheet.word()));
    }
    sheet.paste({"B1", "B2", "A3"}, "ten");  // they are called otherwise now
    QCOMPARE(rows(), "B110,B220,A330");
    for (const char* column : {"B2,B1,A3", "B1,B1b,B2"}) {  // swapped; with a new one among them
      sheet.paste(QString(column).split(','), "ten");
      QCOMPARE(rows(), "B110,B220,A330");
      QVERIFY2(sheet.word().contains(" nhận dữ liệu của Tên B"), qPrintable(sheet.word()));
    }

    while (sheet.rowCount() < 5) sheet.addRow();
    sheet.paste({"B1", "B2", "A2", "A3"}, "ten");
    QCOMPARE(sheet.word().section(',', 0, 0), "Dòng trống nhận dữ liệu của Tên A3");
    sheet.setCurrentCell(4, "ten");
    QGuiApplication::clipboard()->setText("B1\t4\nC5\t5\n");  // what is entered is checked by the window
    sheet.Grid::paste();
    QCOMPARE(rows(), "B110,B220,A330,B14,C55");
    QGuiApplication::clipboard()->setText("C4\t\nC5\t\n");
    sheet.Grid::paste();
    QCOMPARE(rows(), "B110,B220,A330,C4,C55");
  }

  /// Whoever comes back in another order keeps his code, and what hangs on it.
  void namesFollowTheirCodes() {
    const Column columns[] = {{"ma", "Mã", 60, Cell::Text, Names(RowName::Typed)},
                              {"ten", "Tên", 80, Cell::Text, Names(RowName::Title)}};
    Sheet sheet({"An", "Bình"}, {}, columns);
    for (const int row : {1, 2}) sheet.setText(row, "ma", QString::number(row));
    sheet.paste({"2\tBính", "1\tAn"}, "ma");
    const auto people = [&] {
      return sheet.text(1, "ma") + sheet.text(1, "ten") + sheet.text(2, "ma") + sheet.text(2, "ten");
    };
    QCOMPARE(people(), "1An2Bính");
    for (const char* second : {"2\tAn", "2\tEm"}) {  // only the names were sorted; one more is among them
      sheet.paste({"1\tBính", second}, "ma");
      QCOMPARE(people(), "1An2Bính");
    }
    sheet.paste({"1\tBính", "2\tBính"}, "ma");  // he is called as the other one
    QCOMPARE(people(), "1Bính2Bính");
  }

  void aListMayLackALockedColumn_data() {
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("marks");
    QTest::addColumn<QString>("word");
    const auto add = [](const char* name, const char* pasted, const char* marks, const char* word = "") {
      QTest::newRow(name) << pasted << marks << word;
    };
    const char* const birth = "Cột \"Ngày sinh\" nhận dữ liệu của cột khác, nên chưa dán ô nào";
    add("nothing", "An,1/2/2006,5,7\nBình,,,8", "7,8,");
    add("birth dates", "An,5,6,7\nBình,v,7,8\nChi,7,8,9", ",,", birth);
    add("birth dates, for one", "An,5,6,7", ",,", birth);
    add("averages", "An,1/2/2006,Khá,7\nBình,3/4/2006,Giỏi,8", ",,", "Cột \"TB\" nhận");
    add("dates written as numbers", "An,2006,5,7\nBình,38415,6,8", "7,8,");
    add("one average", "An,1/2/2006,vắng,7\nBình,3/4/2006,6,8\nChi,,7,9", "7,8,9");
    add("birth dates and names", "An,5,6,7\nDung,6,7,8", ",,", "Dòng của Bình nhận dữ liệu của Dung");
    add("names at the end", "Chi,3/2/2006,,9\nAn,1/2/2006,,7\n,In ngày 30/12,,", "7,,9");
    add("both", "An,,,7\nBình,,,8\nChi,,,9\n,In ngày 30/12,,", ",,", "Có 4 dòng để dán vào 3 dòng");
    add("one's own name", "An,,,7\nBình,,,8\n,,,9", "7,8,9");
    add("a note or who signs", "An,1/2/2006,,7\nBình,2/2/2006,,8\n,,,,Ốm", "7,8,",
        "Dòng cuối không có tên nên không được dán: Ốm");
  }
  void aListMayLackALockedColumn() {
    QFETCH(QString, pasted);
    QFETCH(QString, word);
    const Column columns[] = {kColumns[0],
                              {"sinh", "Ngày sinh", 80, Cell::Text, Locked},
                              {"tb", "TB", 60, Cell::Number, Locked},
                              kColumns[1],
                              {"gc", "Ghi chú", 80, Cell::Text}};
    Sheet sheet({"An", "Bình", "Chi"}, {}, columns);
    for (const int row : {1, 2, 3}) {
      sheet.setText(row, "sinh", QString("0%1/02/2006").arg(row));
      sheet.setText(row, "tb", QString::number(4 + row));
    }
    sheet.paste(pasted.replace(',', '\t').split('\n'), "ten");
    QTEST(sheet.marks().join(',') + sheet.text(3, "gc"), "marks");
    QVERIFY2(word.isEmpty() || sheet.word().startsWith(word), qPrintable(sheet.word()));
  }

  /// People have codes beside their names, which the block doesn't bring along.
  void typedNamesTellWhoseTheLinesAre() {
    const Column columns[] = {{"ten", "Tên", 80, Cell::Text, Names(RowName::Title)},
                              {"diem", "Điểm", 60, Cell::Number}};
    Sheet sheet({"An", "Bình", "Chi"}, {}, columns);
    sheet.paste({"Chi\t3", "An\t1"}, "ten");
    QCOMPARE(sheet.marks().join(','), "1,,3");
    sheet.paste({"An\t4", "Ân\t5", "Bình\t6"}, "ten");  // a new one between them
    QCOMPARE(sheet.marks().join(','), "1,,3");
    QVERIFY2(sheet.word().startsWith("Dòng của Chi nhận dữ liệu của Bình"), qPrintable(sheet.word()));
    sheet.paste({"An\t4", "Bính\t5"}, "ten");  // corrected
    QCOMPARE(sheet.marks().join(',') + sheet.text(2, "ten"), "4,5,3Bính");

    sheet.addRow("4");  // stored already, though nobody is entered there yet
    sheet.setCurrentCell(4, "ten");
    QGuiApplication::clipboard()->setText("An\t7\n");
    sheet.Grid::paste();
    QCOMPARE(sheet.marks().join(','), "4,5,3,7");
  }

  void newNamesReplaceNone_data() {
    QTest::addColumn<QString>("column");
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("names");
    // clang-format off
    QTest::newRow("as many as new rows") << "ten" << "Lự,Mảng"           << "Lự,Mảng,Kinh,Tày";
    QTest::newRow("one more")            << "ten" << "Lự,Mảng,Ngái"      << "";
    QTest::newRow("two more, one known") << "ten" << "Lự,Mảng,Kinh,Ngái" << "";
    QTest::newRow("the whole list")      << "ten" << "Lự,Mảng,KINH,Tày"  << "Lự,Mảng,KINH,Tày";
    QTest::newRow("with what they have") << "ten" << "Lự\t1,Mảng\t2,Ngái\t3" << "";
    QTest::newRow("beside codes")        << "ma"  << "\tLự,\tMảng,1\tKinh (Việt)" << "Lự,Mảng,Kinh (Việt),Tày";
    QTest::newRow("beside blank codes")  << "ma"  << "\tLự,\tMảng,\tNgái"           << "";
    // clang-format on
  }
  /// Two rows were put in above those that the school's records name.
  void newNamesReplaceNone() {
    QFETCH(QString, column);
    QFETCH(QString, pasted);
    QFETCH(QString, names);
    const Column columns[] = {{"ma", "Mã", 60, Cell::Text, Names(RowName::Typed)},
                              {"ten", "Tên", 80, Cell::Text, Names(RowName::Title)},
                              kColumns[1]};
    Sheet sheet({"", "", "Kinh", "Tày"}, {}, columns);
    for (const int row : {3, 4}) {
      sheet.setRowId(row, row);
      sheet.setText(row, "ma", QString::number(row - 2));
    }
    sheet.paste(pasted.split(','), qPrintable(column));
    QStringList now;
    for (const int row : {1, 2, 3, 4}) now += sheet.text(row, "ten");
    QCOMPARE(now.join(','), names.isEmpty() ? ",,Kinh,Tày" : names);
    QVERIFY2(sheet.word().startsWith("Có ") == names.isEmpty(), qPrintable(sheet.word()));
  }

  void aHeadingIsNoValue_data() {
    QTest::addColumn<QString>("column");
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("taken");
    // clang-format off
    QTest::newRow("the caption")      << "nam"  << "Nam,1,0,1"                   << "1,0,1,0";
    QTest::newRow("a man")            << "nam"  << "Nam,Nam,Nữ,Nam"              << "1,1,0,1";
    QTest::newRow("blank beside men") << "nam"  << "Nam,Nam,,Nam"                << "1,1,1,1";
    QTest::newRow("only blanks")      << "nop"  << ",,,"                         << "0,0,1,0";
    QTest::newRow("over sexes")       << "nam"  << "Giới tính,Nam,Nữ"            << "0,0,1,0";
    QTest::newRow("over ticks")       << "nop"  << "Đã nộp,x,,x"                 << "0,0,1,0";
    QTest::newRow("over dates")       << "sinh" << "Ngày sinh,1/2/2008,3/4/2008" << ",,,";
    QTest::newRow("over absences")    << "vang" << "Vắng,2K,5P"                  << ",,,";
    QTest::newRow("their day")        << "vang" << "17,2K,5P"                    << ",,,";
    QTest::newRow("absences")         << "vang" << "2K ,,5P,3K"                  << "2K ,,5P,3K";
    QTest::newRow("rooms")            << "vang" << "Xưởng,101A,102A"             << "Xưởng,101A,102A,";
    QTest::newRow("no caption")       << "gi"   << ",x,y"                        << ",x,y,";
    QTest::newRow("no caption first") << "gi"   << "\tLT,x\t2K,y\t5P"            << "x,y,,";
    QTest::newRow("a text over none") << "gi"   << "x\tLT,y\t5P"                 << "x,y,,";
    // clang-format on
  }
  void aHeadingIsNoValue() {
    QFETCH(QString, column);
    QFETCH(QString, pasted);
    QFETCH(QString, taken);
    const Column columns[] = {kColumns[0],
                              {"nam", "Nam", 60, Cell::Check, Words("Nam/Nữ")},
                              {"nop", "Nộp", 60, Cell::Check},
                              {"sinh", "Sinh ngày", 60, Cell::Date},
                              {"gi", "", 60},
                              {"vang", "LT", 60}};
    Sheet sheet({"An", "Bình", "Chi", "Dung"}, {}, columns);
    for (const int row : {1, 2, 3, 4})
      for (const char* tick : {"nam", "nop"}) sheet.setChecked(row, tick, row == 3);
    sheet.paste(pasted.split(','), qPrintable(column));
    QStringList texts;
    for (const int row : {1, 2, 3, 4}) texts += sheet.text(row, column);
    QCOMPARE(texts.join(','), taken);
  }

  /// A list from elsewhere may know less than this one; what is copied here has nothing where nothing stood.
  void aBlankFromElsewhereTakesNothingAway() {
    const Column columns[] = {{"ten", "Tên", 80, Cell::Text, Locked, Names(RowName::Title)},
                              {"diem", "Điểm", 60, Cell::Number},
                              {"ngay", "Ngày", 80, Cell::Date},
                              {"lop", "Lớp", 60, Cell::List},
                              {"tb", "TB", 60, Cell::Number},
                              {"ghichu", "Ghi chú", 80},
                              {"nop", "Nộp", 40, Cell::Check}};
    Sheet sheet({"An", "Bình", "Chi", "Dung", "Em"}, {}, columns);
    sheet.changeColumn("tb", [](Column& column) { column.passedOver = true; });
    sheet.setListItems("lop", ui::ComboItems{{"A", "1"}, {"B", "2"}});
    connect(&sheet, &Grid::editing, &sheet, [](int row, int, bool& allow) { allow = row != 3; });
    const auto line = [&](int row) {
      QStringList cells;
      for (int column = 2; column <= sheet.columnCount(); ++column) cells += sheet.text(row, column);
      return cells.join(' ');
    };
    const QString full = "5 01/02/2026 A 6 x 1";
    const auto fill = [&] {
      for (int row = 1; row <= sheet.rowCount(); ++row) {
        for (int column = 2; column <= sheet.columnCount(); ++column)
          sheet.setText(row, column, full.section(' ', column - 2, column - 2));
        sheet.setCode(row, "lop", "1");
      }
    };
    fill();
    const QString blank(5, '\t'), other = "7\t3/2/2026\tB\t\ty\tx";
    sheet.paste({other, blank, blank, "8" + blank, other});
    QCOMPARE(line(1), "7 03/02/2026 B 6 y 1");
    QCOMPARE(line(2), "5 01/02/2026 A 6 x 0");
    QCOMPARE(line(3), full);  // he can't be changed, so he would have lost nothing
    QCOMPARE(line(4), "8 01/02/2026 A 6 x 0");
    QVERIFY(sheet.word().startsWith("Đã dán"));
    QVERIFY(sheet.findChild<QLabel*>("halt")->text().contains("\nÔ trống giữ giá trị cũ: Bình, Dung\n"));
    QTest::keyClick(&sheet, Qt::Key_Z, Qt::ControlModifier);
    for (int row = 1; row <= 5; ++row) QCOMPARE(line(row), full);

    sheet.paste({"", "", "", "", ""}, "ghichu");
    QCOMPARE(line(5), full);
    QCOMPARE(sheet.word(), "Ô trống giữ giá trị cũ: An, Bình, Dung và 1 dòng khác");

    sheet.select({1, 6, 2, 6});
    QGuiApplication::clipboard()->setText("\n");
    sheet.Grid::paste();  // one cell, which is meant
    QCOMPARE(line(2), "5 01/02/2026 A 6  1");
    sheet.select({1, 6, 2, 6});
    sheet.copySelection();
    sheet.setCurrentCell(4, "ghichu");
    sheet.Grid::paste();
    QCOMPARE(line(4) + line(5), QString("5 01/02/2026 A 6  1").repeated(2));
    QCOMPARE(sheet.word(), "");

    sheet.paste({"x", "", "x", "x", "0"}, "nop");  // who has no tick has a 0
    QCOMPARE(sheet.text(2, "nop") + sheet.text(5, "nop"), "10");
  }

  void marksInWordsReplaceNone_data() {
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("keeping");
    // clang-format off
    QTest::newRow("beside marks")     << "7|bảy,8|tám,|"  << "";
    QTest::newRow("beside blanks")    << "|bảy,|tám,|"    << "Giữ giá trị cũ: An, Bình";
    QTest::newRow("alone")            << "bảy,tám,"       << "Giữ giá trị cũ: An, Bình";
    QTest::newRow("a closed mark")    << "7|bảy,8|tám,9|" << "Giữ giá trị cũ: Chi";
    QTest::newRow("a closed average") << "7|6,8|tám,3|9"  << "Giữ giá trị cũ: Chi";
    // clang-format on
  }
  /// They fall on the average, which is computed. Chi takes nothing.
  void marksInWordsReplaceNone() {
    QFETCH(QString, pasted);
    Sheet sheet({"An", "Bình", "Chi"}, {});
    sheet.changeColumn("diem2", [](Column& column) { column.passedOver = true; });
    connect(&sheet, &Grid::editing, &sheet, [](int row, int, bool& allow) { allow = row != 3; });
    for (const int row : {1, 2, 3})
      for (const char* mark : {"diem", "diem2"}) sheet.setText(row, mark, "3");
    const char* const column = pasted.contains('|') ? "diem" : "diem2";
    sheet.paste(pasted.replace('|', '\t').split(','), column);
    const QStringList words = sheet.findChild<QLabel*>("halt")->text().split('\n');
    QTEST(words.filter("Giữ").join('\n'), "keeping");
  }

  void aTelephoneNumberKeepsItsZero() {
    const Column columns[] = {kColumns[0], {"diem", "Điện thoại", 80}};
    Sheet sheet({"An", "Bình", "Chi"}, {}, columns);
    for (const int row : {1, 2, 3}) sheet.setText(row, "diem", "0983509909");
    sheet.paste({"983509909", "912345678", "0912345678"}, "diem");  // from a spreadsheet
    QCOMPARE(sheet.marks().join(','), "0983509909,912345678,0912345678");
  }

  /// Beside "000001" there may be a candidate "1", but no code is the same as a number with more zeros.
  void zerosTellNumbersApart() {
    Room room(false, {1, 2}, {1, 2}), coded(true, {1, 2}, {1, 2});
    room.setText(2, "ma", "1");
    room.paste({"SBD\tĐiểm", "1\t8"});
    QCOMPARE(room.marks().join(','), ",8");
    coded.paste({"000001\t8", "000002\t7"}, "ma");
    QCOMPARE(coded.marks().join(','), ",");
  }

  /// The cursor is on the codes, so that each column would go into the one below it.
  void absencesPushNoMarksAside() {
    Room room(true, {1, 2}, {1, 2});
    room.paste({"Phách\tVắng\tĐiểm", "1\t\t5"}, "ma");
    QCOMPARE(room.text(1, "diem") + room.text(1, "diem2"), "");
    room.paste({"1\t\t5", "2\tx\t"}, "ma");
    QCOMPARE(room.marks().join("") + room.text(1, "diem2"), "");
    room.paste({"Phách\tĐiểm\tĐiểm 2", "1\t6\t5"}, "ma");
    QCOMPARE(room.text(1, "diem") + room.text(1, "diem2"), "65");
  }

  void whatIsCopiedHereKnowsItsRows() {
    Sheet sheet({"An", "Bình", "Chi", "Dung"}, {"Bình"});
    sheet.paste({"1", "2", "3", "4"});
    sheet.select({1, 2, 3, 2});
    sheet.copySelection();
    sheet.setCurrentCell(1, "diem2");
    sheet.Grid::paste();
    QCOMPARE(sheet.text(2, "diem2") + sheet.text(3, "diem2"), "23");
  }

  /// Their marks find them by a tool, in any order, and not one column at a time. Codes may begin with
  /// letters.
  void namesAreNoCodes() {
    Room room(false, {1, 2}, {1, 2});
    for (const char* before : {"", "2\t", "000002\t"}) {
      room.paste({before + QString("Lê An\t8"), before + QString("Lê Chi\t7"), before + QString("Tổng: 2")});
      QCOMPARE(room.marks().join(""), "");
      QVERIFY2(room.word().endsWith("Clipboard\", nếu có; có mã khác thì hiện danh sách theo mã ấy trước"),
               qPrintable(room.word()));
    }
    for (const int row : {1, 2}) room.setText(row, "ma", QString("T%1").arg(row));
    room.paste({"T2\t8", "T1\t7"});
    QCOMPARE(room.marks().join(""), "78");
  }

  void codesAreNoMarks_data() {
    QTest::addColumn<bool>("byCode");
    QTest::addColumn<QString>("pasted");
    QTest::addColumn<QString>("marks");
    const QString twelve = "1|7,2|8,3|9,4|6,5|7,6|8,7|9,8|6,9|7,10|8,11|9,12|6",
                  turned = "6,9,8,7,6,9,8,7,6,9,8,7", few = "12|7,11|8,10|9,9|6,8|5,7|4",
                  none = ",,,,,,,,,,,",
                  tenths = "61|72,73|68,85|91,58|66,77|83,92|74,69|55,64|78,81|62,56|87,75|59",
                  means = "61|7,73|6,85|9,58|6,73|8,92|7,69|5,61|8,81|6,58|8,75|5,88|9",
                  behind = "1|12|7,2|11|8,3|10|9,4|9|6,5|8|7,6|7|8,7|6|9,8|5|6,9|4|7,10|3|8,11|2|9,12|1|6";
    // clang-format off
    QTest::newRow("in their order")         << true  << few                        << "7,8,9,6,5,4,,,,,,";
    QTest::newRow("in another")             << true  << twelve                     << turned;
    QTest::newRow("with a heading")         << true  << "Phách|Điểm," + twelve     << turned;
    QTest::newRow("one with a heading")     << true  << "Phách|Điểm|Ghi chú,3|7|"   << ",,,,,,,,,7,,";
    QTest::newRow("a heading alone")        << true  << "Phách|Điểm"               << none;
    QTest::newRow("a blank line below")     << true  << twelve + ",|"              << turned;
    QTest::newRow("a sum below")            << true  << few + ",|39"               << none;
    QTest::newRow("another room's below")   << true  << few + ",31|5"              << none;
    QTest::newRow("one twice")              << true  << few + ",7|5"               << none;
    QTest::newRow("all of another room")    << true  << "101|7"                    << none;
    QTest::newRow("behind running numbers") << true  << behind << none;
    QTest::newRow("beside numbers")         << false << twelve                     << none;
    QTest::newRow("numbers")                << false << "000002|8,000001|7"        << "7,8,,,,,,,,,,";
    QTest::newRow("without their zeros")    << false << "SBD|Điểm,2|8,1|7"         << "7,8,,,,,,,,,,";
    QTest::newRow("numbers for codes")      << true  << "000002|8,000001|7"        << none;
    QTest::newRow("before absences")        << true  << "12||7,11||8,10|x|"        << none;
    QTest::newRow("absences, headed")       << true  << "Phách|Vắng|Điểm,12||7"    << none;
    QTest::newRow("behind envelopes")       << true  << "1|12|7,1|11|8,1|10|9"     << none;
    QTest::newRow("before two blanks")      << true  << "12|||7,11|||8"            << none;
    QTest::newRow("marks or codes")         << true  << "5|7,6|8,7|9,8|6"          << none;
    QTest::newRow("marks")                  << true  << "5|7,6.5|8,7|9,8|6"        << "5,6.5,7,8,,,,,,,,";
    QTest::newRow("marks without points")   << true  << tenths                     << none;
    QTest::newRow("some come again")        << true  << means                      << "61,73,85,58,73,92,69,61,81,58,75,88";
    QTest::newRow("one beyond ten")         << true  << "11|7"                     << ",7,,,,,,,,,,";
    QTest::newRow("some and a foreign one") << true  << "3|7,12|8,9|6,1|5,7|4,40|8" << none;
    QTest::newRow("codes alone")            << true  << "3,12,9,1,7,4,8,2,11,5,10,6" << none;
    QTest::newRow("marks alone")            << true  << "3,2,1,7,9,8"              << "3,2,1,7,9,8,,,,,,";
    QTest::newRow("marks beside blanks")    << true  << "3|,2|,1|"                 << "3,2,1,,,,,,,,,";
    QTest::newRow("as the first codes are") << true  << "12,11"                    << "12,11,,,,,,,,,,";
    QTest::newRow("three may be marks")     << true  << "3|7,2|8,1|9"              << none;
    // clang-format on
  }
  void codesAreNoMarks() {
    QFETCH(bool, byCode);
    QFETCH(QString, pasted);
    QList<int> numbers(12), codes(12);
    std::iota(numbers.begin(), numbers.end(), 1);
    std::iota(codes.rbegin(), codes.rend(), 1);
    Room room(byCode, numbers, codes);
    room.paste(pasted.replace('|', '\t').split(','));
    QTEST(room.marks().join(','), "marks");
    QCOMPARE(room.word().isEmpty(), !room.marks().join("").isEmpty());
  }

  /// Few sit a retake, and one of them stays away. Beside their marks stands what is computed from those.
  /// Running numbers may stand before the codes.
  void aSmallRoomMayLackOne() {
    for (const bool byCode : {true, false})
      for (int trial = 0; trial < 40; ++trial) {
        QList<int> codes(2 + trial / 10);
        std::iota(codes.begin(), codes.end(), 1);
        Room room(byCode, codes, codes);
        room.changeColumn("diem2", [](Column& column) { column.passedOver = true; });
        QStringList list, numbered, marks;
        for (const int code : std::as_const(codes)) {
          const bool sat = code != trial % 10 + 1;
          marks += sat && byCode ? QString::number(4 + code / 10.0) : QString();
          if (sat) list += QString("%1\t%2").arg(code).arg(4 + code / 10.0);
          if (sat) numbered += QString("%1\t%2").arg(list.size()).arg(list.last());
        }
        numbered += "2\t99\t5";  // somebody of another room
        for (const char* column : {"diem", "ma"}) {
          room.paste(numbered, column);
          QCOMPARE(room.marks().join(""), "");
        }
        const bool isHeaded = trial % 3 == 0;
        if (isHeaded) list.prepend("Phách\tĐiểm");
        room.paste(list, isHeaded ? "ma" : "diem");
        QCOMPARE(room.marks(), marks);
      }
  }

  /// Rooms at random, whose examiners make slips, and columns of marks beside them.
  void everyCodeFindsItsOwner() {
    QRandomGenerator random(3);
    for (int trial = 0; trial < 400; ++trial) {
      QList<int> numbers(11 + trial % 30), codes(2 * numbers.size());
      std::iota(numbers.begin(), numbers.end(), 1);
      std::iota(codes.begin(), codes.end(), 1);
      std::shuffle(codes.begin(), codes.end(), random);
      codes.resize(numbers.size());
      const bool byCode = random.bounded(2);
      Room room(byCode, numbers, codes);
      QStringList list, plain;
      for (const int code : std::as_const(codes)) {
        list += QString("%1\t%2").arg(code).arg(4 + code / 1000.0);
        plain += QString("%1\t%2").arg(4 + random.bounded(7)).arg(4 + random.bounded(7));
      }
      std::shuffle(list.begin(), list.end(), random);
      const QString slips[] = {"", "\t", "99\t5", "\t215", list[0].section('\t', 0, 0) + "\t5"};
      const int slip = random.bounded(5);
      room.paste(list + QStringList(slips[slip]));
      for (int row = 1; row <= room.rowCount(); ++row)
        QCOMPARE(room.text(row, "diem") + room.text(row, "diem2"),
                 byCode && slip < 2 ? QString::number(4 + codes[row - 1] / 1000.0) : QString());
      room.paste(plain);
      for (int row = 1; row <= room.rowCount(); ++row)
        QCOMPARE(room.text(row, "diem") + '\t' + room.text(row, "diem2"), plain[row - 1]);
    }
  }

  /// The column of a list at random, which lacks some of those whom it may lack, whole or in part.
  void nobodyGetsHisNeighboursMark() {
    QRandomGenerator random(3);
    for (int trial = 0; trial < 400; ++trial) {
      QStringList people, listed, column;
      QSet<QString> leftOut;
      const bool isWhole = random.bounded(2);
      while (people.size() < 5 + trial % 36) {
        people += QString::number(people.size() + 1);
        if (random.bounded(8) == 0) leftOut += people.last();
        if (!leftOut.contains(people.last()) || isWhole) listed += people.last();
      }
      for (const QString& one : std::as_const(listed)) column += leftOut.contains(one) ? QString() : one;
      if (random.bounded(3) == 0) column.resize(random.bounded(column.size() + 1));
      if (column.size() < 2) continue;
      Sheet sheet(people, leftOut);
      sheet.paste(column);
      const QStringList marks = sheet.marks();
      bool any = false;
      for (qsizetype i = 0; i < marks.size(); ++i) {
        any |= !marks[i].isEmpty();
        QVERIFY2(marks[i].isEmpty() || marks[i] == people[i], qPrintable(column.join(' ')));
      }
      QVERIFY2(any || column.size() < people.size() || column.join("").isEmpty(),
               qPrintable(column.join(' ')));

      // Beside their names they may come in any order.
      std::shuffle(listed.begin(), listed.end(), random);
      QStringList named;
      for (const QString& one : std::as_const(listed)) named += one + '\t' + one;
      sheet.paste(named, "ten");
      for (qsizetype i = 0; i < people.size(); ++i)
        QCOMPARE(sheet.marks()[i], listed.contains(people[i]) ? people[i] : marks[i]);
    }
  }
};

QTEST_MAIN(Pasting)
#include "tst_pasting.moc"
