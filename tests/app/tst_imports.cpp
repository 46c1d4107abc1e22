#include <QCheckBox>
#include <QClipboard>
#include <QLabel>
#include <QTemporaryDir>
#include <QtTest>

#include "data/school/school.h"
#include "grid/listing.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/portallogin.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "rules/records/access.h"
#include "rules/records/students.h"
#include "system/machine.h"
#include "tests/marksheet/taught.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/admissions/packagelist.h"
#include "windows/admissions/registrationlist.h"
#include "windows/admissions/selectionlist.h"
#include "windows/attendance/conduct/conductentry.h"
#include "windows/attendance/conduct/criteriaeditors.h"
#include "windows/catalog/categorylist.h"
#include "windows/catalog/classlist.h"
#include "windows/catalog/classstudyplan.h"
#include "windows/catalog/courseunitlist.h"
#include "windows/catalog/plannedlessons.h"
#include "windows/catalog/roomlist.h"
#include "windows/catalog/studygrouplist.h"
#include "windows/exams/examplanwindow.h"
#include "windows/exams/register/registereditor.h"
#include "windows/exams/roommarksheet.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/lists/files/importpreview.h"
#include "windows/lists/files/rowindex.h"
#include "windows/marksheet/marksheet.h"
#include "windows/online/surveys/roundlist.h"
#include "windows/plans/offeredunits.h"
#include "windows/records/partnerlist.h"
#include "windows/records/stafflist.h"
#include "windows/records/studentlist.h"

