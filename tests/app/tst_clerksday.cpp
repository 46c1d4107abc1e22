#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "rules/common/mainwindow.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/rowfinding.h"
#include "tests/support/smallschool.h"
#include "widgets/combolist.h"
#include "windows/catalog/classlist.h"
#include "windows/catalog/classstudyplan.h"
#include "windows/catalog/curriculumeditor.h"
#include "windows/catalog/groupmembers.h"
#include "windows/catalog/majorlist.h"
#include "windows/catalog/participationreport.h"
#include "windows/catalog/studygrouplist.h"
#include "windows/lists/menu/gridmenu.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/reportpreview.h"
#include "windows/shared/pickers/courseunitpicker.h"
#include "windows/shell/main/mainwindow.h"

namespace {

const QString kMajorName = "An toàn thông tin", kClassName = "ATTT khoá đầu", kGroupName = "Học lại buổi tối";
const QString kFirstUnit = "1010001", kSecondUnit = "1010002", kOldClass = "1010123A21";

}  // namespace

/// A day in the training office, through the real windows: a major is opened with
/// its curriculum, a class begins in it, and students are put into a study group. Whatever is new must be
/// found again where a colleague looks for it: in the tree, in the lists and on paper.
class ClerksDay : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase();
  void opensMajor();
  void fillsCurriculum();
  void beginsClass();
  void formsStudyGroup();
  void cleanupTestCase();

 private:
  template <class Window>
  Window* open(const QString& command, const TreeChoice& choice);
  bool chooseInTree(const QStringList& path) { return main_->tree().selectPath(path); }
  QString previewedPages();
  QString printed(grid::Grid& grid);

  QTemporaryDir folder_;
  Answers answers_;
  std::unique_ptr<udeMain> main_;
  QString major_, class_;
};

/// Gives a command as the ribbon does; null when another window came, or none.
template <class Window>
Window* ClerksDay::open(const QString& command, const TreeChoice& choice) {
  runCommand(command, choice);
  return qobject_cast<Window*>(main_->area().current());
}

/// The texts of the preview in front, which is closed again.
QString ClerksDay::previewedPages() {
  auto* preview = qobject_cast<udeRptPrev*>(main_->area().current());
  if (!preview) return {};
  grab(*main_, QString("clerk-") + QTest::currentTestFunction() + "-paper");
  QString texts;
  for (int page = 0; page < preview->document().pageCount(); ++page)
    texts += preview->document().pageText(page) + '\n';
  main_->area().close(preview);
  return texts;
}

/// What the menu of a right click prints.
QString ClerksDay::printed(grid::Grid& grid) {
  CheckGridMenu(grid, 1, Right::All, "udeMain");
  QApplication::activePopupWidget()->close();
  DoGridMenu("g_print");
  return previewedPages();
}

void ClerksDay::initTestCase() {
  QStandardPaths::setTestModeEnabled(true);
  sys::setAppFolder(folder_.path());
  useSmallSchool();
  addAllCommands();
  main_ = std::make_unique<udeMain>();
  main_->resize(1280, 800);
  main_->show();
  main_->toggleTree();  // hidden until somebody wants it
  main_->begin();
  QVERIFY(QTest::qWaitForWindowActive(main_.get()));
}

void ClerksDay::opensMajor() {
  QVERIFY(chooseInTree({"ro1", "ko101"}));
  auto* majors = open<udeListNganh>("ql_khung", main_->choice());
  QVERIFY(majors);
  majors->DoToolBar("new");
  const int row = majors->grid().currentRow();
  major_ = majors->grid().text(row, "manganh");
  QVERIFY(majors->grid().editCell(row, "tennganh", kMajorName));
  QVERIFY(majors->grid().editCell(row, "sohk", "4"));
  majors->DoToolBar("save");
  QVERIFY(!majors->hasChanges());
  grab(*main_, "clerk-majors");

  QVERIFY(chooseInTree({"ro1", "ko101", "ng" + major_}));
  QCOMPARE(main_->choice().name, kMajorName);
  majors->DoToolBar("refresh");
  QCOMPARE(majors->grid().text(rowWith(majors->grid(), "manganh", major_), "tennganh"), kMajorName);
  QVERIFY(printed(majors->grid()).contains(kMajorName));
}

void ClerksDay::fillsCurriculum() {
  auto* curriculum = open<udeNganh>("ql_nganh", main_->choice());
  QVERIFY(curriculum);
  curriculum->DoToolBar("chon");
  auto* picker = main_->findChild<udeNganhSel*>();
  QVERIFY(picker);
  picker->faculties().selectKey("101");
  emit picker->faculties().chosen(picker->faculties().current());
  for (const auto& [unit, term] : {std::pair(kFirstUnit, 1), std::pair(kSecondUnit, 2)}) {
    picker->grid().setCurrentCell(picker->grid().findRow(unit), 2);
    QVERIFY(picker->terms().selectNumber(term));
    picker->confirm();
  }
  picker->close();
  curriculum->DoToolBar("save");
  QVERIFY(!curriculum->hasChanges());
  QVERIFY(main_->area().close(curriculum));

  curriculum = open<udeNganh>("ql_nganh", main_->choice());
  grid::Grid& grid = curriculum->grid();
  const int first = rowWith(grid, "MaHP", kFirstUnit), second = rowWith(grid, "MaHP", kSecondUnit);
  QVERIFY(first > 0 && second > rowWith(grid, "MaHP", "HK 2"));
  grab(*main_, "clerk-curriculum");
  const QString paper = printed(grid);
  for (const QString& text : {kMajorName, grid.text(first, "TenHP"), grid.text(second, "TenHP")})
    QVERIFY2(paper.contains(text), qPrintable(text));
}

