#include <QCheckBox>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "data/school/school.h"
#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "system/clock.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/pages.h"
#include "tests/support/pressing.h"
#include "tests/support/rowfinding.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/base/childwindow.h"
#include "windows/grades/formulaeditor.h"
#include "windows/printing/reportpreview.h"
#include "windows/shared/pickers/courseunitpicker.h"
#include "windows/shell/accounts/rightseditor.h"
#include "windows/shell/main/mainwindow.h"
#include "windows/shell/start/login.h"

namespace {

// A course of one year, with a unit in each term and one graduation subject.
const QString kSchool = "Trường Cao đẳng Đồi Thông";
const QString kFaculty = "101", kMajor = "10101", kIntake = "2010125A21", kClass = "1010125A21";
const QString kClerk = "1010001", kTeacher = "1010002";
const QString kNetworks = "1010001", kDatabases = "1010002", kFormula = "KC04";
const QString kAn = kClass + "01", kBinh = kClass + "02", kChi = kClass + "03";
const QStringList kFacultyNode{"ro1", "ko" + kFaculty},
    kMajorNode = kFacultyNode + QStringList{"ng" + kMajor};
const QDate kFirstLesson(2025, 9, 8);

// Lê Văn An's figures, reckoned by hand.
constexpr double kNetworksMark = 7;   // 0.3 x 7 + 0.7 x 7, at his second sitting
constexpr double kDatabasesMark = 8;  // 0.4 x 8 + 0.6 x 8
const QString kAverage = "7.40";      // (3 x 7 + 2 x 8) / 5
const QString kFinalMark = "7.67";    // (3 x 7 + 2 x 8 + 4 x 8) / 9, with the graduation subject
const QString kRank = "Khá", kConduct = "82";
const QString kCourseFigures = QStringList{kAverage, kConduct, kFinalMark, kRank}.join('|');

using Cells = QList<std::pair<const char*, QString>>;

/// What the story cannot go on without.
template <class Part>
Part& partOf(QWidget& window, const QString& name = {}) {
  if (auto* part = window.findChild<Part*>(name)) return *part;
  throw std::runtime_error(std::string("no ") + Part::staticMetaObject.className() + ' ' +
                           name.toStdString());
}

grid::Grid& listOf(QWidget& window, const char* name = "Grid") { return partOf<grid::Grid>(window, name); }

void type(grid::Grid& list, int row, const Cells& cells) {
  for (const auto& [column, text] : cells) QVERIFY2(list.editCell(row, column, text), column);
}

/// The cells of a row in the columns that `keys` names, with "|" between them.
QString cells(const grid::Grid& list, const QString& row, const QString& keys) {
  QStringList texts;
  for (const QString& key : keys.split(' ')) texts += list.text(list.findRow(row), key);
  return texts.join('|');
}

void choose(ui::ComboList& list, const QString& key) {
  QVERIFY2(list.selectKey(key), qPrintable(key));
  emit list.chosen(list.current());
}

void save(ChildWindow& window, const char* tool = "save") {
  window.DoToolBar(tool);
  QVERIFY(!window.hasChanges());
}

}  // namespace

/// A new school's first year, through the real windows and by those whose work it is. Each chapter stands on
/// what the ones before it stored; only lessons and fees, which no window writes, are put in by hand.
class SchoolYear : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase();
  void unitsStaffAndAccounts();
  void majorWithFormulaAndCurriculum();
  void applicantsBecomeAClass();
  void planWithTeachers();
  void attendance();
  void examByAnonymisationCode();
  void retake();
  void conduct();
  void secondTermAndGraduationExam();
  void transcript();
  void graduation();
  void diploma();
  void statistics();
  void theRefusedApplicantIsDeleted();
  void cleanup();
  void cleanupTestCase() { QVERIFY(main_->close()); }

 private:
  void workAs(const QString& account);
  QWidget& give(const QString& command, const TreeChoice& choice);
  ChildWindow& open(const QString& command) {
    return dynamic_cast<ChildWindow&>(give(command, main_->choice()));
  }
  ChildWindow& openSheet(const QString& unit);
  void addMajor();
  void addClass(const QString& command, const QString& name);
  void planTerm(const QString& term, const QString& unit, const QString& begins, const QString& ends);
  report::Document previewed();

  QTemporaryDir folder_;
  Answers answers_;
  std::unique_ptr<udeMain> main_;
  QHash<QString, QString> passwords_{{"ADMIN", "một hai ba"}};
};