namespace {

TreeChoice runningClass() {
  return {"lo", one("select min(Malop) from udeLop where ketthuc = 0 and Malop like '10101__A%'"), "Lớp"};
}

TreeChoice applicantGroup() {
  return {"lo", one("select min(Malop) from udeLop where Malop like '2%'"), "TS"};
}

struct List {
  const char* name;
  const char* column;  ///< in which the file has other values
  QWidget* (*open)();
};

const List kLists[] = {
    {"students", "Mobile", []() -> QWidget* { return new udeListHosoSV(runningClass()); }},
    {"staff", "MST",
     []() -> QWidget* {
       return new udeListHosoGV({"ko", "101", "Khoa"});
     }},
    {"registration", "Mobile",
     []() -> QWidget* {
       auto* list = new udeListHoSoSV_DK(applicantGroup());
       chooseIn(*list, "cboGV", "Tất cả");
       list->DoToolBar("refreshall");
       return list;
     }},
    {"selection", "DIEM1", []() -> QWidget* { return new udeListHoSoSV_XT(applicantGroup()); }},
    {"rooms", "sochohoc", []() -> QWidget* { return new TKB_Phong; }},
    {"course units", "SoGio",
     []() -> QWidget* {
       return new udeListHocPhan({"ko", "101", "Khoa"});
     }},
    {"partners", "ghichu", []() -> QWidget* { return new TT_DoiTac; }},
    {"categories", "ten",
     []() -> QWidget* {
       auto* list = new udeTieuThuc;
       list->chooseGroup("DT");
       return list;
     }},
    {"study plan", "L6", []() -> QWidget* { return new udeHocBong(runningClass()); }},
    {"lessons", "SotietLT",
     []() -> QWidget* {
       const Taught taught;
       return new udeHocBongCT({.kind = "lo", .code = taught.classCode, .courseUnit = taught.unit});
     }},
    {"packages", "ghichu", []() -> QWidget* { return new TS_goiHSo; }},
    {"survey rounds", "NoiDung", []() -> QWidget* { return new frmAdmin_Khaosat_Dot; }},
    {"study register", "gc",
     []() -> QWidget* {
       auto* list = new udeCamThi(runningClass());
       chooseIn(*list, "cboHocPhan", "1");
       return list;
     }},
    {"conduct", "D1", []() -> QWidget* { return new RL_NhapDiem(runningClass()); }},
    {"conduct criteria", "Diem", []() -> QWidget* { return new RL_NhapTieuchi(runningClass()); }},
    {"marks", "KDZZ0",
     []() -> QWidget* {
       const Taught taught;
       return new udeDiemNhap_QD22({.code = taught.classCode, .courseUnit = taught.unit});
     }},
    {"marks of a room", "ghichu", []() -> QWidget* { return new udeDiemNhapPhongThi; }},
    {"classes", "mota",
     []() -> QWidget* {
       return new udeListLop("Danh sách lớp", "ql_loplist", {"ng", "10101", "Ngành"});
     }},
    {"study groups", "ghichu", []() -> QWidget* { return new udeListLopHP; }},
    {"offered units", "ghichu", []() -> QWidget* { return new udeListKH; }},
    {"planned exams", "ghichu", []() -> QWidget* { return new udeKehoach_thi; }},
};

grid::Grid* listIn(const QWidget& window) {
  grid::Grid* largest = nullptr;
  for (grid::Grid* grid : window.findChildren<grid::Grid*>())
    if (grid->isEditable() && (!largest || grid->columnCount() > largest->columnCount())) largest = grid;
  return largest;
}

/// Sums and headings aren't, and change with the others.
bool isRecord(const grid::Grid& grid, int row) {
  bool holdsAny = false;
  for (int column = 2; column <= 4; ++column) holdsAny = holdsAny || !grid.text(row, column).isEmpty();
  return holdsAny && !(grid.rowKey(row).isEmpty() && grid.rowId(row) == 0) && !grid.isRowAside(row);
}

QStringList textsOf(const grid::Grid& grid, int column) {
  QStringList texts;
  for (int row = 1; row <= grid.rowCount(); ++row)
    texts += !isRecord(grid, row)                               ? QString()
             : grid.columnAt(column).kind == grid::Cell::Number ? QString::number(grid.number(row, column))
                                                                : grid.text(row, column);
  return texts;
}

/// A file that a school has. The line with "*" stands for each row of the list, in this order: its running
/// number, code, name or its halves, birth date, and a new value.
struct Shape {
  const char* name;
  const char* lines;
  void (*change)(QList<QStringList>& rows) = [](auto&) {};
  enum Left { Nobody, One, Some, All } left = Nobody;  ///< who gets nothing, which the window tells
};

using Rows = QList<QStringList>;

const Shape kShapes[] = {
    {"one column with its heading", "Thi lần 2\n*V"},
    {"running numbers", "Số TT|Điểm số\n*S|V"},
    {"a group and an average in between", "STT|Điểm\n*S|V",
     [](Rows& rows) {
       rows.insert(3, {"Tổ 2", ""});
       rows.insert(2, {"TB", "5.5"});
     }},
    {"an average under one column", "*V", [](Rows& rows) { rows += {"5.5"}; }, Shape::All},
    {"the first was absent", "*V", [](Rows& rows) { rows[0] = {"vắng"}; }, Shape::One},
    {"another word for the first", "*V", [](Rows& rows) { rows[0] = {"học lại"}; }, Shape::One},
    {"codes in another order", "Mã số|Kết quả\n*C|V", [](Rows& rows) { std::ranges::reverse(rows); }},
    {"names in another order", "*N|V", [](Rows& rows) { std::ranges::reverse(rows); }},
    {"only the names were sorted", "MSHS|Danh sách|Kết quả\n*C|N|V",
     [](Rows& rows) {
       QStringList names;
       for (const QStringList& row : rows) names += row[1];
       names.sort();
       for (qsizetype i = 0; i < rows.size(); ++i) rows[i][1] = names[i];
     },
     Shape::Some},
    {"one twice", "*N|V",
     [](Rows& rows) {
       rows += {rows[2][0], "9.9"};
     },
     Shape::One},
    {"one twice with the same", "*N|V", [](Rows& rows) { rows += rows[2]; }},
    {"somebody else, too", "*S|C|N|V",
     [](Rows& rows) {
       rows.insert(1, {"2", "1010199A2199", "Hồ Quý Lạ", "9.9"});
     }},
    {"another class with one shared name", "*N|V",
     [](Rows& rows) {
       for (qsizetype i = 1; i < rows.size(); ++i) rows[i][0] = QString("Hồ Quý ") + QChar(u'A' + int(i));
     },
     Shape::All},
    {"titles, two lines of headings, and signatures",
     "TRƯỜNG CAO ĐẲNG\n\nBẢNG ĐIỂM\nHọc kỳ: 1\nMôn: Tin học\nLớp: 23A\nGiáo viên:\n\n"
     "STT|Họ và tên||Ngày sinh|Điểm\n||||Lần 1\n(1)|(2)|(3)|(4)|(5)\n*S|F|G|B|V\n\n"
     "|Tổng số: 19\n|Người lập|||Trưởng khoa\n\n|Nguyễn Văn Hiệu|||Lê Thị Hằng"},
    {"headings on each page", "TT|Mã HS|Tên học sinh|Kết quả\n*S|C|N|V",
     [](Rows& rows) {
       rows.insert(4, {"TT", "Mã HS", "Tên học sinh", "Kết quả"});
       rows.insert(4, {"", "", "", ""});
     }},
    {"codes beside names that are written another way", "*C|N|V",
     [](Rows& rows) {
       for (QStringList& row : rows) row[1] = row[1].left(1) + ". " + row[1].section(' ', -1);
     }},
    {"capitals and tones", "*N|V",
     [](Rows& rows) {
       for (QStringList& row : rows) row[0] = row[0].replace("oà", "òa").toUpper().replace(" ", "  ");
     }},
};

/// Each has another. A mark sheet makes 1.1 of 11.
double valueOf(qsizetype place) { return 11 + double(place); }

struct File {
  QList<QStringList> lines;
  int values = 0;      ///< the column that has them
  bool names = false;  ///< whose they are
  QList<int> owners;   ///< rows of the list
};

File fileOf(const Shape& shape, const grid::Grid& list) {
  File file;
  const QSet<int> aside = lists::linesAside(list);
  const auto textIn = [&](int row, auto which) {
    for (int column = 1; column <= list.columnCount(); ++column)
      if (which(list.columnAt(column))) return list.text(row, column);
    return QString();
  };
  for (const QString& line : QString(shape.lines).split('\n')) {
    if (!line.startsWith('*')) {
      file.lines += line.split('|');
      continue;
    }
    const QStringList cells = line.mid(1).split('|');
    file.values = int(cells.indexOf("V")) + 1;
    file.names = cells.size() > 1 && cells != QStringList({"S", "V"});
    Rows rows;
    for (int row = 1; row <= list.rowCount(); ++row) {
      if (!isRecord(list, row) || aside.contains(row)) continue;
      const QString name = textIn(row, lists::isNameOfPerson);
      const QHash<QString, QString> texts{{"S", QString::number(file.owners.size() + 1)},
                                          {"C", textIn(row, lists::isCode)},
                                          {"N", name},
                                          {"F", name.section(' ', 0, -2)},
                                          {"G", name.section(' ', -1)},
                                          {"B", list.text(row, "ngaysinh")},
                                          {"V", QString::number(valueOf(file.owners.size()))}};
      rows.emplaceBack();
      for (const QString& cell : cells) rows.back() += texts[cell];
      file.owners += row;
    }
    shape.change(rows);
    file.lines += rows;
  }
  return file;
}

/// What the import window says after it has taken these cells.
QString answerTo(const QList<QStringList>& cells, grid::Grid& destination, Answers& answers) {
  tmClipImport import(destination);
  import.show();
  import.load(cells);
  answers.give(true);
  import.update();
  grab(import, "import-" + destination.layoutName());
  for (const QLabel* label : import.findChildren<QLabel*>())
    if (label->text().startsWith("Đã cập nhật")) return label->text();
  return {};
}

}  // namespace

