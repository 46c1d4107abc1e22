#include <QtTest>

#include "system/mail.h"
#include "tests/platform/system/mailserver.h"

namespace {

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
  void mailArrivesWhole() {
    MailServer server;
    const QString attached = folder_.filePath("Bảng điểm.txt");
    QFile file(attached);
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write("Toán: 9\n") > 0);
    file.close();

    sys::MailSender sender(loginAt(server));
    const QString subject =
        "Thông báo kết quả học tập học kỳ 1 năm học 2025-2026 của sinh viên\r\nBcc: x@y.vn";
    sender.send({.from = "pdt@truong.edu.vn",
                 .fromName = "Phòng đào tạo",
                 .to = {"an@mail.vn", "binh@mail.vn"},
                 .subject = subject,
                 .text = "Chào em",
                 .html = "<p>Chào <b>em</b></p>",
                 .attachments = {attached}});
    QVERIFY(server.commands.contains("RCPT TO:<binh@mail.vn>"));
    QVERIFY(server.commands.indexOf("STARTTLS") < server.commands.indexOf(QRegularExpression("AUTH.*")));

    const QByteArray head = server.content.left(server.content.indexOf("\r\n\r\n"));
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
      QVERIFY2(server.content.contains(part.toBase64()), part);
    QVERIFY(server.content.contains("filename*=UTF-8''B%E1%BA%A3ng%20%C4%91i%E1%BB%83m.txt"));

    sender.send({.from = "pdt@truong.edu.vn",
                 .fromName = "Dao tao, khoa",  // two addresses, were the comma to stand there as it is
                 .to = {"chi@mail.vn"},
                 .toName = "Chi",
                 .subject = "Hai",
                 .text = "x"});
    for (const char* line : {"From: =?UTF-8?B?RGFvIHRhbywga2hvYQ==?= <pdt@truong.edu.vn>",
                             "To: Chi <chi@mail.vn>", "Subject: Hai"})
      QVERIFY2(server.content.contains(line + QByteArray("\r\n")), server.content);
    QCOMPARE(server.connections, 1);
  }

  void failuresAreReadable() {
    MailServer server;
    const sys::Mail mail = {.from = "pdt@truong.edu.vn", .to = {"an@mail.vn"}, .subject = "x", .text = "x"};
    const auto send = [&](const std::function<void(sys::MailServer&, sys::Mail&)>& change) {
      sys::MailServer with = loginAt(server);
      sys::Mail changed = mail;
      change(with, changed);
      return failure([&] { sys::MailSender(with).send(changed); });
    };
    QVERIFY(send([](auto& with, auto&) { with.certificates.clear(); }).contains("chứng chỉ"));
    QVERIFY(!server.commands.contains(QRegularExpression("AUTH.*")));
    QVERIFY(send([](auto& with, auto&) { with.password = "sai"; }).contains("mật khẩu"));
    QVERIFY(send([](auto&, auto& changed) { changed.to = {"nobody@mail.vn"}; }).contains("550"));
    QVERIFY(send([](auto&, auto& changed) { changed.to = {"an@mail.vn>\r\nDATA"}; }).contains("Địa chỉ thư"));
    QVERIFY(
        send([](auto&, auto& changed) { changed.attachments = {"/nowhere.txt"}; }).contains("/nowhere.txt"));
    QVERIFY(send([](auto& with, auto&) { with.port = 1; }).contains("không trả lời"));
  }

 private:
  static sys::MailServer loginAt(const MailServer& server) {
    return {.host = "127.0.0.1",
            .port = server.port(),
            .user = "pdt",
            .password = "mật khẩu",
            .certificates = MailServer::certificate()};
  }

  QTemporaryDir folder_;
};

QTEST_GUILESS_MAIN(TestMail)
#include "tst_mail.moc"
