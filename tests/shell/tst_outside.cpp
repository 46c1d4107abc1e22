#include <sodium.h>

#include <QComboBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>

#include "grid/grid.h"
#include "rules/administration/updateinstaller.h"
#include "rules/common/database.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/machine.h"
#include "tests/platform/system/mailserver.h"
#include "tests/support/answers.h"
#include "tests/support/smallschool.h"
#include "widgets/passwordbox.h"
#include "windows/shell/tools/mailwindow.h"
#include "windows/shell/tools/updatedownload.h"

/// What reaches other machines: mails and updates.
class TestOutside : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { sys::setAppFolder(folder_.path()); }
  void init() { useSmallSchool(); }

  void mailsReachTheStudentsThatAreLeft() {
    const sql::Recordset rows =
        db().query("select top 4 mahs from udeHoSoSV where mahs like '1%' order by mahs");
    QStringList students;
    for (const sql::Row row : rows) students += row.text(0);
    const char* emails[] = {"an@mail.vn", "nobody@mail.vn", "không có", "bo@mail.vn"};
    for (int i = 0; i < 4; ++i)
      db().exec("update udeHoSoSV set Email = ?, Hoten = N'An <b>' where mahs = ?", {emails[i], students[i]});

    MailServer server;
    iniFile().write("Option", "mailCertificates", MailServer::certificate());
    administration::saveMailAccount({.senderName = "Phòng đào tạo",
                                     .address = "pdt@truong.edu.vn",
                                     .password = "mật khẩu",
                                     .server = "127.0.0.1",
                                     .port = server.port()});
    GuiEmail window(students + QStringList{"unknown"});
    QCOMPARE(window.recipients().rowCount(), 4);
    window.recipients().removeRow(4);
    window.write({"Nghỉ Tết", "Chào em", "<i>Từ mai</i>\nđến Tết"});
    Answers answers;
    answers.expectError("nobody@mail.vn");
    window.send();

    QVERIFY(server.commands.contains("RCPT TO:<an@mail.vn>"));
    server.commands.clear();
    answers.give({});
    window.send();
    QVERIFY(server.commands.isEmpty());
    answers.give(false);  // not again to those who have it
    answers.expectError("nobody@mail.vn");
    window.send();
    QVERIFY(!server.commands.contains("RCPT TO:<an@mail.vn>"));
    QVERIFY(!server.commands.contains("RCPT TO:<bo@mail.vn>"));
    const QByteArray html = server.content.mid(server.content.indexOf("text/html"));
    const QByteArray body = QByteArray::fromBase64(html.mid(html.indexOf("\r\n\r\n") + 4));
    QVERIFY2(body.contains("An &lt;b&gt;") && body.contains("<div><i>Từ mai</i></div><div>đến Tết</div>"),
             body);

    // The window had nothing in its password box; the stored one is still there, and not to be read.
    QCOMPARE(administration::loadMailAccount().password, QString("mật khẩu"));
    QVERIFY(!GetConfig("passnguoigui").contains("mật khẩu"));
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, administration::saveMailAccount(
                                                     {.address = "pdt@truong.edu.vn", .server = "other"}));
    QCOMPARE(administration::loadMailAccount().server, QString("127.0.0.1"));

    // A reader sends with an account of his own, which the school doesn't keep.
    logInAs("HIEUTRUONG");
    GuiEmail readers({});
    readers.findChild<ui::PasswordBox*>()->setText("khác");
    readers.send();
    QCOMPARE(administration::loadMailAccount().password, QString("mật khẩu"));

    SetConfig("passnguoigui", "sealed:by another key");
    GuiEmail elsewhere({});
    elsewhere.send();
    QVERIFY(answers.shown.last().contains("không mở được"));
  }

  void textsAreKeptUnderTheirTitles() {
    const QString portal = folder_.filePath("portal.db");
    sql::Connection::createFile(portal);
    gSqlLoginDK = {.server = sql::kEmbeddedServer, .database = portal};
    dbDangKy().exec(
        "create table NoiDungMail (ID int identity(1,1) primary key, TieuDe nvarchar(255), NoiDungB ntext, "
        "NoiDung ntext)");
    GuiEmail window({});
    Answers answers;
    const auto press = [&](const char* caption) {
      for (QPushButton* button : window.findChildren<QPushButton*>())
        if (button->text() == caption) button->click();
    };
    window.write({"Nghỉ Tết", "Chào em", "Từ mai"});
    press("SAVE  EMAIL");
    window.write({"Nghỉ Tết", "Chào các em", "Từ mai"});
    press("SAVE  EMAIL");
    QCOMPARE(administration::mailTemplates(), QStringList{"Nghỉ Tết"});
    QCOMPARE(administration::loadMailTemplate("Nghỉ Tết").opening, QString("Chào các em"));

    // A title that has a text which its user hasn't seen.
    GuiEmail other({});
    other.write({"nghỉ tết", "", "Nghỉ 2/9"});
    answers.expectError("nội dung khác");
    for (QPushButton* button : other.findChildren<QPushButton*>())
      if (button->text() == "SAVE  EMAIL") button->click();
    QCOMPARE(administration::loadMailTemplate("Nghỉ Tết").opening, QString("Chào các em"));

    // A text that isn't given up for another one keeps its title, too, and so is stored beside it.
    auto* opening = window.findChild<QPlainTextEdit*>();
    auto* title = window.findChild<QComboBox*>();
    title->lineEdit()->selectAll();
    QTest::keyClicks(title->lineEdit(), "Thi lai");
    opening->setPlainText("Thân gửi");
    for (const auto& [replaces, name, shown] :
         {std::tuple(false, "Thi lai", "Thân gửi"), {true, "Nghỉ Tết", "Chào các em"}}) {
      answers.give(replaces);
      title->setCurrentIndex(0);
      emit title->activated(0);
      QCOMPARE(title->currentText(), name);
      QCOMPARE(opening->toPlainText(), shown);
    }
    answers.give(true);
    press("Xóa mẫu");
    QVERIFY(administration::mailTemplates().isEmpty());
    gSqlLoginDK = {};
  }

  void onlySignedInstallersArrive() {
    QVERIFY(sodium_init() >= 0);
    uchar open[crypto_sign_PUBLICKEYBYTES], secret[crypto_sign_SECRETKEYBYTES], mark[crypto_sign_BYTES];
    crypto_sign_keypair(open, secret);
    const QByteArray content = "installer";
    crypto_sign_detached(mark, nullptr, reinterpret_cast<const uchar*>(content.data()), content.size(),
                         secret);
    const auto base64 = [](const auto& bytes) {
      return QByteArray(reinterpret_cast<const char*>(bytes), sizeof bytes).toBase64();
    };
    const QByteArray signature = base64(mark);
    Loopback server([&](QSslSocket& socket) {
      const QByteArray path = Loopback::readLine(socket).split(' ').value(1);
      while (!Loopback::readLine(socket).isEmpty()) {
      }
      const QByteArray answer = path == "/good.exe.sig" ? signature : content;
      Loopback::write(socket, "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " +
                                  QByteArray::number(answer.size()) + "\r\n\r\n" + answer);
    });
    const QString address = QString("http://127.0.0.1:%1/").arg(server.port());
    QTemporaryDir target;

    QVERIFY_THROWS_EXCEPTION(std::runtime_error,
                             administration::fetchInstaller(address + "good.exe", target.path()));
    iniFile().write("Update", "PublicKey", base64(open));
    QCOMPARE(administration::fetchInstaller(address + "good.exe", target.path()),
             target.filePath("good.exe"));
    QVERIFY_THROWS_EXCEPTION(std::runtime_error,
                             administration::fetchInstaller(address + "bad.exe", target.path()));
    QCOMPARE(QDir(target.path()).entryList(QDir::Files), QStringList{"good.exe"});

    Answers answers;
    answers.expectError("chữ ký");
    QVERIFY(!frmDnLoad::ShowDownLoad(address + "bad.exe"));
    // From the school's own network as well; who says no keeps it.
    qputenv("HOME", folder_.path().toUtf8());
    QFile signatureFile(target.filePath("good.exe.sig"));
    QVERIFY(signatureFile.open(QIODevice::WriteOnly) && signatureFile.write(signature) > 0);
    signatureFile.close();
    answers.give(false);
    QVERIFY(frmDnLoad::ShowDownLoad(target.filePath("good.exe")));
    QVERIFY(QFile::exists(answers.shown.last().section(": ", 1)));
  }

 private:
  QTemporaryDir folder_;
};

QTEST_MAIN(TestOutside)
#include "tst_outside.moc"