/// Lists go to a spreadsheet, are worked on there, and come back.
class Imports : public QObject {
  Q_OBJECT
  QTemporaryDir folder_;

 private slots:
  void initTestCase() {
    sys::setAppFolder(folder_.path());
    ui::applyStyle();
    const std::unique_ptr<sql::Connection> school = smallSchool();
    school::addSurroundings(*school, folder_.path());
    school->copyTo(folder_.filePath("school.db"));
  }
  void init() {
    useConnection(sql::Connection::memoryCopyOf(folder_.filePath("school.db")));
    logInAs("ADMIN");
    readPortalLogin();
    LoadOptions();
    gListChoice = {};
  }

  void everyValueFindsItsOwner_data() {
    QTest::addColumn<int>("list");
    for (int list = 0; list < int(std::size(kLists)); ++list)
      if (kLists[list].name != QString("planned exams")) QTest::newRow(kLists[list].name) << list;
  }
  /// Untouched it changes nothing. Then sorted the other way round, without every third line, and with new
  /// values in one column.
  void everyValueFindsItsOwner() {
    QFETCH(int, list);
    Answers answers;
    const std::unique_ptr<QWidget> window(kLists[list].open());
    window->resize(1200, 600);
    window->show();
    grid::Grid& grid = *listIn(*window);
    const QString path = folder_.filePath("list.xlsx");
    lists::saveGridFile(grid, path);
    QList<QStringList> file = lists::readTableFile(path);

    const QList<int> rows = grid::shownRows(grid);
    const int column = grid.column(kLists[list].column);
    const auto place = grid::shownColumns(grid).indexOf(column);
    QVERIFY(rows.size() > 1 && place >= 0);
    QList<QStringList> texts;
    for (int other = 1; other <= grid.columnCount(); ++other) texts += textsOf(grid, other);
    const auto first = file.size() - rows.size();
    QList<QStringList> data;
    for (qsizetype i = rows.size() - 1; i >= 0; --i) {
      if (i % 3 == 1) continue;
      QStringList line = file[first + i];
      if (const int row = rows[i]; isRecord(grid, row) && !grid.isCellLocked(row, column)) {
        const bool isTick = grid.columnAt(column).kind == grid::Cell::Check;
        line.resize(std::max(line.size(), place + 1));
        line[place] = QString::number(i % 2 + (isTick ? 0 : 1));
        texts[column - 1][row - 1] = line[place];
      }
      data += line;
    }

    QCOMPARE(answerTo(file, grid, answers), "Đã cập nhật 0 ô.");
    const QString answer = answerTo(file.mid(0, first) + data, grid, answers);
    QVERIFY2(!answer.isEmpty() && !answer.contains("không"), qPrintable(answer));
    for (int other = 1; other <= grid.columnCount(); ++other)
      if (other == column ||
          (!grid.columnAt(other).locked && grid.columnAt(other).kind != grid::Cell::Number))
        QCOMPARE(textsOf(grid, other), texts[other - 1]);  // numbers may be computed from it
  }

