#include <QDesktopServices>
#include <QTemporaryDir>
#include <QtTest>

#include "rules/administration/connectionfile.h"
#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/clock.h"
#include "system/machine.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/smallschool.h"
#include "windows/shell/main/mainwindow.h"
#include "windows/shell/start/connectiondialog.h"
#include "windows/shell/start/startform.h"

class TestStart : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { sys::setAppFolder(folder_.path()); }

  void choosesTheDatabase() {
    const QString school = folder_.filePath("school.db");
    smallSchool()->copyTo(school);
    closeConnections();
    gSqlLogin = {};
    udeStart start;
    Answers answers;
    answers.expectError("Không mở được Cơ sở dữ liệu");
    answers.giveDialog([&](QDialog& dialog) {
      const auto boxes = dialog.findChildren<QLineEdit*>();
      const auto save = [&](const QString& database) {
        const QStringList texts{"embedded", database, "sa", "mật khẩu"};
        for (int i = 0; i < 4; ++i) boxes[i]->setText(texts[i]);
        for (auto* button : dialog.findChildren<QPushButton*>())
          if (button->text() == "Lưu và kết nối") button->click();
        return dialog.result() == QDialog::Accepted;
      };
      return !save(folder_.filePath("missing.db")) && save(school);
    });
    for (auto* button : start.findChildren<QPushButton*>())
      if (button->text() == "Kết nối...") button->click();

    QStringList texts;
    for (const auto* label : start.findChildren<QLabel*>()) texts += label->text();
    QVERIFY2(texts.contains("Máy chủ: EMBEDDED || Dữ liệu: " + school), qPrintable(texts.join('\n')));
    QCOMPARE(administration::readLogin(iniFile()).database, school);
    QCOMPARE(administration::readLogin(iniFile()).password, "mật khẩu");
    QVERIFY(!iniFile().read("qelServer", "Sql_Password").contains("mật khẩu"));

    // The stored password doesn't go to another server.
    udeServer again;
    const auto boxes = again.findChildren<QLineEdit*>();
    QCOMPARE(boxes[3]->text(), "mật khẩu");
    QTest::keyClicks(boxes[0], "2");
    QCOMPARE(boxes[3]->text(), "");
  }

  void leadsToTheNewsOfUpdates() {
    useSmallSchool();
    iniFile().write("Update", "Page", "https://school.example/news");
    QDesktopServices::setUrlHandler("https", this, "browse");
    udeStart start;
    start.show();
    for (auto* label : start.findChildren<QLabel*>())
      if (label->text().contains("cập nhật")) emit label->linkActivated("update");
    QDesktopServices::unsetUrlHandler("https");
    QCOMPARE(browsed_, QUrl("https://school.example/news"));
    QCOMPARE(GetConfig("xemupdate"), sys::today().toString("dd/MM/yyyy"));
    grab(start, "start");
  }

  /// As where the program lies in a folder that only the administrator may write.
  void worksWithoutASettingsFile() {
    useSmallSchool();
    QFile::remove(iniFile().path());
    QVERIFY(QDir().mkdir(iniFile().path()));
    udeMain window;
    window.begin();
    QCOMPARE(GetConfig("BatDauADMIN"), "1");
    QVERIFY(window.tree().currentNode());
  }

 public slots:
  void browse(const QUrl& address) { browsed_ = address; }

 private:
  QTemporaryDir folder_;
  QUrl browsed_;
};

QTEST_MAIN(TestStart)
#include "tst_start.moc"
