#include <QClipboard>
#include <QLabel>
#include <QRadioButton>
#include <QtTest>

#include "rules/exams/anonymising.h"
#include "rules/exams/classexam.h"
#include "rules/exams/placement.h"
#include "rules/exams/register/eligibility.h"
#include "rules/exams/register/retakelist.h"
#include "system/machine.h"
#include "tests/exams/examschool.h"
#include "tests/marksheet/taught.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/pressing.h"
#include "widgets/style.h"
#include "windows/attendance/conduct/conductentry.h"
#include "windows/attendance/rollcall.h"
#include "windows/exams/register/registereditor.h"
#include "windows/exams/roomallocation.h"
#include "windows/exams/roommarksheet.h"
#include "windows/marksheet/marksheet.h"

namespace {

constexpr int kStudents = 19, kLeaving = 7;
const QString kName = "SV đã đi", kAny = "?";

/// A class of nineteen, who study a unit now and have seats and codes in an exam of it.
struct Nineteen : Taught {
  Nineteen() {
    while (students.size() > kStudents)
      db().exec("delete from udeHoSoSV where mahs = ?", {students.takeLast()});
    db().exec("update udeHoSoSV set Hoten = ? where mahs = ?", {kName, students[kLeaving]});
    db().exec("delete from udeKhoaThi");
    const qint64 round = addRound({classCode}),
                 ofClass = db().insert("insert into udeKhoaThi (ma, mahp, Lop) values ('KD01', ?, ?)",
                                       {unit, classCode});
    QList<exams::Numbered> seats;
    for (const QString& student : students) seats += exams::Numbered{student, student.right(2)};
    exams::placeInRoom({round, {unit}}, seats, {"A101"});
    QList<qint64> papers;
    for (const exams::Candidate& one : exams::candidatesOf(round, unit)) papers += one.id;
    exams::PhatSinhPhachTuanTu(round, unit, papers);
    db().exec(
        "insert into udeKhoaThiCT (maKT, mahs, mahp, phong, SBD, Phach) select ?, mahs, mahp, phong, SBD, "
        "Phach "
        "from udeKhoaThiCT where maKT = ?",
        {ofClass, round});
  }
  TreeChoice choice() const { return {"lo", classCode, "Lớp thử"}; }
  const QString& leaving() const { return students[kLeaving]; }

  /// A colleague's work, while the window stands open.
  void stop(const QString& why) const {
    if (why == "moved")
      db().exec("update udeHoSoSV set mahs = ? where mahs = ?", {classCode + "9Z", leaving()});
    else if (why == "left")
      db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs = ?", {leaving()});
    else
      db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)",
                {leaving(), unit, why == "banned" ? 2 : 0});
  }
};

/// A window in which somebody gives a column to the whole class.
struct Opened {
  std::shared_ptr<ChildWindow> window;
  grid::Grid* list;

  /// From the first student on.
  void paste(const Nineteen& school, const QString& column, const QStringList& lines) const {
    list->setCurrentCell(list->findRow(school.students[0]), column);
    QGuiApplication::clipboard()->setText(lines.join('\n') + '\n');
    list->paste();
  }
  QString word() const { return list->viewport()->findChild<QLabel*>("halt")->text().section('\n', 0, 0); }
};
template <class Window>
Opened opened(const std::shared_ptr<Window>& window, grid::Grid& (Window::*list)() = &Window::grid) {
  window->setAttribute(Qt::WA_DeleteOnClose, false);
  window->resize(1200, 700);
  window->show();
  return {window, &(window.get()->*list)()};
}

Opened openRoom(bool byCode) {
  const auto window = std::make_shared<udeDiemNhapPhongThi>();
  if (byCode) window->findChild<QRadioButton*>("optPhach")->click();
  pick(*window, "cboKhoa", "Thi thử");
  return opened(window);
}

Opened openSheet(const Nineteen& school, const QString& unit) {
  return opened(std::make_shared<udeDiemNhap_QD22>(
      TreeChoice{.code = school.classCode, .name = "Lớp thử", .courseUnit = unit}));
}