  void pastedLinesFindTheirOwners_data() {
    QTest::addColumn<int>("list");
    for (int list = 0; list < int(std::size(kLists)); ++list)
      if (!QStringList{"study plan", "lessons", "packages", "survey rounds"}.contains(kLists[list].name))
        QTest::newRow(kLists[list].name) << list;
  }
  /// The other way round and without every third, from the first column on that names them.
  void pastedLinesFindTheirOwners() {
    QFETCH(int, list);
    Answers answers;
    const std::unique_ptr<QWidget> window(kLists[list].open());
    window->show();
    grid::Grid& grid = *listIn(*window);
    QList<int> columns = grid::shownColumns(grid);
    while (!columns.isEmpty() && grid.columnAt(columns[0]).names == grid::RowName::None)
      columns.removeFirst();
    const int column = grid.column(kLists[list].column);
    columns.resize(columns.indexOf(column) + 1);
    QVERIFY(!columns.isEmpty());
    QStringList lines, texts = textsOf(grid, column);
    for (const int row : grid::shownRows(grid) | std::views::reverse) {
      if (row % 3 == 2 || !isRecord(grid, row) || grid.isCellLocked(row, column)) continue;
      QStringList line;
      for (const int one : std::as_const(columns)) line += grid.text(row, one);
      texts[row - 1] = line.last() = QString::number(1 + row % 7);
      lines += line.join('\t');
    }
    grid.setCurrentCell(1, columns[0]);
    QGuiApplication::clipboard()->setText(lines.join('\n') + '\n');
    grid.paste();
    QCOMPARE(textsOf(grid, column), texts);
  }

  /// Its candidates have the same numbers, and one of them sits this one, too.
  void marksOfAnotherExamReachNobody() {
    Answers answers;
    udeDiemNhapPhongThi window;
    window.show();
    grid::Grid& grid = *listIn(window);
    const QStringList notes = textsOf(grid, grid.column("ghichu"));
    QList<QStringList> file{{"SBD", "Họ và Tên", grid.columnAt(grid.column("ghichu")).caption}};
    QStringList lines;
    for (int row = 1; row <= grid.rowCount(); ++row) {
      file += {grid.text(row, "mahs"), QString("Hồ Quý ") + QChar('A' + row), "9"};
      lines += file.last().first(2).join('\t') + "\t\t\t5";
    }
    file[1] = {grid.text(1, "mahs"), grid.text(1, "hoten"), notes[0]};
    const QString answer = answerTo(file, grid, answers);
    QVERIFY2(answer.startsWith("Đã cập nhật 0 ô"), qPrintable(answer));
    grid.setCurrentCell(1, "mahs");
    QGuiApplication::clipboard()->setText(lines.join('\n') + '\n');
    grid.paste();
    const QString word = grid.viewport()->findChild<QLabel*>("halt")->text();
    QVERIFY2(word.contains("nhận dữ liệu của Hồ Quý B, nên chưa dán ô nào"), qPrintable(word));
    QCOMPARE(textsOf(grid, grid.column("ghichu")), notes);
  }