/// Starts the program anew for this person.
void SchoolYear::workAs(const QString& account) {
  if (main_) QVERIFY(main_->close());
  main_.reset();
  shell::logIn(account, passwords_.value(account));
  main_ = std::make_unique<udeMain>();
  main_->resize(1366, 768);
  main_->show();
  QVERIFY(main_->begin());
}

/// The window that a command opens, among the others or above them.
QWidget& SchoolYear::give(const QString& command, const TreeChoice& choice) {
  runCommand(command, choice);
  QWidget* front = main_->area().current();
  return front && front->objectName() == command ? *front : partOf<QWidget>(*main_, command);
}

ChildWindow& SchoolYear::openSheet(const QString& unit) {
  FindTreeNode(kClass);
  TreeChoice choice = main_->choice();
  choice.courseUnit = unit;
  return dynamic_cast<ChildWindow&>(give("ql_ndiem", choice));
}

report::Document SchoolYear::previewed() {
  const report::Document document = partOf<udeRptPrev>(*main_).document();
  pages::grab(document, QString("year-paper-") + QTest::currentTestFunction());
  return document;
}

/// Every chapter leaves its windows as a clerk does, with nothing unsaved.
void SchoolYear::cleanup() {
  grab(*main_, QString("year-") + QTest::currentTestFunction());
  for (QWidget* window : main_->area().windows()) QVERIFY(main_->area().close(window));
  for (QWidget* window : main_->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
    if (window->isWindow()) QVERIFY(window->close());
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

void SchoolYear::initTestCase() {
  QStandardPaths::setTestModeEnabled(true);
  ui::applyStyle();
  sys::setAppFolder(folder_.path());
  sys::setToday(QDate(2025, 8, 18));
  gSqlLogin = {.server = sql::kEmbeddedServer, .database = folder_.filePath("school.db")};
  sql::Connection::createFile(gSqlLogin.database);
  school::createEmpty(db());
  school::setPassword(db(), "ADMIN", passwords_["ADMIN"]);
  addAllCommands();
  workAs("ADMIN");
}

void SchoolYear::unitsStaffAndAccounts() {
  answers_.giveDialog([](QDialog& options) {
    partOf<QLineEdit>(options, "DonVi").setText(kSchool);
    press(options, "Lưu");
    return true;
  });
  runCommand("sys_option", {});

  ChildWindow& units = open("ql_tcdt");
  for (const auto& [code, name] : Cells{{"101", "Khoa Tin học"}, {"201", "Tuyển sinh Tin học"}})
    type(listOf(units), listOf(units).addRow(),
         {{"madv", code}, {"tendv", name}, {"isdaotao", "Khoa đào tạo"}});
  save(units);
  ChildWindow& rooms = open("sys_phong");
  rooms.DoToolBar("addrow");
  type(listOf(rooms), listOf(rooms).rowCount(),
       {{"ViTri", "Khu A"},
        {"loaiPhong", "Phòng máy tính"},
        {"phong", "A101"},
        {"sochohoc", "40"},
        {"sochothi", "20"}});
  save(rooms);

  QVERIFY(main_->tree().selectPath(kFacultyNode));
  ChildWindow& staff = open("ql_canbo");
  for (const char* name : {"Đỗ Thị Hoa", "Phạm Văn Minh"}) {
    staff.DoToolBar("new");
    type(listOf(staff), listOf(staff).rowCount(), {{"Hoten", name}});
  }
  save(staff);

  ChildWindow& accounts = open("sys_user");
  accounts.DoToolBar("init");
  answers_.giveDialog([this](QDialog& dialog) {
    const grid::Grid& made = *dialog.findChild<grid::Grid*>();
    for (int row = 1; row <= made.rowCount(); ++row)
      passwords_.insert(made.text(row, "account"), made.text(row, "password"));
    return true;
  });
  save(accounts);
  QVERIFY(passwords_.contains(kClerk) && passwords_.contains(kTeacher));

  // The clerk gets everything in the whole school, the teacher his own teaching.
  for (const auto& [person, scope] : {std::pair(kClerk, "9999"), std::pair(kTeacher, "8888")}) {
    listOf(accounts).setCurrentCell(listOf(accounts).findRow(person), "account");
    accounts.DoToolBar("sysaccount");
    auto& rights = partOf<sysRights>(accounts);
    choose(rights.scopes(), scope);
    press(rights, "Chọn tất");
    press(rights, "Lưu");
    press(rights, "Xong");
  }

  // The fields of the records have rights of their own.
  ChildWindow& fields = open("sys_format");
  press(fields, "Quyền cập nhật");
  choose(partOf<ui::ComboList>(fields), kClerk);
  type(listOf(fields), 1, {{"ViewList", "1"}, {"Tuyensinh", "1"}});
  save(fields);
  workAs(kClerk);
}

/// In the unit that is chosen.
void SchoolYear::addMajor() {
  ChildWindow& majors = open("ql_khung");
  majors.DoToolBar("new");
  type(listOf(majors), listOf(majors).currentRow(), {{"tennganh", "Quản trị mạng"}, {"sohk", "2"}});
  save(majors);
}

void SchoolYear::majorWithFormulaAndCurriculum() {
  auto& names = dynamic_cast<ChildWindow&>(give("ql_tieuthuc", {"tt", "KC", {}}));
  type(listOf(names), listOf(names).addRow(), {{"ten", "Thi 70%"}});
  save(names);
  auto& formula = dynamic_cast<udeHocPhanDiem&>(open("sys_diem"));
  choose(formula.formulas(), kFormula);
  const QString first = "[KD98]*0.3+[KD01]*0.7", second = "[KD98]*0.3+[KD02]*0.7";
  for (const auto& [component, text] :
       Cells{{"KD98", ""}, {"KD01", ""}, {"KD99", first}, {"KD02", ""}, {"KD97", second}, {"KD10", first}}) {
    choose(formula.components(), component);
    if (!text.isEmpty()) type(formula.rows(), formula.rows().rowCount(), {{"ct", text}});
  }
  save(formula);

  QVERIFY(main_->tree().selectPath(kFacultyNode));
  ChildWindow& units = open("ql_hocphan");
  grid::Grid& list = listOf(units);
  type(list, list.addRow(),
       {{"MaHP", kNetworks},
        {"TenHP", "Mạng máy tính"},
        {"Heso", "3"},
        {"LyThuyet", "45"},
        {"MaCongThuc", "Thi 70%"}});
  type(list, list.addRow(),
       {{"MaHP", kDatabases},
        {"TenHP", "Cơ sở dữ liệu"},
        {"Heso", "2"},
        {"LyThuyet", "30"},
        {"MaCongThuc", "Học phần: kiểm tra 40%, thi 60%"}});
  units.DoToolBar("tinh");
  save(units, "savehp");

  addMajor();
  QVERIFY(main_->tree().selectPath(kMajorNode));
  ChildWindow& curriculum = open("ql_nganh");
  curriculum.DoToolBar("chon");
  auto& picker = partOf<udeNganhSel>(*main_);
  choose(picker.faculties(), kFaculty);
  for (const auto& [unit, term] : {std::pair(kNetworks, 1), std::pair(kDatabases, 2)}) {
    picker.grid().setCurrentCell(picker.grid().findRow(unit), 2);
    QVERIFY(picker.terms().selectNumber(term));
    picker.confirm();
  }
  picker.close();
  grid::Grid& lines = listOf(curriculum);
  lines.setCurrentCell(lines.findRow("x"), 2);
  curriculum.DoToolBar("newthi");
  type(lines, rowWith(lines, "MaHP", "1"), {{"TenHP", "Lý thuyết nghề"}, {"VietTat", "LTN"}, {"Heso", "4"}});
  save(curriculum);
}

/// A full-time college class or applicant group, in the major that is chosen.
void SchoolYear::addClass(const QString& command, const QString& name) {
  ChildWindow& classes = open(command);
  const auto choices = classes.findChildren<ui::ComboList*>();
  QVERIFY(choices[1]->selectNumber(2) && choices[2]->selectNumber(1));
  partOf<QLineEdit>(classes).setText("A");
  classes.DoToolBar("new");
  type(listOf(classes), listOf(classes).currentRow(), {{"tenlop", name}});
  save(classes);
}

void SchoolYear::applicantsBecomeAClass() {
  addClass("ql_loplist", "QTM 25A");
  main_->left().showAdmissions(true);
  ui::Tree& admissions = main_->left().tree(lookups::OrganisationTree::What::ApplicantGroups);
  QVERIFY(admissions.selectPath({"ro2", "ko201"}));
  addMajor();
  QVERIFY(admissions.selectPath({"ro2", "ko201", "ng20101"}));
  addClass("ql_loplistxt", "Tuyển sinh 2025");

  FindTreeNode(kIntake);
  ChildWindow& applicants = open("xt_hs");
  for (const char* name : {"Lê Văn An", "Trần Thị Bình", "Võ Minh Chi", "Hà Văn Dũng"}) {
    applicants.DoToolBar("new");
    type(listOf(applicants), listOf(applicants).rowCount(), {{"Hoten", name}, {"ngaySinh", "15/10/2007"}});
  }
  save(applicants);
  db().exec("insert into udeChiTietHP (mahs, Khoan, Thu, sotien) values (?, 'T901', 1, 30000)",
            {kIntake + "01"});

  ChildWindow& selection = open("xt_xt");
  for (QCheckBox* whoIsShown : selection.findChildren<QCheckBox*>()) whoIsShown->setChecked(true);
  grid::Grid& scores = listOf(selection);
  for (int row = 1; const char* score : {"18", "21", "16", "9"}) type(scores, row++, {{"DIEM1", score}});
  chooseIn(selection, "cboDK", ">=");
  partOf<QLineEdit>(selection, "txtDiem").setText("15");
  press(selection, "Lọc hồ sơ");
  selection.DoToolBar("ttuyen");
  save(selection);
  selection.DoToolBar("clipselall");
  FindTreeNode(kClass);
  answers_.give(true);
  answers_.give(true);
  selection.DoToolBar("xeplop");
  QCOMPARE(answers_.shown.last(), "3 hồ sơ được chuyển vào lớp mới");

  const grid::Grid& students = listOf(open("ql_sv"));
  QCOMPARE(students.rowCount(), 3);
  QCOMPARE(cells(students, kAn, "Hoten ngaySinh"), "Lê Văn An|15/10/2007");
  QCOMPARE(db().value("select mahs from udeChiTietHP").text(), kAn);
}

void SchoolYear::planTerm(const QString& term, const QString& unit, const QString& begins,
                          const QString& ends) {
  ChildWindow& builder = open("kh_lap");
  chooseIn(builder, "cboNam", "2025");
  chooseIn(builder, "cboHK", term);
  press(builder, "Tự động tạo kế hoạch theo Khung chương trình");
  answers_.give(true);
  builder.DoToolBar("new");
  type(listOf(builder), listOf(builder).currentRow(), {{"ngay", begins}, {"ngay1", ends}});
  save(builder);
  builder.DoToolBar("close");
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

  sys::setToday(QDate::fromString(begins, "dd/MM/yyyy"));
  QVERIFY(main_->tree().selectPath(kFacultyNode));
  grid::Grid& plan = listOf(open("ql_gd"));
  QVERIFY(plan.chooseItem(plan.findRow(unit), "magv", {.text = "Phạm Văn Minh", .key = kTeacher}));
}

void SchoolYear::planWithTeachers() {
  planTerm("1", kNetworks, "01/09/2025", "18/01/2026");
  FindTreeNode(kClass);
  const grid::Grid& studied = listOf(open("ql_kh"));
  QVERIFY(studied.isChecked(studied.findRow(kNetworks), "L1"));

  db().exec("insert into udeTKB (idcode, Tuan, Malop, mahp, MaGV) values ('20251', 2, ?, ?, ?)",
            {kClass, kNetworks, kTeacher});
  db().exec(
      "insert into udeTKBCT (TkbID, Thu, NgayHoc, Tiet1, Tiet2, Ca, MaGV) select ID, 2, ?, 1, 3, 1, MaGV "
      "from udeTKB where Tuan = 2",
      {kFirstLesson});
}

void SchoolYear::attendance() {
  sys::setToday(kFirstLesson);
  workAs(kTeacher);
  FindTreeNode(kClass);
  ChildWindow& roll = open("ql_dd");
  chooseIn(roll, "cboHocPhan", kNetworks);
  grid::Grid& list = listOf(roll);
  const QString day = "N08/09/2025";
  QCoreApplication::processEvents();
  for (const int row : {1, list.findRow(kAn)}) {  // the day's head, then who is missing
    list.setCurrentCell(row, day);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.cellRect(row, day).center());
  }
  QCOMPARE(cells(list, kAn, day), "3K");

  grid::Grid& sheet = listOf(openSheet(kNetworks));
  for (const QString& student : {kAn, kBinh, kChi}) type(sheet, sheet.findRow(student), {{"KD98", "7"}});
  QCOMPARE(cells(sheet, kAn, "vLT DK"), "3|Đủ điều kiện dự thi");
}

void SchoolYear::examByAnonymisationCode() {
  sys::setToday(QDate(2026, 1, 5));
  workAs(kClerk);
  FindTreeNode(kClass);
  ChildWindow& seating = open("ql_thi");
  const auto editRound = [&](const std::function<void(ChildWindow&)>& edit) {
    seating.DoToolBar("new");
    auto& editor = partOf<ChildWindow>(seating);
    edit(editor);
    save(editor);
    editor.close();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  };
  editRound([](ChildWindow& editor) {
    partOf<QLineEdit>(editor, "txtTen").setText("Thi học kỳ 1");
    partOf<ui::ComboList>(editor).setTickedKeys({kMajor});
    editor.DoToolBar("themlop");
  });
  chooseIn(seating, "cboKhoa", "Thi học kỳ 1");
  chooseIn(seating, "cboMon", kNetworks);
  seating.DoToolBar("refresh");
  seating.DoToolBar("SBD");
  type(listOf(seating, "Grid3"), 1, {{"Stt", "1"}});
  answers_.give(true);
  seating.DoToolBar("TuDong");
  grid::Grid& candidates = listOf(seating, "Grid2");
  candidates.select({1, 1, 3, 1});
  answers_.give("1");
  seating.DoToolBar("tui");
  press(seating, "Theo túi");
  seating.DoToolBar("phach");
  QCOMPARE(candidates.rowCount(), 3);
  const QString codeOfAn = candidates.text(rowWith(candidates, "hoten", "Lê Văn An"), "SoPhach");
  editRound([](ChildWindow& editor) {
    listOf(editor).setCurrentCell(1, "ten");
    press(editor, "Đã tổ chức thi và ghi phách");
  });

  ChildWindow& marking = open("ql_nd");
  for (const char* option : {"optPhach", "optTui"}) partOf<QAbstractButton>(marking, option).click();
  chooseIn(marking, "cboKhoa", "Thi học kỳ 1");
  grid::Grid& papers = listOf(marking);
  QVERIFY(papers.rowCount() == 3 && !papers.column("hoten"));
  for (int row = 1; row <= 3; ++row)
    type(papers, row, {{"KD01", papers.text(row, 2) == codeOfAn ? "2" : "9"}});

  const grid::Grid& sheet = listOf(openSheet(kNetworks));
  QCOMPARE(cells(sheet, kAn, "KD01 KD10 kq"), "2.0|3.5|Thi lại");
  QCOMPARE(cells(sheet, kBinh, "KD01 KD10"), "9.0|8.4");
}

void SchoolYear::retake() {
  ChildWindow& sheet = openSheet(kNetworks);
  grid::Grid& marks = listOf(sheet);
  answers_.give(true);
  sheet.DoToolBar("kxthilai");

  ChildWindow& retakes = open("ql_tl");
  chooseIn(retakes, "cboHocPhan", kNetworks);
  QVERIFY(listOf(retakes).findRow(kAn) && !listOf(retakes).findRow(kBinh));

  type(marks, marks.findRow(kAn), {{"KD02", "7"}});
  QCOMPARE(cells(marks, kAn, "KD99"), "3.5");
  QCOMPARE(marks.number(marks.findRow(kAn), "KD10"), kNetworksMark);
}

void SchoolYear::conduct() {
  FindTreeNode(kClass);
  ChildWindow& entry = open("ql_rl");
  grid::Grid& points = listOf(entry);
  for (const char* term : {"1", "2"}) {
    chooseIn(entry, "cboKy", term);
    for (const QString& student : {kAn, kBinh, kChi})
      type(points, points.findRow(student),
           {{"D1", "25"}, {"D2", "25"}, {"D3", "15"}, {"D4", "15"}, {"TDKT", "2"}});
  }
  QCOMPARE(cells(points, kAn, "TC XL"), kConduct + "|Tốt");
  QCOMPARE(cells(listOf(open("ql_thrl")), kAn, "NA1 XL1"), kConduct + "|Tốt");
}

/// Chi fails the graduation exam.
void SchoolYear::secondTermAndGraduationExam() {
  planTerm("2", kDatabases, "02/02/2026", "21/06/2026");
  sys::setToday(QDate(2026, 6, 15));
  workAs(kTeacher);
  grid::Grid& sheet = listOf(openSheet(kDatabases));
  for (const QString& student : {kAn, kBinh, kChi})
    type(sheet, sheet.findRow(student), {{"KD98", "8"}, {"KD01", "8"}});
  QCOMPARE(sheet.number(sheet.findRow(kAn), "KD10"), kDatabasesMark);

  sys::setToday(QDate(2026, 7, 6));
  workAs(kClerk);
  grid::Grid& finals = listOf(openSheet("TN"));
  for (int row = 1; const char* mark : {"8", "9", "3"}) type(finals, row++, {{"TN1", mark}});
}

void SchoolYear::transcript() {
  ChildWindow& window = open("ql_bdiem");
  for (const char* period : {"Học kỳ 1", "Năm thứ 1", "Toàn khóa học"}) {
    chooseIn(window, "cboHK", period);
    window.DoToolBar("load");
    save(window, "luu");
  }
  const grid::Grid& list = listOf(window);
  QCOMPARE(cells(list, kAn, kNetworks).toDouble(), kNetworksMark);
  QCOMPARE(cells(list, kAn, kDatabases).toDouble(), kDatabasesMark);
  QCOMPARE(cells(list, kAn, "DTB diemrl diemTK XloaiTK"), kCourseFigures);
  QCOMPARE(cells(list, kAn, "ketqua") + '|' + cells(list, kChi, "ketqua"), "Đạt|Không đạt");

  press(give("rep_rpt", {.students = {kAn}, .print = "dsToanKhoa"}), "Xem trang in");
  const report::Document paper = previewed();
  QVERIFY(pages::texts(paper).join(' ').contains(kSchool, Qt::CaseInsensitive));
  QCOMPARE(pages::beside(paper, "Mạng máy tính", 2).value(1).toDouble(), kNetworksMark);
  QCOMPARE(pages::beside(paper, "Cơ sở dữ liệu", 2).value(1).toDouble(), kDatabasesMark);
  QCOMPARE(pages::beside(paper, "- Điểm rèn luyện") +
               pages::beside(paper, "- Điểm trung bình chung toàn khóa") +
               pages::beside(paper, "- Xếp hạng tốt nghiệp"),
           QStringList({kConduct, kFinalMark, kRank}));
  QCOMPARE(pages::faults(paper), QStringList());
}

void SchoolYear::graduation() {
  ChildWindow& window = open("ql_tot");
  window.DoToolBar("loc");
  QCOMPARE(cells(listOf(window), kAn, "TKTB RenLuyen diemTBCTK XloaiTK"), kCourseFigures);
  QCOMPARE(cells(listOf(window), kChi, "XloaiTK"), "Không đạt");
  window.DoToolBar("luu");
  partOf<QAbstractButton>(window, "bmButton4").click();
}

void SchoolYear::diploma() {
  ChildWindow& window = open("tn_ds");
  window.DoToolBar("doc");
  grid::Grid& list = listOf(window);
  QCOMPARE(cells(list, kAn, "diemTN Xeploai"), kFinalMark + '|' + kRank);
  type(list, list.findRow(kAn),
       {{"SoHieu", "CD0001"}, {"SovaoSo", "1"}, {"SoQD", "15"}, {"ngayCap", "20/07/2026"}});
  save(window, "luu");
  list.setCurrentCell(list.findRow(kAn), "SoHieu");
  window.DoToolBar("clipsel");
  window.DoToolBar("in");
  auto& designer = partOf<ChildWindow>(*main_, "tn_in");
  answers_.give("Bằng cao đẳng");
  designer.DoToolBar("them");
  designer.DoToolBar("in");
  const QString paper = pages::texts(previewed()).join('|');
  for (const QString& text : QStringList{"Lê Văn An", "CD0001", kRank})
    QVERIFY2(paper.contains(text, Qt::CaseInsensitive), qPrintable(text));
  QVERIFY2(!paper.contains("..."), "the school has named no place, and the line for the date is none");
}

void SchoolYear::statistics() {
  ChildWindow& standing = open("rep_kg");
  standing.DoToolBar("lop");
  chooseIn(standing, "cboHK", "Năm thứ 1");
  answers_.give(true);
  answers_.give(true);
  standing.DoToolBar("CN");
  standing.DoToolBar("load");
  QCOMPARE(cells(listOf(standing), kAn, "diem loaiHT"), kAverage + '|' + kRank);

  ChildWindow& counts = open("rep_KhaGioi");
  counts.DoToolBar("lop");
  chooseIn(counts, "cboHK", "Tốt nghiệp");
  counts.DoToolBar("load");
  QCOMPARE(cells(listOf(counts), kClass, "Sl HA02SL HA03SL DATSL"), "3|1|1|2");
  // Dũng, who was not admitted, is nobody's student.
  QCOMPARE(listOf(counts).text(listOf(counts).rowCount(), "Sl"), "3");
  ChildWindow& promoted = open("rep_LenLop");
  promoted.DoToolBar("load");
  QCOMPARE(listOf(promoted).text(listOf(promoted).rowCount(), "Sl"), "3");
}

void SchoolYear::theRefusedApplicantIsDeleted() {
  FindTreeNode(kIntake);
  ChildWindow& applicants = open("xt_hs");
  listOf(applicants).setCurrentCell(1, "Hoten");
  answers_.give(true);
  applicants.DoToolBar("del");
  QCOMPARE(db().value("select count(*) from udeHoSoSV").integer(), 3);
  QCOMPARE(db().value("select NoiDung from udeGiamSat where NoiDung like 'Xoa Mahs%'").text(),
           "Xoa Mahs: " + kIntake + "04");
}

QTEST_MAIN(SchoolYear)
#include "tst_schoolyear.moc"
