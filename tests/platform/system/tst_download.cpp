#include <QtTest>

#include "system/download.h"
#include "system/signature.h"
#include "tests/platform/system/loopback.h"
#include "tests/support/lostdisk.h"

class TestDownload : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    file_ = folder_.filePath("update.bin");
    QFile before(file_);
    QVERIFY(before.open(QIODevice::WriteOnly) && before.write("old") == 3);
  }

  void wholeFileReplacesTheOldOne() {
    qint64 last = 0, all = 0;
    QVERIFY(sys::download(address("/moved"), file_, [&](qint64 done, qint64 total) {
      last = done, all = total;
      return true;
    }));
    QCOMPARE(content(), content_);
    QCOMPARE(last, content_.size());
    QCOMPARE(all, content_.size());
  }

  void failuresKeepTheOldFile_data() {
    QTest::addColumn<QString>("address");
    QTest::addColumn<QString>("reason");
    // clang-format off
    QTest::newRow("missing")             << address("/missing")    << "404";
    QTest::newRow("broken off")          << address("/broken")     << "127.0.0.1";
    QTest::newRow("no server")           << "http://127.0.0.1:1/"  << "không trả lời";
    QTest::newRow("a local file")        << "file:///etc/hostname" << "http";
    QTest::newRow("led to a local file") << address("/file")       << "http";
    QTest::newRow("no address")          << "rubbish here"         << "rubbish";
    // clang-format on
  }
  void failuresKeepTheOldFile() {
    QFETCH(QString, address);
    QFETCH(QString, reason);
    QString message;
    try {
      sys::download(address, file_);
    } catch (const std::runtime_error& error) {
      message = error.what();
    }
    QVERIFY2(message.contains(reason), qPrintable(message));
    QCOMPARE(content(), QByteArray("old"));
    QCOMPARE(QDir(folder_.path()).entryList(QDir::Files).size(), 1);
  }

  void aFileThatTheDiskLosesKeepsTheOldOne() {
    diskFailure = ENOSPC;
    const auto reset = qScopeGuard([] { diskFailure = 0; });
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, sys::download(address("/whole"), file_));
    QCOMPARE(content(), QByteArray("old"));
  }

  void cancelKeepsTheOldFile() {
    QVERIFY(!sys::download(address("/whole"), file_, [](qint64 done, qint64) { return done == 0; }));
    QCOMPARE(content(), QByteArray("old"));
  }

  /// As the school signs its installers.
  void signatures() {
    QProcess tool;
    tool.start(qEnvironmentVariable("VELMORAN_SOURCE") + "/tools/signupdate",
               {folder_.filePath("key"), file_});
    QVERIFY(tool.waitForFinished());
    const QString key = QString::fromLatin1(tool.readAllStandardOutput()).section("PublicKey=", 1).trimmed();
    QFile mark(file_ + ".sig");
    QVERIFY(mark.open(QIODevice::ReadOnly));
    const QString signature = QString::fromLatin1(mark.readAll()).trimmed();
    QVERIFY(sys::isSignedBy(key, file_, signature));
    QVERIFY(!sys::isSignedBy(key, file_, QString()));
    QVERIFY(!sys::isSignedBy(signature, file_, signature));
    QVERIFY(!sys::isSignedBy(key, folder_.filePath("missing"), signature));
    QFile changed(file_);
    QVERIFY(changed.open(QIODevice::Append) && changed.write("!") == 1);
    changed.close();
    QVERIFY(!sys::isSignedBy(key, file_, signature));
  }

 private:
  QString address(const QString& path) const {
    return QString("http://127.0.0.1:%1%2").arg(server_.port()).arg(path);
  }

  QByteArray content() const {
    QFile file(file_);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  }

  void serve(QSslSocket& socket) const {
    const QByteArray path = Loopback::readLine(socket).split(' ').value(1);
    while (!Loopback::readLine(socket).isEmpty()) {
    }
    const QByteArray length =
        "Content-Length: " + QByteArray::number(content_.size()) + "\r\nConnection: close\r\n\r\n";
    if (path == "/moved")
      Loopback::write(
          socket, "HTTP/1.1 302 Found\r\nLocation: /whole\r\nContent-Length: 0\r\nConnection: close\r\n\r\n");
    if (path == "/file")
      Loopback::write(socket,
                      "HTTP/1.1 302 Found\r\nLocation: file:///etc/hostname\r\nConnection: close\r\n\r\n");
    if (path == "/missing") Loopback::write(socket, "HTTP/1.1 404 Not Found\r\n" + length + content_);
    if (path == "/whole") Loopback::write(socket, "HTTP/1.1 200 OK\r\n" + length + content_);
    if (path == "/broken") Loopback::write(socket, "HTTP/1.1 200 OK\r\n" + length + content_.left(1000));
  }

  QTemporaryDir folder_;
  QString file_;
  const QByteArray content_ = QByteArray(300000, 'v') + "end";
  Loopback server_{[this](QSslSocket& socket) { serve(socket); }};
};

QTEST_GUILESS_MAIN(TestDownload)
#include "tst_download.moc"