  void shapesOfFiles_data() {
    QTest::addColumn<int>("list");
    QTest::addColumn<int>("shape");
    QTest::addColumn<bool>("onlyValues");
    for (int list = 0; list < int(std::size(kLists)); ++list)
      for (int shape = 0; shape < int(std::size(kShapes)); ++shape) {
        const QString name = kLists[list].name;
        const bool ofPeople = QRegularExpression("\\*.*[NF]").match(kShapes[shape].lines).hasMatch();
        if (name != "marks" && name != "students" && (name != "rooms" || ofPeople)) continue;
        for (const bool onlyValues : {false, true})
          QTest::addRow("%s: %s%s", kLists[list].name, kShapes[shape].name,
                        onlyValues ? ", values chosen" : "")
              << list << shape << onlyValues;
      }
  }
  /// Each value goes to its owner or to nobody, whether or not the user leaves the other columns chosen.
  void shapesOfFiles() {
    QFETCH(int, list);
    QFETCH(int, shape);
    QFETCH(bool, onlyValues);
    Answers answers;
    const std::unique_ptr<QWidget> window(kLists[list].open());
    window->show();
    grid::Grid& grid = *listIn(*window);
    const char* column = kLists[list].column;
    const File file = fileOf(kShapes[shape], grid);
    const QStringList before = textsOf(grid, grid.column(column));

    tmClipImport import(grid);
    import.load(file.lines);
    for (int other = 1; onlyValues && other <= import.cells().columnCount(); ++other)
      import.choose(other, "");
    import.choose(file.values, column);
    QString answer;
    try {
      answers.give(true);
      import.update();
      answer = import.findChildren<QLabel*>().last()->text();
    } catch (const Refusal& refusal) {
      answer = refusal.what();
      ui::dialogs().question({}, {});
    }
    int left = 0;
    for (qsizetype i = 0; i < file.owners.size(); ++i) {
      const int row = file.owners[i];
      const double value = grid.number(row, column);
      if (textsOf(grid, grid.column(column))[row - 1] == before[row - 1])
        ++left;
      else
        QVERIFY2(value == valueOf(i) || value == valueOf(i) / 10,
                 qPrintable(QString("%1: %2").arg(row).arg(value)));
    }
    const bool namesNobody = lists::takesPersons(grid) && !file.names;
    const Shape::Left expected = namesNobody ? Shape::All : kShapes[shape].left;
    const int all = int(file.owners.size());
    QVERIFY2(expected == Shape::Some ? left > 0 : left == (expected == Shape::All ? all : int(expected)),
             qPrintable(QString("%1 left: %2").arg(left).arg(answer)));
    QVERIFY2(left == 0 || answer.contains("không"), qPrintable(answer));
  }

  /// His namesake, who has one, doesn't get his mark.
  void whoHasNoStudentNumberYetIsFoundByHisName() {
    const Taught taught;
    db().exec("update udeHoSoSV set masv = '', ngaySinh = '01/02/2006' where mahs = ?", {taught.students[1]});
    db().exec(
        "update udeHoSoSV set Hoten = (select Hoten from udeHoSoSV where mahs = ?), ngaySinh = '' where mahs "
        "= ?",
        {taught.students[1], taught.students[2]});
    SetConfig("ma58", "1");
    LoadOptions();
    Answers answers;
    udeDiemNhap_QD22 sheet({.code = taught.classCode, .courseUnit = taught.unit});
    grid::Grid& grid = *listIn(sheet);
    QCOMPARE(grid.text(2, "mahs"), "");
    const QString fellow = grid.text(1, "hoten"), born = grid.text(1, "ngaysinh"),
                  name = grid.text(2, "hoten");
    tmClipImport import(grid);
    import.load({{"Họ và tên", "Ngày sinh", "KT"}, {fellow, born, "7"}, { name, "01/02/2006", "8" }});
    import.choose(3, "KDZZ0");
    answers.give(true);
    import.update();
    QCOMPARE(taught.stored(1), "KD98=8 KDZZ0=8");
    QCOMPARE(taught.stored(2), "");
  }

  /// The term's average stands there under the caption of a unit's final mark.
  void aTermsSheetHasAColumnForEachUnit() {
    const Taught taught;
    const QString next =
        one("select min(u.mahp) from udeHocBong p join udeHocPhan u on u.mahp = p.mahp where p.Malop = ? and "
            "u.mahp <> ? and u.macongthuc = 'KC01'",
            {taught.classCode, taught.unit});
    db().exec("delete from udediem10101 where mahs like ? and mahp = ?", {taught.classCode + "__", next});
    const auto stored = [&](const QString& unit) { return taught.stored(0, unit).section("KD10=", 1); };
    Answers answers;
    udeDiemNhap_QD22 sheet({.code = taught.classCode, .courseUnit = taught.unit});
    sheet.show();
    const QStringList captions{"Mã HS", GetHocPhanInfo(taught.unit).name, GetHocPhanInfo(next).name,
                               "Tổng kết"};
    QGuiApplication::clipboard()->setText(captions.join('\t') + '\n' + taught.students[0] + "\t7\t8\t7.5\n");
    sheet.DoToolBar("excel");
    auto& import = *sheet.findChild<tmClipImport*>();
    int column = 2;
    for (const QString& unit : {taught.unit, next}) {
      sheet.chooseUnit(unit);
      import.recallChoices();  // the last unit's
      import.update();
      QCOMPARE(answers.shown.last(), "Chưa xác định các cột để cập nhật dữ liệu - (Dòng 1)");
      import.choose(column++, "KD10");
      answers.give(true);
      import.update();
    }
    QCOMPARE(stored(taught.unit) + ' ' + stored(next), "7 8");
  }

