#pragma once
#include <QProcess>
#include <QSslKey>
#include <QTemporaryDir>

#include "tests/platform/system/loopback.h"

/// A mail server on this machine with a certificate of its own, which nobody else trusts. It takes the
/// password "mật khẩu", knows everybody but "nobody", and keeps what it got.
class MailServer {
 public:
  QStringList commands;
  QByteArray content;  ///< of the last mail
  int connections = 0;

  int port() const { return loopback_.port(); }
  static QString certificate() { return folder().filePath("cert"); }

 private:
  static const QTemporaryDir& folder() {
    static const QTemporaryDir folder;
    static const bool made = [] {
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
                               folder.filePath("key"),
                               "-out",
                               folder.filePath("cert")};
      QProcess openssl;
      openssl.start("openssl", how);
      return openssl.waitForFinished() && openssl.exitCode() == 0;
    }();
    if (!made) qFatal("openssl made no certificate");
    return folder;
  }

  void serve(QSslSocket& socket) {
    const auto say = [&](const QByteArray& line) { Loopback::write(socket, line + "\r\n"); };
    ++connections;
    say("220 test");
    for (QByteArray line = Loopback::readLine(socket); !line.isEmpty(); line = Loopback::readLine(socket)) {
      commands.append(line);
      if (line.startsWith("EHLO")) {
        say(socket.isEncrypted() ? "250-test\r\n250 AUTH PLAIN" : "250-test\r\n250 STARTTLS");
      } else if (line == "STARTTLS") {
        say("220 go on");
        QFile key(folder().filePath("key")), certificate(folder().filePath("cert"));
        if (!key.open(QIODevice::ReadOnly) || !certificate.open(QIODevice::ReadOnly)) return;
        socket.setPrivateKey(QSslKey(&key, QSsl::Rsa));
        socket.setLocalCertificate(QSslCertificate(&certificate));
        socket.startServerEncryption();
        if (!socket.waitForEncrypted(5000)) return;
      } else if (line.startsWith("AUTH")) {
        say("334 ");
        commands.append(Loopback::readLine(socket));
        say(QByteArray::fromBase64(commands.last().toLatin1()).endsWith("mật khẩu") ? "235 ok" : "535 no");
      } else if (line.contains("nobody")) {
        say("550 unknown");
      } else if (line == "DATA") {
        say("354 go on");
        content.clear();
        while (!content.endsWith("\r\n.\r\n") && (socket.bytesAvailable() || socket.waitForReadyRead(5000)))
          content += socket.readAll();
        say("250 taken");
      } else {
        say("250 ok");
        if (line == "QUIT") return;
      }
    }
  }

  Loopback loopback_{[this](QSslSocket& socket) { serve(socket); }};
};
