#include <QSslKey>
#include <QtTest>

#include "system/mail.h"
#include "tests/platform/system/loopback.h"

namespace {

/// What a mail server would have got.
struct Mailbox {
  QStringList commands;
  QByteArray content;
  int connections = 0;
};

QString failure(const std::function<void()>& action) {
  try {
    action();
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  return {};
}

}  // namespace

class TestMail : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    // A certificate for this machine that nobody else trusts.
    const QStringList how = {"req",
                             "-x509",
                             "-newkey",
                             "rsa:2048",
                             "-nodes",
                             "-days",
                             "2",
                             "-subj",
                             "/CN=localhost",
                             "-addext",
                             "subjectAltName=IP:127.0.0.1",
                             "-keyout",
                             folder_.filePath("key"),
                             "-out",
                             folder_.filePath("cert")};
    QProcess openssl;
    openssl.start("openssl", how);
    QVERIFY(openssl.waitForFinished() && openssl.exitCode() == 0);
  }

  void mailArrivesWhole() {
    Mailbox box;
    Loopback server([&](QSslSocket& socket) { serve(socket, box); });
    const QString attached = folder_.filePath("Bảng điểm.txt");
    QFile file(attached);
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("Toán: 9\n") > 0);
    file.close();

    sys::MailSender sender(this->server(server));
    const QString subject =
        "Thông báo kết quả học tập học kỳ 1 năm học 2025-2026 của sinh viên\r\nBcc: x@y.vn";
    sender.send({.from = "pdt@truong.edu.vn",
                 .fromName = "Phòng đào tạo",
                 .to = {"an@mail.vn", "binh@mail.vn"},
                 .subject = subject,
                 .text = "Chào em",
                 .html = "<p>Chào <b>em</b></p>",
                 .attachments = {attached}});
    QVERIFY(box.commands.contains("RCPT TO:<binh@mail.vn>"));
    QVERIFY(box.commands.indexOf("STARTTLS") < box.commands.indexOf(QRegularExpression("AUTH.*")));

    const QByteArray head = box.content.left(box.content.indexOf("\r\n\r\n"));
    QByteArray read;
    static const QRegularExpression piece(R"(=\?UTF-8\?B\?([^?]+)\?=)");
    const qsizetype from = head.indexOf("Subject:");
    for (auto match = piece.globalMatch(QString(head.mid(from, head.indexOf("\r\nDate:") - from)));
         match.hasNext();)
      read += QByteArray::fromBase64(match.next().captured(1).toLatin1());
    QCOMPARE(QString::fromUtf8(read), subject.simplified());
    QVERIFY(!head.contains("\nBcc:"));
    for (const QByteArray& part :
         {QByteArray("Chào em"), QByteArray("<p>Chào <b>em</b></p>"), QByteArray("Toán: 9\n")})
      QVERIFY2(box.content.contains(part.toBase64()), part);
    QVERIFY(box.content.contains("filename*=UTF-8''B%E1%BA%A3ng%20%C4%91i%E1%BB%83m.txt"));

    sender.send({.from = "pdt@truong.edu.vn", .to = {"chi@mail.vn"}, .subject = "Hai", .text = "x"});
    QVERIFY(box.content.contains("Subject: Hai\r\n"));
    QCOMPARE(box.connections, 1);
  }

  void failuresAreReadable() {
    Mailbox box;
    Loopback server([&](QSslSocket& socket) { serve(socket, box); });
    const sys::Mail mail = {.from = "pdt@truong.edu.vn", .to = {"an@mail.vn"}, .subject = "x", .text = "x"};
    const auto send = [&](const std::function<void(sys::MailServer&, sys::Mail&)>& change) {
      sys::MailServer with = this->server(server);
      sys::Mail changed = mail;
      change(with, changed);
      return failure([&] { sys::MailSender(with).send(changed); });
    };
    QVERIFY(send([](auto& with, auto&) { with.certificates.clear(); }).contains("chứng chỉ"));
    QVERIFY(!box.commands.contains(QRegularExpression("AUTH.*")));
    QVERIFY(send([](auto& with, auto&) { with.password = "sai"; }).contains("mật khẩu"));
    QVERIFY(send([](auto&, auto& changed) { changed.to = {"nobody@mail.vn"}; }).contains("550"));
    QVERIFY(send([](auto&, auto& changed) { changed.to = {"an@mail.vn>\r\nDATA"}; }).contains("Địa chỉ thư"));
    QVERIFY(
        send([](auto&, auto& changed) { changed.attachments = {"/nowhere.txt"}; }).contains("/nowhere.txt"));
    QVERIFY(send([](auto& with, auto&) { with.port = 1; }).contains("không trả lời"));
  }

 private:
  sys::MailServer server(const Loopback& loopback) const {
    return {.host = "127.0.0.1",
            .port = loopback.port(),
            .user = "pdt",
            .password = "mật khẩu",
            .certificates = folder_.filePath("cert")};
  }

  void serve(QSslSocket& socket, Mailbox& box) const {
    const auto say = [&](const QByteArray& line) { Loopback::write(socket, line + "\r\n"); };
    ++box.connections;
    say("220 test");
    for (QByteArray line = Loopback::readLine(socket); !line.isEmpty(); line = Loopback::readLine(socket)) {
      box.commands.append(line);
      if (line.startsWith("EHLO")) {
        say(socket.isEncrypted() ? "250-test\r\n250 AUTH PLAIN" : "250-test\r\n250 STARTTLS");
      } else if (line == "STARTTLS") {
        say("220 go on");
        QFile key(folder_.filePath("key")), certificate(folder_.filePath("cert"));
        if (!key.open(QIODevice::ReadOnly) || !certificate.open(QIODevice::ReadOnly)) return;
        socket.setPrivateKey(QSslKey(&key, QSsl::Rsa));
        socket.setLocalCertificate(QSslCertificate(&certificate));
        socket.startServerEncryption();
        if (!socket.waitForEncrypted(5000)) return;
      } else if (line.startsWith("AUTH")) {
        say("334 ");
        box.commands.append(Loopback::readLine(socket));
        say(QByteArray::fromBase64(box.commands.last().toLatin1()).endsWith("mật khẩu") ? "235 ok"
                                                                                        : "535 no");
      } else if (line.contains("nobody")) {
        say("550 unknown");
      } else if (line == "DATA") {
        say("354 go on");
        box.content.clear();
        while (!box.content.endsWith("\r\n.\r\n") &&
               (socket.bytesAvailable() || socket.waitForReadyRead(5000)))
          box.content += socket.readAll();
        say("250 taken");
      } else {
        say("250 ok");
        if (line == "QUIT") return;
      }
    }
  }

  QTemporaryDir folder_;
};

QTEST_GUILESS_MAIN(TestMail)
#include "tst_mail.moc"
