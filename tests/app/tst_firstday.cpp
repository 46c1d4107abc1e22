#include <QProcess>
#include <QTemporaryDir>
#include <QtTest>

#include "app/subsystems.h"
#include "data/school/school.h"
#include "reportlib/core/clsreport.h"
#include "rules/common/database.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "windows/catalog/roomlist.h"
#include "windows/shell/main/mainwindow.h"
#include "windows/shell/start/startform.h"

/// What a new user does on the first day, on a school in a file and through the real windows: log in, find a
/// list in the ribbon, change it, save it, print it, and take it to a spreadsheet.
class FirstDay : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase();
  void logsIn();
  void editsAndSaves();
  void printsAndExports();

 private:
  QTemporaryDir folder_;
  Answers answers_;
  std::unique_ptr<udeMain> main_;
  TKB_Phong* rooms_ = nullptr;
};

void FirstDay::initTestCase() {
  sys::setAppFolder(folder_.path());
  gSqlLogin = {.server = sql::kEmbeddedServer, .database = folder_.filePath("school.db")};
  smallSchool()->copyTo(gSqlLogin.database);
  school::setPassword(db(), "ADMIN", "một hai ba");
  addAllCommands();
}

void FirstDay::logsIn() {
  udeStart start;
  QLineEdit* password = nullptr;
  for (QLineEdit* box : start.findChildren<QLineEdit*>())
    if (box->echoMode() == QLineEdit::Password) password = box;
  QVERIFY(password);
  start.show();
  grab(start, "start");

  answers_.expectError("Kiểm tra lại tên người dùng và mật khẩu truy cập");
  password->setText("sai");
  QVERIFY(!start.DoLogin());
  QVERIFY(!QApplication::overrideCursor());
  password->setText("một hai ba");
  QVERIFY(start.DoLogin());

  main_ = std::make_unique<udeMain>();
  main_->resize(1280, 800);
  main_->show();
  main_->begin();
  QVERIFY(QTest::qWaitForWindowActive(main_.get()));
  main_->begin();
  QVERIFY(main_->left().tree(lookups::OrganisationTree::What::Classes).selectPath({"ro1", "ko101"}));
  grab(*main_, "main");
}

void FirstDay::editsAndSaves() {
  runCommand("sys_phong", {});
  rooms_ = qobject_cast<TKB_Phong*>(main_->area().current());
  QVERIFY(rooms_);
  grid::Grid& grid = rooms_->rooms();
  QVERIFY(grid.rowCount() > 1);
  const QString code = grid.text(1, "phong");

  grid.setCurrentCell(1, "sochohoc");
  QTest::keyClicks(grid.viewport(), "77");
  QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
  QCOMPARE(grid.text(1, "sochohoc"), "77");
  QVERIFY(rooms_->hasChanges());
  grab(*main_, "rooms");

  rooms_->DoToolBar("save");
  QVERIFY(!rooms_->hasChanges());
  sql::Connection other(gSqlLogin);
  QCOMPARE(other.value("select sochohoc from udePhongHoc where maPhong = ?", {code}).integer(), 77);
}

void FirstDay::printsAndExports() {
  const Printout list = gReport().GetTemplateReport(sys::appFolder() + "udePhong.brt", rooms_->rooms(), {});
  const QString pdf = folder_.filePath("phong.pdf"), workbook = folder_.filePath("phong.xlsx");
  list.document.savePdf(pdf);
  list.document.saveXlsx(workbook);
  QProcess reader;
  reader.start("pdftotext", {"-layout", pdf, "-"});
  QVERIFY(reader.waitForFinished());
  QVERIFY(QString::fromUtf8(reader.readAllStandardOutput()).contains("Số Phòng"));
  QVERIFY(QFileInfo(workbook).size() > 1000);

  QVERIFY(main_->close());
  QCOMPARE(db().value("select top 1 NoiDung from udeGiamSat order by ID desc").text(),
           "Kết thúc chương trình");
}

QTEST_MAIN(FirstDay)
#include "tst_firstday.moc"