/// No two may be the same.
QStringList codes() {
  QStringList all;
  while (all.size() < kStudents) all += QString::number(101 + all.size());
  return all;
}

struct Door {
  const char* name;
  QString column;
  QStringList given;  ///< to the students in turn
  std::function<Opened(const Nineteen& school)> open;
  bool byCode = false;  ///< no name is shown
};

const QList<Door> kDoors{
    {"marks in a room", "KD01", {"9.5", "8.5"}, [](const Nineteen&) { return openRoom(false); }},
    {"marks in a room, by code",
     "KD01",
     {"9.5", "8.5"},
     [](const Nineteen&) { return openRoom(true); },
     true},
    {"codes in a room", "SoPhach", codes(),
     [](const Nineteen& school) {
       const auto window = std::make_shared<QL_udePhongThi>();
       pick(*window, "cboKhoa", "Thi thử");
       pick(*window, "cboMon", school.unit);
       window->rooms().setCurrentCell(window->rooms().findRow("A101"), "phong");
       return opened(window, &QL_udePhongThi::candidates);
     }},
    {"a column of the mark sheet",
     "KD01",
     {"9.5", "8.5"},
     [](const Nineteen& school) { return openSheet(school, school.unit); }},
    {"notes of the mark sheet",
     "Ghichu",
     {"a", "b"},
     [](const Nineteen& school) { return openSheet(school, school.unit); }},
    {"a room in the mark sheet",
     "KD01",
     {"9.5", "8.5"},
     [](const Nineteen& school) {
       const Opened sheet = openSheet(school, school.unit);
       press(*sheet.window, "Nhập theo phòng");
       return sheet;
     },
     true},
    {"the graduation exam",
     "TN1",
     {"9.5", "8.5"},
     [](const Nineteen& school) { return openSheet(school, "TN"); }},
    {"exam conditions",
     "gc",
     {"a", "b"},
     [](const Nineteen& school) {
       const auto window = std::make_shared<udeCamThi>(school.choice());
       pick(*window, "cboHocPhan", school.unit);
       return opened(window);
     }},
    {"the roll",
     "N17/11/2025",
     {"3K", "2K"},
     [](const Nineteen& school) {
       const auto window = std::make_shared<udeDiemdanh>(school.choice());
       pick(*window, "cboHocPhan", school.unit);
       window->grid().setCurrentCell(1, "N17/11/2025");
       QTest::keyClick(&window->grid(), Qt::Key_Return);  // chooses the day
       return opened(window);
     }},
    {"conduct",
     "D1",
     {"20", "19"},
     [](const Nineteen& school) { return opened(std::make_shared<RL_NhapDiem>(school.choice())); }},
};

/// Whose cells don't hold this; nothing is asked of the one without a cell.
QString others(const Nineteen& school, const Opened& opened, const QString& column,
               const QStringList& cells) {
  QStringList found;
  for (int student = 0; student < kStudents; ++student)
    if (cells[student] == kAny)
      continue;
    else if (const int row = opened.list->findRow(school.students[student]);
             !opened.list->hasValue(row, column, cells[student]))
      found += QString("%1: %2").arg(student).arg(opened.list->text(row, column));
  return found.join('\n');
}

}  // namespace

/// One leaves, or is kept from the exam, while the window stands open. What is given to the class reaches the
/// eighteen others.
class OneOfNineteen : public QObject {
  Q_OBJECT

  QTemporaryDir folder_;

 private slots:
  void initTestCase() {
    ui::applyStyle();
    sys::setAppFolder(folder_.path());
  }

