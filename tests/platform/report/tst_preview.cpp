#include <QAction>
#include <QLabel>
#include <QLineEdit>
#include <QSpinBox>
#include <QtTest>

#include "classlist.h"
#include "report/pageview.h"
#include "report/preview.h"
#include "tests/support/answers.h"

using namespace report;

namespace {

QAction* action(const QWidget& window, const QString& caption) {
  for (QAction* action : window.findChildren<QAction*>())
    if (action->text() == caption) return action;
  return nullptr;
}

}  // namespace

class PreviewTest : public QObject {
  Q_OBJECT

 private slots:
  void init() {
    std::vector<ClassList::Student> students(120, {"Nguyễn Văn Bình", 7});
    students[100].name = "Trần Thị Ánh";
    window_ = std::make_unique<Preview>();
    window_->resize(1100, 700);
    window_->setDocument(ClassList(students).run());
    window_->show();
  }
  void cleanup() { window_.reset(); }

  void findsAndTurnsPages() {
    auto* search = window_->findChild<QLineEdit*>("search");
    auto* page = window_->findChild<QSpinBox*>("page");
    QCOMPARE(page->value(), 1);
    search->setText("anh tran");
    QTest::keyClick(search, Qt::Key_Return);
    QCOMPARE(page->value(), 3);
    QCOMPARE(window_->findChild<QLabel*>("found")->text(), "1/1");
    page->setValue(2);
    QCOMPARE(window_->findChild<PageView*>()->page(), 1);
    search->setText("không có ai");
    QTest::keyClick(search, Qt::Key_Return);
    QCOMPARE(window_->findChild<QLabel*>("found")->text(), "Không tìm thấy");
  }

  void savesWhereTheUserSays() {
    const QTemporaryDir folder;
    Answers answers;
    for (const auto& [form, file] :
         {std::pair("PDF", "lop.pdf"), {"Excel", "lop.xlsx"}, {"Word", "lop.docx"}}) {
      answers.give(folder.filePath(file));
      action(*window_, QStringLiteral("Lưu ") + form)->trigger();
    }
    QCOMPARE(QDir(folder.path()).entryList(QDir::Files), (QStringList{"lop.docx", "lop.pdf", "lop.xlsx"}));

    answers.give(folder.filePath("nowhere/lop.pdf"));
    answers.expectError("thư mục không tồn tại");
    action(*window_, "Lưu PDF")->trigger();

    window_->setExportAllowed(false);
    QVERIFY(!action(*window_, "Lưu Excel")->isVisible());
    QVERIFY(action(*window_, "In ngay")->isVisible());
  }

 private:
  std::unique_ptr<Preview> window_;
};

QTEST_MAIN(PreviewTest)
#include "tst_preview.moc"