  /// So may one of absences, where the next unit got the last one's.
  void anotherUnitsAbsencesStayInTheirColumn() {
    const Taught taught;
    Answers answers;
    udeCamThi list({"lo", taught.classCode, "Lớp"});
    chooseIn(list, "cboHK", "");
    chooseIn(list, "cboHocPhan", taught.unit);
    QGuiApplication::clipboard()->setText("Mã HS\t" + GetHocPhanInfo(taught.unit).name + '\n' +
                                          taught.students[0] + "\t7\n");
    list.DoToolBar("excel");
    auto& import = *list.findChild<tmClipImport*>();
    import.choose(2, "VangLT");
    auto& units = *list.findChild<ui::ComboList*>("cboHocPhan");
    chooseIn(list, "cboHocPhan", units.items()[units.currentIndex() == 0].key);
    import.update();
    QCOMPARE(answers.shown.last(), "Chưa xác định các cột để cập nhật dữ liệu - (Dòng 1)");
  }

  /// He hears of it as if he had typed the mark that the sheet still shows; then his own holds.
  void aColleaguesMarkIsNotPassedOver() {
    const Taught taught;
    Answers answers;
    udeDiemNhap_QD22 sheet({.code = taught.classCode, .courseUnit = taught.unit});
    const auto import = [&] {
      tmClipImport import(*listIn(sheet));
      import.load({{"Mã HS", "KT"}, {taught.students[0], "7"}, { taught.students[1], "8" }});
      import.choose(2, "KDZZ0");
      answers.give(true);
      import.update();
      return import.findChildren<QLabel*>().last()->text();
    };
    QCOMPARE(import(), "Đã cập nhật 2 ô.");
    db().exec("update udediem10101 set diem = 3 where mahs = ? and maheso = 'KDZZ0'", {taught.students[0]});
    answers.expectError("vừa được người khác sửa thành 3");
    QCOMPARE(import(), "Đã cập nhật 0 ô.");
    QCOMPARE(import(), "Đã cập nhật 1 ô.");
    QVERIFY2(taught.stored(0).contains("KDZZ0=7"), qPrintable(taught.stored(0)));
  }

  void namesOfOthersAreAskedAbout_data() {
    QTest::addColumn<int>("list");
    for (int list = 0; list < 3; ++list) QTest::newRow(kLists[list].name) << list;
  }
  /// Last week's column had somebody more at the top. Return stores nothing, and all stays as it was typed.
  void namesOfOthersAreAskedAbout() {
    QFETCH(int, list);
    Answers answers;
    const std::unique_ptr<QWidget> opened(kLists[list].open());
    auto& window = dynamic_cast<ListWindow&>(*opened);
    window.show();
    grid::Grid& grid = window.grid();
    const QStringList before = textsOf(grid, grid.column("Hoten"));
    const QString table = list == 1 ? "udeHosoGV" : "udeHoSoSV";
    const auto stored = [&] {
      QStringList names;
      for (int row = 1; row <= grid.rowCount(); ++row)
        names += one("select Hoten from " + table + " where mahs = ?", {grid.rowKey(row)});
      return names;
    };
    grid.editCell(1, "Hoten", StripAccents(before[0]));
    window.DoToolBar("save");
    QCOMPARE(stored()[0], StripAccents(before[0]));
    QVERIFY(answers.shown.isEmpty());

    QList<grid::Grid::Edit> edits;
    for (int row = 2; row <= grid.rowCount(); ++row) edits.append({row, "Hoten", before[row - 2]});
    grid.editCells(edits);
    const QStringList pasted = textsOf(grid, grid.column("Hoten"));
    answers.give(false);
    window.DoToolBar("save");
    QVERIFY2(answers.shown.last().contains(before[1] + ": tên mới " + before[0]),
             qPrintable(answers.shown.last()));
    QCOMPARE(stored().mid(1), before.mid(1));
    QCOMPARE(textsOf(grid, grid.column("Hoten")), pasted);
    QVERIFY(window.hasChanges());
    answers.give(true);
    window.DoToolBar("save");
    QCOMPARE(stored(), pasted);
  }

  /// The list went out to be checked. Whoever gets quite another name is asked about before it is saved.
  void correctedNamesAreOfThoseWhoHaveTheNumbers() {
    Answers answers;
    const QString classCode = runningClass().code;
    db().exec("update udeHoSoSV set masv = masv + '_C' where mahs = ?", {classCode + "04"});  // he has moved
    udeListHosoSV window(runningClass());
    grid::Grid& list = window.grid();
    QStringList names = textsOf(list, list.column("Hoten"));
    names[1] += 'h', names[2] = "Hồ Quý Lạ", names[3] += 'h';
    QList<QStringList> file{{"TT", "Mã sinh viên", "Họ và tên", "Ngày sinh"}};
    for (int row = 1; row <= list.rowCount(); ++row)
      file += {QString::number(row), list.text(row, "masv").remove("_C").insert(2, '.'), names[row - 1],
               list.text(row, "ngaySinh")};
    QCOMPARE(answerTo(file, list, answers), "Đã cập nhật 3 ô.");
    answers.give(true);
    window.DoToolBar("save");
    QVERIFY2(answers.shown.last().contains("tên mới Hồ Quý Lạ"), qPrintable(answers.shown.last()));
    QCOMPARE(answerTo(file, list, answers), "Đã cập nhật 0 ô.");
    QCOMPARE(textsOf(list, list.column("Hoten")), names);
  }