  void oneStopsNobodyElse_data() {
    QTest::addColumn<int>("door");
    QTest::addColumn<QString>("why");
    for (int door = 0; door < kDoors.size(); ++door) {
      const auto& [name, column, given, open, byCode] = kDoors[door];
      QStringList reasons{"left", "moved"};
      if (column == "KD01") reasons += "exempt";
      if (column == "KD01" && QString(name).contains("room")) reasons += "banned";  // a mark sheet shows it
      for (const QString& why : reasons) QTest::addRow("%s, %s", name, qPrintable(why)) << door << why;
    }
  }
  void oneStopsNobodyElse() {
    QFETCH(int, door);
    QFETCH(QString, why);
    const auto& [name, column, given, open, byCode] = kDoors[door];
    useSmallSchool();
    const Nineteen school;
    QCOMPARE(school.students.size(), kStudents);
    logInAs("DAOTAO");
    Answers answers;
    const Opened window = open(school);
    QStringList lines;
    while (lines.size() < kStudents) lines += given[lines.size() % given.size()];
    QStringList cells = lines;
    cells[kLeaving] = window.list->text(window.list->findRow(school.leaving()), column);
    if (why == "moved") cells[kLeaving] = kAny;
    school.stop(why);

    window.paste(school, column, lines);
    if (window.window->hasChanges()) window.window->DoToolBar("save");
    grab(*window.window, QString(QTest::currentDataTag()).replace(' ', '-'));
    QCOMPARE(others(school, window, column, cells), "");
    QCOMPARE(others(school, open(school), column, cells), "");
    const QString told = answers.shown.join('\n');
    const QString called = why == "moved" ? school.leaving() : kName;  // his record has another code
    QCOMPARE(told.count(byCode ? QString("số phách %1").arg(kLeaving + 1) : called), 1);
    QCOMPARE(told.contains(called), !byCode);
  }

  /// He had left when the list was printed on which the values stand, and the window shows him all the same.
  void aListWithoutHimGivesNobodyHisNeighbours_data() {
    QTest::addColumn<int>("door");
    for (int door = 0; door < kDoors.size(); ++door)
      if (kDoors[door].column != "SoPhach") QTest::newRow(kDoors[door].name) << door;
  }
  void aListWithoutHimGivesNobodyHisNeighbours() {
    QFETCH(int, door);
    const auto& [name, column, given, open, byCode] = kDoors[door];
    useSmallSchool();
    const Nineteen school;
    school.stop("left");
    logInAs("DAOTAO");
    Answers answers;
    const Opened window = open(school);
    QStringList cells;
    for (const QString& student : school.students)
      cells += window.list->text(window.list->findRow(student), column);
    QStringList lines;
    while (lines.size() < kStudents - 1) lines += given[lines.size() % given.size()];
    window.paste(school, column, lines);
    QCOMPARE(others(school, window, column, cells), "");
    QVERIFY2(window.word().contains(byCode ? "hách" : kName), qPrintable(window.word()));
    QCOMPARE(window.word().contains(kName), !byCode);
    grab(*window.window, QString("short-") + name);

    lines.insert(kLeaving, {});
    window.paste(school, column, lines);
    lines[kLeaving] = kAny;
    QCOMPARE(others(school, window, column, lines), "");
  }

  /// He didn't come, or the list doesn't know what stands here. All others get theirs.
  void aBlankBesideHimTakesNothingAway_data() {
    QTest::addColumn<int>("door");
    for (int door = 0; door < kDoors.size(); ++door) QTest::newRow(kDoors[door].name) << door;
  }
  void aBlankBesideHimTakesNothingAway() {
    QFETCH(int, door);
    const auto& [name, column, given, open, byCode] = kDoors[door];
    useSmallSchool();
    const Nineteen school;
    logInAs("DAOTAO");
    Answers answers;
    const Opened window = open(school);
    QStringList before;
    while (before.size() < kStudents) before += given[before.size() % given.size()];
    window.paste(school, column, before);
    QCOMPARE(others(school, window, column, before), "");

    QStringList lines = before;
    const QString own = lines.takeAt(kLeaving);
    std::ranges::rotate(lines, lines.begin() + 1);
    lines.insert(kLeaving, {});
    window.paste(school, column, lines);
    QVERIFY2(window.word().startsWith("Ô trống giữ giá trị cũ: " + (byCode ? "" : kName)),
             qPrintable(window.word()));
    QCOMPARE(window.word().contains(kName), !byCode);
    lines[kLeaving] = own;
    QCOMPARE(others(school, window, column, lines), "");
    if (window.window->hasChanges()) window.window->DoToolBar("save");
    QCOMPARE(others(school, open(school), column, lines), "");
  }

