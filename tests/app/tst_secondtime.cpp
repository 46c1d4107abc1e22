#include <QPushButton>
#include <QRadioButton>
#include <QtTest>

#include "app/subsystems.h"
#include "report/preview.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/exams/printoptions.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/retakes.h"
#include "tests/app/onestudent.h"
#include "tests/marksheet/taught.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/reopenedclass.h"
#include "tests/support/schoolrows.h"
#include "tests/support/smallschool.h"
#include "widgets/datebox.h"
#include "widgets/style.h"
#include "windows/attendance/conduct/conductentry.h"
#include "windows/catalog/classstudyplan.h"
#include "windows/exams/register/retakewindow.h"
#include "windows/exams/roommarksheet.h"
#include "windows/graduation/recognitionwindow.h"
#include "windows/plans/planeditor.h"
#include "windows/records/groupmove.h"
#include "windows/records/studentlist.h"
#include "windows/shared/exams/listbuilder.h"
#include "windows/transcripts/marktranscript.h"

namespace {

/// What an office does again, or takes back, in the real windows.
struct History {
  const char* name;
  std::function<void(Answers&)> first, again;
  /// What the second time changes, as `SchoolRows::tablesOf` tells it: nothing where all is taken back.
  QString changes;
};

const QString kClass = "1010124A21", kNextClass = "1010125A21", kOtherMajor = "1010224A23";

/// The student who has this number moves into a class.
void moveInto(const QString& classCode, const QString& number, Answers& answers) {
  gClipSV = {one("select mahs from udeHoSoSV where masv = ?", {number})};
  for (const bool yes : {true, true}) answers.give(yes);
  udeListHosoSV({"lo", classCode}).DoToolBar("clipmove");
}

/// The first year's results are saved as the transcript shows them.
void saveResults() {
  udeBangDiemToanKhoa transcript(kClass);
  chooseIn(transcript, "cboHK", "Năm thứ 1");
  transcript.DoToolBar("load");
  transcript.DoToolBar("luu");
}

/// The first student of the class is warned in its first term, or no more.
void discipline(const char* form, const char* reason) {
  RL_NhapDiem conduct({"lo", kClass});
  chooseIn(conduct, "CboNam", "2024");
  conduct.grid().editCell(1, "MKL", form);
  conduct.grid().editCell(1, "GCKL", reason);
}

/// Registers somebody to sit his class's exam again, and gives him a seat.
void seatForRetake(const QString& student, const QString& unit) {
  grades::DangKyThiLai({student}, unit, grades::Repetition::Retake);
  udeDiem_ThiLai retakes({.kind = "lo", .code = kNextClass});
  chooseIn(retakes, "cboHocPhan", unit);
  retakes.grid().setCurrentCell(1, "KD02");
  retakes.DoToolBar("xepphong");
  auto* list = retakes.findChild<TaoKhoathi*>();
  list->grid().editCell(1, "Phong", "A101");
  list->DoToolBar("save");
}

/// In the class's plan.
void tickTerm(const QString& unit, const char* term) {
  udeHocBong window({"lo", kClass});
  window.plan().editCell(window.plan().findRow(unit), term, "1");
  window.DoToolBar("save");
}

/// Saves the graduates of a class. The first one gets the rank that is typed, if any.
void recogniseGraduates(const QString& classCode, const QString& typed = {}) {
  TN_udeCongNhanTN window({"lo", classCode});
  if (!typed.isEmpty()) window.grid().editCell(1, "XloaiTK", typed);
  window.DoToolBar("luu");
  window.findChild<QPushButton*>("bmButton4")->click();
}

const History kHistories[] = {
    {"a student is moved into the next cohort and back", [](Answers&) {},
     [](Answers& answers) {
       for (const QString& classCode : {kNextClass, kClass}) moveInto(classCode, "2401010003", answers);
     },
     // He stands at the end of the list, and the next cohort keeps the columns of his tests.
     "udeHoSoSV +udediem10101"},
    {"somebody is disciplined and forgiven, and the results are saved each time",
     [](Answers&) {
       db().exec("delete from udeLockRL");
       saveResults();
     },
     [](Answers& answers) {
       discipline("Cảnh cáo", "Đánh nhau");
       saveResults();
       answers.give(true);
       discipline("", "");
       saveResults();
     },
     ""},
    {"the next retake of a class is listed",
     [](Answers&) {
       const Taught taught;
       const grades::MarkEntry entry{grades::kMarkSheetCommand, taught.unit, taught.classCode};
       for (const QString& student : taught.students.first(2))
         grades::storeMarks(entry, {{student, "KD98", 6}, {student, "KD01", 2}});
       seatForRetake(taught.students[0], taught.unit);
       grades::storeMarks(entry, {{taught.students[0], "KD02", 8}});
     },
     [](Answers& answers) {
       answers.give(true);  // it is another exam
       seatForRetake(grades::studentsOf(kNextClass)[1],
                     one("select top 1 mahp from udeKhoaThi order by ID desc"));
     },
     "+udeKhoaThi +udeKhoaThiCT +udeMienThi"},
    {"a curriculum that has changed behind a class is taken over, and a unit ticked in a wrong term and back",
     [](Answers& answers) {
       db().execMany("insert into udeNganh_HocPhan (manganh, mahp, HocKy, stt) values ('10101', ?, ?, 99)",
                     {{"1020001", 1}, {"1020002", 5}});
       answers.give(true);  // into the school's plan
       tickTerm("1020002", "L5");
       db().exec("update udeTKB set tgThi = '7h30' where Malop = ? and mahp = '1020002'", {kClass});
     },
     [](Answers& answers) {
       udeHocBong plan({"lo", kClass});
       plan.DoToolBar("chuyen");
       plan.DoToolBar("save");
       answers.give(false);  // the exam would lose its hour
       tickTerm("1020002", "L6");
       answers.give(true);
       tickTerm("1020002", "L5");
     },
     ""},
    {"a student is moved into another major by mistake", [](Answers&) {},
     [](Answers& answers) {
       const QString student = kClass + "05";
       moveInto(kOtherMajor, one("select masv from udeHoSoSV where mahs = ?", {student}), answers);
       udeListHosoSV list({"lo", kOtherMajor});
       list.grid().setCurrentCell(
           list.grid().findRow(one("select max(mahs) from udeHoSoSV where mahs like ?", {kOtherMajor + '%'})),
           "Hoten");
       answers.give(true);
       list.DoToolBar("del");
       answers.give(true);
       ChuyenNhom dialog({.students = {student}});
       dialog.findChild<ui::ComboList*>()->selectKey("DTH");
       dialog.accept();
     },
     // He has been in the archive, and the other class keeps the columns of his tests.
     "udeHoSoSV +udediem10102"},
    {"the next round of a class in which the council refused somebody",
     [](Answers&) {
       const QString code = reopenedClass("33");
       makeUsual(code + "01");
       recogniseGraduates(code, "Không đạt");
     },
     [](Answers& answers) {
       answers.give(false);
       recogniseGraduates(one("select left(mahs, 10) from udeVanBang where nhaptay = 'xeploai'"));
     },
     ""},
    {"a teacher who has part of the hours is deleted and chosen again",
     [](Answers&) { db().exec("update udeTKB_GV set LT = 5"); },
     [](Answers& answers) {
       udeKehoach window({"lo", kClass});
       grid::Grid& plan = window.grid();
       const ui::ComboItem teacher{.text = plan.text(1, "magv"), .key = plan.code(1, "magv")};
       answers.give(false);
       plan.editCell(1, "magv", "");
       plan.chooseItem(1, "magv", teacher);
     },
     ""},
};

/// A user who presses Return in every box, or chooses "Có".
struct Hurried : Answers {
  explicit Hurried(bool agrees) : agrees(agrees) {}
  bool question(const QString&, const QString&) override { return true; }
  bool loss(const QString&, const QString&) override { return agrees; }
  const bool agrees;
};

/// Opens a major's list of retakes, gives who has no room yet one, and prints the codes.
QStringList printedCodes(const QString& major, const QString& unit) {
  QStringList printed;
  const QScopedValueRollback<decltype(ShowChildForm)> shown(ShowChildForm, [&](QWidget* preview) {
    printed = pages::texts(static_cast<report::Preview&>(*preview).document());
    delete preview;
  });
  udeDiem_ThiLai retakes({.kind = "ng", .code = major});
  chooseIn(retakes, "cboHocPhan", unit);
  retakes.grid().setCurrentCell(1, "KD02");
  retakes.DoToolBar("xepphong");
  auto* list = retakes.findChild<TaoKhoathi*>();
  if (list->grid().text(1, "Phong").isEmpty()) list->grid().editCell(1, "Phong", "A101");
  list->findChild<ui::DateBox*>()->setDate(kSmallSchoolDay.addDays(-1));
  list->DoToolBar("save");
  list->DoToolBar("inphach");
  return printed;
}

}  // namespace