  void twoClerksEnterNobodyTwice_data() {
    QTest::addColumn<int>("list");
    QTest::addColumn<QString>("table");
    QTest::newRow("students") << 0 << "udeHoSoSV";
    QTest::newRow("staff") << 1 << "udeHosoGV";
  }
  /// One has had the list open since before the other one imported the same file.
  void twoClerksEnterNobodyTwice() {
    QFETCH(int, list);
    QFETCH(QString, table);
    Answers answers;
    QGuiApplication::clipboard()->setText("Họ và tên\tNgày sinh\nHồ Quý Lạ\t1/2/2006\n");
    const std::unique_ptr<QWidget> windows[] = {std::unique_ptr<QWidget>(kLists[list].open()),
                                                std::unique_ptr<QWidget>(kLists[list].open())};
    for (const auto& opened : windows) {
      auto& window = dynamic_cast<ListWindow&>(*opened);
      window.DoToolBar("excel");
      answers.give(true);
      window.findChild<tmClipImport*>()->update();
      window.DoToolBar("save");
    }
    QCOMPARE(count(table + " where Hoten = ?", {"Hồ Quý Lạ"}), 1);
  }

  /// The list went out before he moved to another class.
  void whoStudiesElsewhereIsAskedAbout() {
    Answers answers;
    const sql::Recordset others =
        db().query("select Hoten, ngaySinh from udeHoSoSV where mahs like '10102__A%' and luu = 0");
    const QString name = others.first().text(0).toUpper();
    udeListHosoSV window(runningClass());
    const int before = window.grid().rowCount();
    tmClipImport import(window.grid(), "Lớp");
    import.load({{"Họ và tên", "Ngày sinh"}, {name, others.first().text(1)}, { "Hồ Quý Lạ", "1/2/2006" }});
    answers.give(false);
    import.update();
    QVERIFY2(answers.shown.last().contains(name + ": mới, đang học lớp "), qPrintable(answers.shown.last()));
    QVERIFY(!answers.shown.last().contains("Hồ Quý Lạ: mới"));
    QCOMPARE(window.grid().rowCount(), before);
  }

  /// The round's table is read in again, longer by now. Of one it knows only the year of birth, and of his
  /// namesake nothing. Somebody has applied last year. "Lớp" is that of their school.
  void whoHasGotAClassIsAskedAbout() {
    Answers answers;
    const auto people = [](const char* which) {
      return db().query(QString("select top 4 mahs, Hoten, ngaySinh, CMND from udeHoSoSV where mahs like "
                                "'%1%' and TrungTuyen = 1 order by mahs")
                            .arg(which));
    };
    QList<QStringList> file{{"Họ và tên", "Ngày sinh", "Số CCCD", "Lớp"}};
    QStringList applicants;
    for (const char* round : {"2010126", "2010225"})
      for (const sql::Row row : people(round)) {
        file += {row.text(1), row.text(2), row.text(3), "12A1"};
        applicants += row.text(0);
      }
    file.resize(6);
    file[1][1] = file[1][1].right(4);
    file += {file[1][0], "", "", "12A1"};
    const QString classCode = runningClass().code;
    QVERIFY(records::moveStudents(applicants.mid(0, 3), classCode, records::kStudentList).failed.isEmpty());

    logInAs("DAOTAO");
    const std::unique_ptr<QWidget> list(kLists[2].open());
    tmClipImport import(*listIn(*list));
    import.load(file);
    QStringList owners;
    for (int row = 3; row <= import.cells().rowCount(); ++row) owners += import.cells().text(row, 1);
    const QString studies = "mới, đang học lớp " + GetLopHPInfo(classCode);
    QCOMPARE(owners, QStringList({studies, studies, studies, "→ " + file[4][0], "mới", "mới"}));
  }

