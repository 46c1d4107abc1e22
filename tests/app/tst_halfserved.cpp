#include <QLineEdit>

#include "app/subsystems.h"
#include "rules/common/mainwindow.h"
#include "rules/exams/placement.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/retakes.h"
#include "rules/online/marktransfer.h"
#include "rules/online/moodle/courses.h"
#include "rules/online/moodle/quizzes.h"
#include "rules/records/reductions.h"
#include "tests/exams/examschool.h"
#include "tests/marksheet/taught.h"
#include "tests/online/sites.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/pressing.h"
#include "windows/attendance/conduct/onlinelocklist.h"
#include "windows/catalog/classlist.h"
#include "windows/exams/register/retakewindow.h"
#include "windows/exams/roomallocation.h"
#include "windows/graduation/registerwindow.h"
#include "windows/lists/menu/gridmenu.h"
#include "windows/marksheet/marksheet.h"
#include "windows/online/quizzes/testwindow.h"
#include "windows/plans/planeditor.h"
#include "windows/records/bilinguallist.h"
#include "windows/records/prioritylist.h"
#include "windows/records/stafflist.h"
#include "windows/records/studentdialogs.h"
#include "windows/records/studentlist.h"
#include "windows/shared/exams/listbuilder.h"

namespace {

/// Somebody who presses Return at every question.
class Return : public Answers {
 public:
  bool question(const QString&, const QString& text) override { return shown.append(text), true; }
  bool loss(const QString&, const QString& text) override { return shown.append(text), false; }
  std::optional<bool> lossOrCancel(const QString&, const QString& text) override {
    return shown.append(text), false;
  }
};

constexpr char kGraduates[] = "1010323Z31";
const QString kClass = "1010124A21";
const TreeChoice kNode{"lo", kClass, "Lớp"};

QStringList fourOf(const QString& classCode) { return studentsIn(classCode).first(4); }

/// The texts of four people, in their order.
QStringList shown(const grid::Grid& grid, const char* column, const QStringList& people) {
  QStringList texts;
  for (const QString& one : people) texts += grid.text(grid.findRow(one), column);
  return texts;
}
QStringList stored(const QString& select, const QStringList& people) {
  QStringList texts;
  for (const QString& student : people) texts += one(select, {student});
  return texts;
}

void fromMenu(grid::Grid& grid, const char* key) {
  RunGridMenu({.grid = grid, .column = grid.currentColumn(), .rights = Right::All, .window = "Test"}, key);
}

// --- The tools

enum class From : bool { Window, Menu };

/// The register with the class's four graduates, of whom the first two have something in a column.
template <class Use>
QStringList useRegister(const char* column, const char* first, const char* second, const Use& use) {
  currentChoice = [] { return TreeChoice{"lo", kGraduates}; };
  QStringList people;
  for (const char* number : {"01", "02", "03", "04"}) people += kGraduates + QString(number);
  db().exec(QString("update udeVanBang set %1 = null").arg(column));
  db().exec(QString("update udeVanBang set %1 = ? where mahs = ?").arg(column), {first, people[0]});
  db().exec(QString("update udeVanBang set %1 = ? where mahs = ?").arg(column), {second, people[1]});
  TN_udeVanBang window;
  window.DoToolBar("lop");
  window.DoToolBar("doc");
  window.grid().setCurrentCell(window.grid().findRow(people[0]), column);
  use(window);
  return shown(window.grid(), column, people);
}

QStringList numberDiplomas() {
  return useRegister("SoHieu", "D5", "D9", [](TN_udeVanBang& window) {
    window.DoToolBar("tang");
    window.findChild<QLineEdit*>("bmSText2")->setText("10");
    press(window, "Phát sinh");
  });
}
QStringList numberDiplomasFromMenu() {
  return useRegister("SoHieu", "D5", "D9", [](TN_udeVanBang& window) { fromMenu(window.grid(), "g_tang"); });
}
QStringList copyDecision() {
  return useRegister("SoQD", "QD11", "QD7", [](TN_udeVanBang& window) { window.DoToolBar("copy"); });
}
QStringList copyDecisionFromMenu() {
  return useRegister("SoQD", "QD11", "QD7", [](TN_udeVanBang& window) { fromMenu(window.grid(), "g_copy"); });
}
QStringList copyDay() {
  return useRegister("ngayvaoSo", "2026-11-20", "2026-08-14",
                     [](TN_udeVanBang& window) { window.DoToolBar("copy"); });
}

/// The series has not enough numbers for the whole class.
QStringList numberStudents() {
  const QStringList people = fourOf(kClass);
  db().exec("update udeHoSoSV set masv = 'S' + right(mahs, 2) where mahs like ?", {kClass + '%'});
  for (const QString& student : people.last(2))
    db().exec("update udeHoSoSV set masv = '' where mahs = ?", {student});
  udeListHosoSV list(kNode);
  list.DoToolBar("masv1");
  press(list, "Theo chuỗi ký tự đầu");
  list.findChild<QLineEdit*>("txtHe")->setText("4");
  list.findChild<QLineEdit*>("txtNganh")->setText("ABC");
  press(list, "Phát sinh");
  return shown(list.grid(), "masv", people);
}

QStringList translateNames() {
  const QStringList people = fourOf(kClass);
  db().exec("update udeHoSoSV set Hoten = N'Đỗ Ánh' where mahs like ?", {kClass + '%'});
  db().exec("delete from udeHoSoSVe");
  for (const QString& student : people.first(2))
    db().exec("insert into udeHoSoSVe (mahs, HoTenE) values (?, 'Anna')", {student});
  udeListHoso_SongNgu list(kNode);
  list.DoToolBar("chuyen");
  list.DoToolBar("save");
  return stored("select HoTenE from udeHoSoSVe where mahs = ?", people);
}

/// The exam list of a class, which has places and numbers for the first two.
std::unique_ptr<TaoKhoathi> examList(const QStringList& people) {
  db().exec("delete from udeMienThi");
  const auto open = [&](const QStringList& students) {
    return std::make_unique<TaoKhoathi>(ExamListRequest{students, kFirstYear, firstUnit(), "KD02"});
  };
  {
    const auto list = open(people.first(2));
    list->grid().editCells(
        {{1, "mahs", "X1"}, {2, "mahs", "X2"}, {1, "Phong", "A101"}, {2, "Phong", "A101"}});
    list->DoToolBar("save");
  }
  auto list = open(people);
  list->DoToolBar("xem");
  return list;
}
QStringList numberClass() {
  const QStringList people = fourOf(kFirstYear);
  const auto list = examList(people);
  list->DoToolBar("SBD");
  return shown(list->grid(), "mahs", people);
}
/// Whoever corrects one candidate isn't asked about others.
QStringList seatOne() {
  const QStringList people = fourOf(kFirstYear);
  const auto list = examList(people);
  list->grid().editCell(1, "Phong", "A102");
  return shown(list->grid(), "Phong", people);
}
QStringList copyRoom() {
  const QStringList people = fourOf(kFirstYear);
  const auto list = examList(people);
  list->grid().editCell(1, "Phong", "A102");
  list->grid().setCurrentCell(1, "Phong");
  list->DoToolBar("copy");
  return shown(list->grid(), "Phong", people);
}

QStringList numberRound() {
  const QStringList people = fourOf(kFirstYear);
  const qint64 round = addRound();
  const QString unit = firstUnit();
  exams::placeInRoom({round, {unit}}, {{people[0], "X1"}, {people[1], "X2"}}, {"A101", 0, 1});
  db().exec("update udeHoSoSV set SBD = 'other'");  // of another round
  QL_udePhongThi window;
  pick(window, "cboKhoa", "Thi thử");
  pick(window, "cboMon", unit);
  window.DoToolBar("SBD");
  window.rooms().editCell(1, "SoGhe", "99");
  window.rooms().editCell(1, "Stt", "1");
  window.DoToolBar("TuDong");
  return stored(
      "select SBD from udeKhoaThiCT where mahs = ? and phong <> '' and maKT = " + QString::number(round),
      people);
}

QStringList copyInRetakes(const char* column, const char* first, const char* second) {
  const QStringList people = fourOf(kClass);
  const QString unit = one("select top 1 mahp from udeHocBong where Malop = ? and lanhb = 3", {kClass});
  db().exec("delete from udeMienThi");
  grades::DangKyThiLai(people, unit, grades::Repetition::Retake);
  udeDiem_ThiLai window(kNode);
  chooseIn(window, "cboHocPhan", unit);
  grid::Grid& list = window.grid();
  list.editCells({{1, column, first}, {2, column, second}});
  list.setCurrentCell(1, column);
  window.DoToolBar("copy");
  window.DoToolBar("doclai");
  return shown(list, column, people);
}
QStringList copyFee() { return copyInRetakes("lephi", "50000", "70000"); }
QStringList copyAttempt() { return copyInRetakes("solan", "2", "3"); }

/// Marks are stored as soon as they are copied.
QStringList copyMark() {
  const Taught taught;
  udeDiemNhap_QD22 sheet({.code = taught.classCode, .courseUnit = taught.unit});
  sheet.grid().editCells({{1, "KD01", "8"}, {2, "KD01", "6"}});
  sheet.grid().setCurrentCell(1, "KD01");
  fromMenu(sheet.grid(), "g_copy");
  return shown(sheet.grid(), "KD01", taught.students.first(4));
}

/// Seven points in a quiz for everybody, of whom two have got another mark since.
QStringList transferMarks() {
  static Sites sites;
  sites.renew();
  db().exec("update udeHoSoSV set luu = 0");
  db().exec("delete from udeMienThi");
  sql::Connection& site = dbTracNghiem();
  site.exec("update mdl_quiz set grade = 10");
  site.exec("update mdl_quiz_grades set grade = 7");
  const QString classCode = site.value("select max(Malop) from mdl_user").text();
  currentChoice = [=] { return TreeChoice{"lo", classCode, "Lớp"}; };
  const moodle::Course course = moodle::coursesOf(classCode.left(5))->first();
  QStringList people;
  for (const moodle::Result& result : moodle::resultsOf(moodle::quizzesOf(course.id).first().id, classCode))
    if (result.score && people.size() < 4) people += result.student.code;
  db().exec("delete from udediem" + classCode.left(5) + " where mahp = ?", {course.code});
  const QString column = online::componentOf(online::LoadMarkColumns(course.code).first().key);
  for (int i = 0; i < 2; ++i)  // the second time nobody has another one
    online::TransferQuizMarks(course.code, column, {{people[0], 9.46}, {people[1], 9.46}});

  frmAdmin_TracNghiem window;
  showUp(window);
  window.showTab("quizzes");
  window.page().DoToolBar("units");
  for (const char* list : {"frmAdmin_TracNghiem30", "frmAdmin_TracNghiem31"})
    gridOf(window, list).setCurrentCell(1, 2);
  window.showTab("results");
  chooseIn(window, "cboDiem", column);
  chooseIn(window, "cboCotChuyen", "d2");
  window.page().DoToolBar("transfer");
  const grades::UnitSheet sheet(course.code, {}, people);
  QStringList marks;
  for (const QString& student : std::as_const(people))
    marks += QString::number(sheet.stored(student, column).value_or(-1));
  return marks;
}

QStringList groupsOf(const QStringList& people, const QList<int>& terms) {
  const auto reductions = records::reductionsOf(people);
  QStringList groups;
  for (const QString& student : people)
    for (const int term : terms) groups += reductions[student][term].group;
  return groups;
}
template <From from>
QStringList copyReduction() {
  const QStringList people = fourOf(kClass);
  db().exec("delete from udemiengiam");
  QList<Edited<records::Reduction>> given{{.now = {people[0], 1, "DO02"}}, {.now = {people[1], 1, "DO04"}}};
  records::saveReductions("ql_sv", given);
  UdeListUuTien list(kNode);
  chooseIn(list, "cboHK", "1");
  list.grid().setCurrentCell(1, "DO02");
  from == From::Menu ? fromMenu(list.grid(), "g_copy") : list.DoToolBar("copy");
  list.DoToolBar("save");
  return groupsOf(people, {1});
}
/// Typed in the first term, with Return.
QStringList copyToLaterTerms() {
  const QString student = fourOf(kClass).first();
  db().exec("delete from udemiengiam");
  QList<Edited<records::Reduction>> given{{.now = {student, 2, "DO04"}}};
  records::saveReductions("ql_sv", given);
  udeCNMien dialog(student);
  dialog.show();
  dialog.grid().setFocus();
  dialog.grid().setCurrentCell(1, "mg");
  QTest::keyClicks(&dialog.grid(), "DO02");
  QTest::keyClick(&dialog.grid(), Qt::Key_Return);
  press(dialog, "Copy xuống");
  dialog.SaveData();
  return groupsOf({student}, {1, 2, 3, 4});
}

/// The plan of the first year's class, of whose units the first two have teachers and days of their exams.
/// What the heading, or the first unit, is given goes to the others.
template <From from>
QStringList planUnits(const char* column, const QStringList& given) {
  db().exec("update udeTKB set MaGV = null, ngaythi = null where Tuan is null");
  db().exec("delete from udeTKB_GV");
  db().exec("update udeHosoGV set Hoten = N'Lê An' where mahs in ('1030002', '1030003')");
  udeKehoach window({"na", kFirstYear.left(5), "Ngành"});
  grid::Grid& grid = window.grid();
  const int heading = grid.findRow(kFirstYear);
  for (int unit = 0; unit < 2; ++unit) grid.editCell(heading + 1 + unit, column, given[unit]);
  if constexpr (from == From::Window) grid.editCell(heading, column, given.last());
  grid.setCurrentCell(heading + 1, column);
  if constexpr (from == From::Menu) fromMenu(grid, "g_copy");
  QStringList planned;
  for (int row = heading + 1; row <= heading + 4; ++row)
    planned += one("select " + QString(column) + " from udeTKB where ID = ?", {grid.rowId(row)}).left(10);
  return planned;
}
template <From from>
QStringList planTeachers() {
  return planUnits<from>("magv", {"1030001", "1030002", "1030003"});
}
QStringList planExams() {
  return planUnits<From::Window>("ngaythi", {"05/01/2026", "06/01/2026", "07/01/2026"});
}

QStringList copySeats() {
  addRound();
  QL_udePhongThi window;
  pick(window, "cboKhoa", "Thi thử");
  grid::Grid& rooms = window.rooms();
  const QStringList seats{"30", "25", "0", "0"};
  for (int room = 0; room < 4; ++room) rooms.editCell(room + 1, "SoGhe", seats[room]);
  rooms.setCurrentCell(1, "SoGhe");
  fromMenu(rooms, "g_copy");
  return {rooms.text(1, "SoGhe"), rooms.text(2, "SoGhe"), rooms.text(3, "SoGhe"), rooms.text(4, "SoGhe")};
}

/// The last day on which classes enter their conduct, given to a whole faculty.
QStringList lockConduct() {
  RL_QuanlyNhapDiem window({"ko", "101", "Khoa"});
  grid::Grid& list = window.grid();
  QList<int> classes;
  for (int row = 1; row <= list.rowCount(); ++row)
    if (!list.rowKey(row).isEmpty()) classes += row;
  for (const int row : std::as_const(classes)) list.setText(row, "HK01", "");
  list.editCell(classes[0], "HK01", "05/01/2026");
  list.editCell(classes[1], "HK01", "06/01/2026");
  list.editCell(1, "HK01", "07/01/2026");
  QStringList days;
  for (const int row : classes.first(4)) days += list.text(row, "HK01");
  return days;
}

struct Tool {
  const char* name;
  QStringList (*use)();
  QStringList expected;  ///< what people have afterwards
  const char* named;     ///< who keeps something else was asked about it
};
const Tool kTools[] = {
    {"diploma numbers", numberDiplomas, {"D5", "D9", "10", "11"}, "D9"},
    {"diploma numbers, list's menu", numberDiplomasFromMenu, {"D5", "D9", "D6", "D7"}, "D9"},
    {"decisions", copyDecision, {"QD11", "QD7", "QD11", "QD11"}, "QD7"},
    {"decisions, list's menu", copyDecisionFromMenu, {"QD11", "QD7", "QD11", "QD11"}, "QD7"},
    {"days of diplomas", copyDay, {"20/11/2026", "14/08/2026", "20/11/2026", "20/11/2026"}, "14/08/2026"},
    {"marks, list's menu", copyMark, {"8.0", "6.0", "8.0", "8.0"}, "6.0"},
    {"quiz results", transferMarks, {"9.5", "9.5", "7", "7"}, "9.5"},
    {"student numbers", numberStudents, {"S01", "S02", "ABC1", "ABC2"}, "S01"},
    {"English names", translateNames, {"Anna", "Anna", "Do Anh", "Do Anh"}, "Anna"},
    {"numbers of a class's exam", numberClass, {"X1", "X2", "000001", "000002"}, "X1"},
    {"a candidate's room", seatOne, {"A102", "A101", "A102", "A102"}, ""},
    {"a room for all", copyRoom, {"A102", "A101", "A102", "A102"}, "A101"},
    {"numbers of a round", numberRound, {"X1", "X2", "000001", "000002"}, "X1"},
    {"fees of a retake", copyFee, {"50000", "70000", "50000", "50000"}, "70"},
    {"attempts of a retake", copyAttempt, {"2", "3", "2", "2"}, "3"},
    {"reductions", copyReduction<From::Window>, {"DO02", "DO04", "DO02", "DO02"}, ""},
    {"reductions, list's menu", copyReduction<From::Menu>, {"DO02", "DO04", "DO02", "DO02"}, ""},
    {"teachers of a class",
     planTeachers<From::Window>,
     {"1030001", "1030002", "1030003", "1030003"},
     "25A - "},
    {"teachers, list's menu",
     planTeachers<From::Menu>,
     {"1030001", "1030002", "1030001", "1030001"},
     "25A - "},
    {"exam days of a class",
     planExams,
     {"2026-01-05", "2026-01-06", "2026-01-07", "2026-01-07"},
     "06/01/2026"},
    {"seats of rooms, list's menu", copySeats, {"30", "25", "30", "30"}, "25"},
    {"days of conduct", lockConduct, {"05/01/2026", "06/01/2026", "07/01/2026", "07/01/2026"}, "06/01/2026"},
    {"reductions of one student", copyToLaterTerms, {"DO02", "DO04", "DO02", "DO02"}, "HK 2"},
};

}  // namespace