  /// Marks stand in the order of the program's own lists: that of the exam, and that of its retake.
  void marksComeBackInTheOrderOfOurLists() {
    useSmallSchool();
    const Nineteen school;
    db().exec("delete from udeKhoaThi");
    logInAs("DAOTAO");
    Answers answers;
    const Opened sheet = openSheet(school, school.unit);
    sheet.paste(school, "KD98", QStringList(kStudents, "7"));
    for (const auto& [student, kind] : {std::pair(2, 2), {11, 0}})  // banned and exempt
      db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)",
                {school.students[student], school.unit, kind});
    school.stop("left");
    sheet.window->DoToolBar("refresh");

    const auto comeBack = [&](const QString& column, const QStringList& listed, const QStringList& marks) {
      QStringList before, whole;
      for (const QString& student : school.students) {
        before += sheet.list->text(sheet.list->findRow(student), column);
        const qsizetype line = listed.indexOf(student);
        whole += line < 0 ? QString() : marks[line % marks.size()];
      }
      QStringList lines = whole;
      lines.removeAll(QString());
      QCOMPARE(lines.size(), listed.size());
      sheet.paste(school, column, lines);
      QCOMPARE(others(school, sheet, column, before), "");
      QVERIFY(sheet.word().contains("có thể thiếu"));
      sheet.paste(school, column, whole);
      QCOMPARE(others(school, sheet, column, whole), "");
    };
    QStringList listed;
    for (const exams::Candidate& one :
         exams::proposeList(exams::classExamKey(school.classCode, school.unit, "KD01"), school.students, {},
                            exams::ListDuty::All))
      listed += one.student;
    QCOMPARE(listed.size(), kStudents - 3);
    comeBack("KD01", listed, {"8", "2", "6"});

    QList<grades::Repeater> failed;
    for (const QString& student : std::as_const(listed))
      if (sheet.list->hasValue(sheet.list->findRow(student), "KD01", "2")) failed += {student, school.unit};
    QCOMPARE(failed.first().student, school.students[1]);  // above the one who was banned
    sheet.list->setCurrentCell(sheet.list->findRow(school.students[1]), "KD02");
    QGuiApplication::clipboard()->setText("5\n6\n");
    sheet.list->paste();
    QVERIFY(sheet.word().contains("có thể thiếu"));
    exams::registerRepeaters(failed, grades::Repetition::Retake);
    sheet.window->DoToolBar("refresh");
    listed.clear();
    for (const exams::RegisteredStudent& one : exams::loadRetakes({school.classCode, school.unit}).students)
      listed += one.student.code;
    QCOMPARE(listed.size(), failed.size());
    comeBack("KD02", listed, {"5", "6"});
  }

  void whoHasLeftKeepsHisMarkWhenTheOthersAreTakenBack() {
    useSmallSchool();
    const Nineteen school;
    logInAs("DAOTAO");
    Answers answers;
    const Opened sheet = openSheet(school, school.unit);
    sheet.paste(school, "KD01", QStringList(kStudents, "8.5"));
    school.stop("left");
    QTest::keyClick(sheet.list, Qt::Key_Z, Qt::ControlModifier);
    QStringList cells(kStudents);
    cells[kLeaving] = "8.5";
    QCOMPARE(others(school, sheet, "KD01", cells), "");
    QCOMPARE(answers.shown.join("").count(kName), 1);
  }
};

QTEST_MAIN(OneOfNineteen)
#include "tst_oneofnineteen.moc"