  /// A school's list comes again. Who applies for two majors has left none.
  void whoHasLeftAGroupIsAskedAbout() {
    Answers answers;
    const QString group = applicantGroup().code;
    const sql::Recordset people = db().query(
        "select top 2 mahs, Hoten, ngaySinh from udeHoSoSV where mahs like ? order by mahs", {group + '%'});
    const QString other = one("select max(Malop) from udeLop where Malop like '2%'");
    const QStringList twice{"Trần Hai Ngành", "5/6/2007"}, moved{"Trần Ba Ngành", "6/6/2007"};
    const QString third = one("select min(Malop) from udeLop where Malop like '2%' and Malop <> ?", {group});
    for (const auto& [code, who] : {std::pair(other + "99", twice), std::pair(third + "98", moved)})
      db().exec("insert into udeHoSoSV (mahs, Hoten, ngaySinh) values (?, ?, ?)", {code, who[0], who[1]});
    QVERIFY(records::moveStudents({third + "98"}, other, records::kStudentList).failed.isEmpty());
    QVERIFY(records::moveStudents({people.first().text(0)}, other, records::kStudentList).failed.isEmpty());
    const std::unique_ptr<QWidget> list(kLists[2].open());
    tmClipImport import(*listIn(*list));
    QList<QStringList> file{{"Họ và tên", "Ngày sinh"}, twice, moved};
    for (const sql::Row row : people) file += {row.text(1), row.text(2)};
    import.load(file);
    QStringList owners;
    for (int row = 3; row <= import.cells().rowCount(); ++row) owners += import.cells().text(row, 1);
    QCOMPARE(owners,
             QStringList({"mới", "mới", "mới, đã chuyển sang nhóm " + GetLopHPInfo(other), "→ " + file[4][0]}));
  }

  /// Her mother is called like somebody who has applied.
  void aPupilKeepsHerOwnName() {
    const std::unique_ptr<QWidget> list(kLists[2].open());
    const QString known = listIn(*list)->text(1, "Hoten");
    tmClipImport import(*listIn(*list));
    for (const char* adult : {"Họ tên mẹ", "Giáo viên chủ nhiệm"}) {
      import.load({{"STT", "Họ và tên", "Ngày sinh", adult}, { "1", "Lê Thị Mới", "5/6/2007", known }});
      QCOMPARE(import.cells().code(1, 3) + '|' + import.cells().code(1, 5), "Hoten|");
    }
  }

  /// Those that have to come before them stand in the list.
  void newUnitsAreNew() {
    const std::unique_ptr<QWidget> list(kLists[5].open());
    grid::Grid& units = *listIn(*list);
    tmClipImport import(units);
    for (const char* column : {"MaHP", "TenHP"}) {
      QList<QStringList> file{{"Mã học phần", "Tên học phần", "Học phần tiên quyết"}};
      for (int row : {1, 2}) file += {QString("101M00%1").arg(row), "Hàn TIG", units.text(row, column)};
      import.load(file);
      QCOMPARE(import.cells().text(3, 1) + '|' + import.cells().text(4, 1), "mới|mới");
    }
  }

  /// People who exist keep their names and what hangs on them.
  void latecomersTakeNobodysPlace() {
    Answers answers;
    udeListHosoSV window(runningClass());
    grid::Grid& list = window.grid();
    const int before = list.rowCount();
    window.DoToolBar("new");
    const QStringList names = textsOf(list, list.column("Hoten")).mid(0, before);
    const QString first = "Trâ\u0300n Thị Mai";  // as some keyboards write it
    const QList<QStringList> file{
        {"TT", "Họ và Tên", "Giới tính"}, {"1", first, "Nữ"}, {"2", "Lê Văn Nam", "Nam"}};
    QCOMPARE(answerTo(file, list, answers), "Đã cập nhật 3 ô.");
    QVERIFY(
        answers.shown.last().endsWith("Giới tính: 1 nữ, 1 nam\n\nThêm 2 dòng mới: Trần Thị Mai, Lê Văn Nam"));
    QCOMPARE(answerTo(file, list, answers), "Đã cập nhật 0 ô.");  // they are here now
    QCOMPARE(list.rowCount(), before + 2);
    window.DoToolBar("save");
    QCOMPARE(textsOf(list, list.column("Hoten")), names + QStringList({"Trần Thị Mai", "Lê Văn Nam"}));
    QCOMPARE(textsOf(list, list.column("GioiTinh")).mid(before), QStringList({"0", "1"}));

    // Without names it can only be for those who exist, and the user has to say from whom on.
    tmClipImport import(list);
    import.load({{"0901"}, { "0902" }});
    import.choose(1, "Mobile");
    QVERIFY_THROWS_EXCEPTION(Refusal, import.update());
    list.setCurrentCell(2, "Hoten");
    import.findChildren<QCheckBox*>().first()->setChecked(false);
    answers.give(true);
    import.update();
    QVERIFY2(answers.shown.last().endsWith(names[1] + ": 0901\n" + names[2] + ": 0902"),
             qPrintable(answers.shown.last()));
    QCOMPARE(textsOf(list, list.column("Mobile")).mid(1, 2), QStringList({"0901", "0902"}));
  }
};

QTEST_MAIN(Imports)
#include "tst_imports.moc"