void ClerksDay::beginsClass() {
  auto* classes = open<udeListLop>("ql_loplist", main_->choice());
  QVERIFY(classes);
  const auto choices = classes->findChildren<ui::ComboList*>();
  QVERIFY(choices[1]->selectNumber(2) && choices[2]->selectNumber(1));
  classes->findChild<QLineEdit*>()->setText("A");
  classes->DoToolBar("new");
  const int row = classes->grid().currentRow();
  class_ = classes->grid().text(row, "malop");
  QVERIFY(classes->grid().editCell(row, "tenlop", kClassName));
  classes->DoToolBar("save");
  QVERIFY(!classes->hasChanges());
  grab(*main_, "clerk-classes");
  QVERIFY(printed(classes->grid()).contains(kClassName));
  classes->DoToolBar("dk");
  auto* absenceRules = main_->findChild<QWidget*>("QuydinhTietVang");
  QVERIFY(absenceRules && absenceRules->close());

  // The same command on the applicants' side has their columns.
  const auto applicants = open<udeListLop>("ql_loplist", {.kind = "ng", .code = "20101"});
  QVERIFY(applicants && applicants->grid().column("NhomSoGB"));

  QVERIFY(chooseInTree({"ro1", "ko101", "ng" + major_, "no" + class_, "lo" + class_}));
  QCOMPARE(main_->choice().name, kClassName);
  auto* plan = open<udeHocBong>("ql_kh", main_->choice());
  QVERIFY(plan);
  grid::Grid& grid = plan->plan();
  const int first = grid.findRow(kFirstUnit), second = grid.findRow(kSecondUnit);
  QVERIFY(first && second);
  QVERIFY(grid.isChecked(first, "L1") && !grid.isChecked(first, "L2") && grid.isChecked(second, "L2"));
  grab(*main_, "clerk-plan");
  const QString paper = printed(grid);
  for (const QString& text : {kClassName, grid.text(first, "TenHP"), grid.text(second, "TenHP")})
    QVERIFY2(paper.contains(text), qPrintable(text));
}

void ClerksDay::formsStudyGroup() {
  auto* groups = open<udeListLopHP>("nh_tao", main_->choice());
  QVERIFY(groups);
  for (ui::ComboList* box : groups->findChildren<ui::ComboList*>())
    if (std::ranges::find(box->items(), kFirstUnit, &ui::ComboItem::key) != box->items().end())
      box->selectKey(kFirstUnit);
  groups->DoToolBar("new");
  const int row = groups->grid().currentRow();
  const QString code = groups->grid().text(row, "malopHP");
  QVERIFY(code.startsWith(kFirstUnit));
  QVERIFY(groups->grid().editCell(row, "tenlop", kGroupName));
  groups->DoToolBar("save");
  QVERIFY(!groups->hasChanges());
  grab(*main_, "clerk-groups");
  const QString list = printed(groups->grid());
  QVERIFY(list.contains("Danh sách nhóm") && list.contains(kGroupName));

  // The panel beside the trees lists it, and its menu takes a whole class in.
  const auto* panel = main_->left().findChild<grid::Grid*>("GridNhom");
  const int shown = panel->findRow(code);
  QVERIFY(shown);
  const TreeChoice group{.kind = "nh", .code = code, .name = panel->text(shown, "tenlop")};
  QCOMPARE(group.name, kGroupName);
  FindTreeNode(kOldClass);
  answers_.give(true);
  answers_.give(false);  // to whether they study it again
  runCommand("nh_lop", group);

  auto* members = open<Nhom_QuaTrinh>("nn_ht", group);
  QVERIFY(members);
  const grid::Grid& grid = members->grid();
  QVERIFY(grid.rowCount() > 5);
  grab(*main_, "clerk-members");
  members->DoToolBar("in");
  const QString paper = previewedPages();
  for (const QString& text : {kGroupName, grid.text(1, "mahs"), grid.text(grid.rowCount(), "mahs")})
    QVERIFY2(paper.contains(text), qPrintable(text));

  auto* report = open<Nhom_TK>("nh_bc", group);
  QVERIFY(report);
  grab(*main_, "clerk-participation");
  for (StudentListWindow* window : std::initializer_list<StudentListWindow*>{members, report}) {
    window->DoToolBar("inthilai");
    const QPointer examList = main_->findChild<InChung*>();
    QVERIFY(examList);
    examList->findChild<ui::ComboList*>()->setCurrentIndex(0);
    examList->print(true);
    QVERIFY(previewedPages().contains(grid.text(1, "ngaysinh")));
    delete examList;  // unless it has gone already, having closed itself
  }
}

void ClerksDay::cleanupTestCase() { QVERIFY(main_->close()); }

QTEST_MAIN(ClerksDay)
#include "tst_clerksday.moc"