/// Tools that fill, number or renew something for many are started when half of the people have been served,
/// by somebody who reads no question.
class HalfServed : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    addAllCommands();
    ui::applyStyle();
  }
  void init() {
    useSmallSchool();
    gListChoice = {};
    currentChoice = [] { return kNode; };
  }

  void whatPeopleHaveStays_data() {
    QTest::addColumn<int>("tool");
    for (int i = 0; i < int(std::size(kTools)); ++i) QTest::newRow(kTools[i].name) << i;
  }
  void whatPeopleHaveStays() {
    QFETCH(int, tool);
    Return answers;
    QCOMPARE(kTools[tool].use(), kTools[tool].expected);
    QVERIFY2(answers.shown.join('\n').contains(kTools[tool].named), qPrintable(answers.shown.join('\n')));
  }

  /// Who has data of his own isn't given somebody else's.
  void ownersStayApart() {
    const auto plans = [] {
      return QStringList{one("select count(*) from udeTKB where Malop = ?", {kFirstYear}),
                         one("select count(*) from udeTKB_GV where MaGV = '1030001'")};
    };
    const QStringList before = plans();
    QVERIFY(!before.contains("0"));
    Return answers;
    currentChoice = [] { return TreeChoice{"lo", kFirstYear, "Lớp"}; };
    udeListLop classes("Danh sách lớp", "ql_loplist", {"na", kClass.left(5), "Ngành"});
    classes.grid().setCurrentCell(classes.grid().findRow(kClass), "tenlop");
    classes.DoToolBar("chuyen");
    QVERIFY2(answers.shown.last().contains("kế hoạch giảng dạy ("), qPrintable(answers.shown.last()));

    udeListHosoGV staff({"ko", "103", "Khoa"});
    staff.grid().setCurrentCell(staff.grid().findRow("1030002"), "Hoten");
    answers.give("1030001");
    staff.DoToolBar("chuyenma");
    QVERIFY2(answers.shown.last().contains("kế hoạch giảng dạy ("), qPrintable(answers.shown.last()));
    QCOMPARE(plans(), before);
  }
};

QTEST_MAIN(HalfServed)
#include "tst_halfserved.moc"