/// The second time is a new one: it changes nothing that the first one settled, and what is taken back leaves
/// the school as it was.
class SecondTime : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() {
    ui::applyStyle();
    addAllCommands();
  }

  void changesOnlyWhatIsNew_data() {
    QTest::addColumn<int>("history");
    for (int i = 0; i < int(std::size(kHistories)); ++i) QTest::newRow(kHistories[i].name) << i;
  }
  void changesOnlyWhatIsNew() {
    QFETCH(int, history);
    const auto& [name, first, again, changes] = kHistories[history];
    useSmallSchool();
    Answers answers;
    first(answers);
    const SchoolRows before;
    again(answers);
    const QStringList found = before.changes();
    QVERIFY2(SchoolRows::tablesOf(found) == changes, qPrintable('\n' + found.join('\n').left(3000)));
  }

  void everyPaperReachesItsStudent_data() {
    QTest::addColumn<bool>("agrees");
    QTest::newRow("Return") << false;
    QTest::newRow("Có") << true;
  }
  /// Codes are printed once more when half of the papers are marked.
  void everyPaperReachesItsStudent() {
    QFETCH(bool, agrees);
    useSmallSchool();
    Hurried answers(agrees);
    exams::saveCodeOptions({.random = true, .block = 1});
    const Taught taught;
    const QStringList students = taught.students.first(4);
    for (const QString& student : students)
      grades::storeMarks({grades::kMarkSheetCommand, taught.unit, taught.classCode},
                         {{student, "KD98", 6}, {student, "KD01", 2}});
    grades::DangKyThiLai(students, taught.unit, grades::Repetition::Retake);
    const QString major = taught.classCode.left(5);
    printedCodes(major, taught.unit);
    QMap<int, QString> papers;
    for (const exams::Candidate& one :
         exams::candidatesOf(one("select max(ID) from udeKhoaThi").toInt(), taught.unit))
      papers.insert(one.code, one.student);
    QStringList waiting;  // codes
    for (const int code : papers.keys()) waiting += QString::number(code);
    const auto typeMarks = [&](int count) {
      udeDiemNhapPhongThi marks;
      marks.findChild<QRadioButton*>("optPhach")->click();
      chooseIn(marks, "cboKhoa", exams::titleOf(*exams::findClassExam({major, taught.unit, "KD02"})));
      for (const QString& code : waiting.first(count))
        for (int row = 1; row <= marks.grid().rowCount(); ++row)
          if (marks.grid().text(row, "mahs") == code) marks.grid().editCell(row, "KD02", "5." + code);
      waiting.remove(0, count);
    };
    typeMarks(2);
    const QStringList printed = printedCodes(major, taught.unit);
    for (const QString& code : std::as_const(waiting)) QVERIFY2(printed.contains(code), qPrintable(code));
    typeMarks(2);
    for (const auto& [code, student] : papers.asKeyValueRange())
      QCOMPARE(one("select diem from udediem10101 where mahs = ? and mahp = ? and maheso = 'KD02'",
                   {student, taught.unit}),
               QString("5.%1").arg(code));
  }
};

QTEST_MAIN(SecondTime)
#include "tst_secondtime.moc"
