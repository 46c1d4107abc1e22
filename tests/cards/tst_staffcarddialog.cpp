#include <QCheckBox>
#include <QLineEdit>
#include <QTemporaryDir>

#include "rules/common/database.h"
#include "rules/printcentre/staffcardoptions.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/cards/staffcarddialog.h"

class TestStaffCardDialog : public QObject {
  Q_OBJECT

  QTemporaryDir folder_;
  QStringList previews_;
  const TreeChoice someone_{.staff = {"1010003"}};

  static QLineEdit& title(QWidget& dialog) { return *dialog.findChild<QLineEdit*>("txtTen"); }

 private slots:
  void init() {
    ui::applyStyle();
    sys::setAppFolder(folder_.path());
    useSmallSchool();
    previews_.clear();
    ShowChildForm = [this](QWidget* preview) {
      previews_ << preview->windowTitle();
      delete preview;
    };
  }

  void choicesAreKeptForEachTemplateAndUser() {
    const QString picture = folder_.filePath("nen.png"), damaged = folder_.filePath("hong.png");
    QImage blue(50, 20, QImage::Format_RGB32);
    blue.fill(QColor(200, 220, 250));
    QVERIFY(blue.save(picture) && QFile(damaged).open(QIODevice::WriteOnly));
    Answers answers;
    intheGV dialog(someone_);
    dialog.show();
    QCOMPARE(title(dialog).text(), "THẺ GIẢNG VIÊN");
    chooseIn(dialog, "cboThe", "M2");
    title(dialog).setText("THẺ KHÁCH");
    answers.give(picture);
    press(dialog, "Chọn");
    answers.give(damaged);
    answers.expectError("Không đọc được ảnh");
    press(dialog, "Chọn");
    grab(dialog, "staffcarddialog");
    press(dialog, "Xem trang in");
    QCOMPARE(previews_, QStringList{"In thẻ GV (M2)"});
    QVERIFY(dialog.isVisible());
    QCOMPARE(printcentre::loadStaffCardOptions("M2").background, picture);
    QCOMPARE(printcentre::loadStaffCardOptions("M1").title, "THẺ GIẢNG VIÊN");

    intheGV again(someone_);
    QCOMPARE(title(again).text(), "THẺ KHÁCH");
    press(again, "Xoá");
    press(again, "Lưu");
    QCOMPARE(printcentre::loadStaffCardOptions("M2").background, "");
    logInAs("DAOTAO");
    QCOMPARE(printcentre::chosenStaffTemplate(), "M1");
    QCOMPARE(printcentre::loadStaffCardOptions("M2").title, "THẺ VIÊN CHỨC");
  }

  void previewNeedsStaffAndTheRightButNoTemplate() {
    db().exec("delete from udeConfig where VarName = 'OptionsmauTheGV'");
    Answers answers;
    intheGV dialog({});
    answers.expectError("Chưa chọn ai");
    press(dialog, "Xem trang in");
    dialog.choose(someone_);
    press(dialog, "Xem trang in");
    logInAs("GV10103");
    answers.expectError("quyền");
    press(dialog, "Xem trang in");
    QCOMPARE(previews_, QStringList{"In thẻ GV (M2)"});
  }
};

QTEST_MAIN(TestStaffCardDialog)
#include "tst_staffcarddialog.moc"
