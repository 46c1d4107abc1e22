#include <sys/resource.h>

#include <QtTest>
#include <csignal>
#include <thread>

#include "system/settingsfile.h"

using sys::SettingsFile;

class TestSettingsFile : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    path_ = folder_->filePath("Velmoran.ini");
  }

  void oddTextsComeBack_data() {
    QTest::addColumn<QString>("text");
    for (const char* text : {"", "Trường Cao đẳng nghề", "  hai bên  ", "dòng 1\r\ndòng 2\n", "\"trích\" dẫn",
                             "a=b;c#d", "\\\\may-chu\\anh\\new", "\"\\n\"", "[Option]", "\t"})
      QTest::newRow(*text ? text : "empty") << QString(text);
  }
  void oddTextsComeBack() {
    QFETCH(QString, text);
    SettingsFile(path_).write("Option", "trước", "1");
    SettingsFile(path_).write("Option", "giá trị", text);
    SettingsFile(path_).write("a]b " + text, "=" + text, text);
    SettingsFile(path_).write("Option", "sau", "2");
    const SettingsFile file(path_);
    QCOMPARE(file.read("OPTION", "Giá Trị", "none"), text);
    QCOMPARE(file.read("a]b " + text, "=" + text, "none"), text);
    QCOMPARE(file.read("Option", "trước") + file.read("option", "sau"), QString("12"));
    QCOMPARE(file.read("Option", "missing", "preset"), QString("preset"));
  }

  void keepsWhatPeopleWrote() {
    const QByteArray before =
        "\xEF\xBB\xBF; máy của phòng đào tạo\r\n[Position]\r\nTop = "
        "12\r\n\r\n[qelServer]\r\nrubbish\r\nSql_Server=QLDT\r\n";
    QFile file(path_);
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write(before) == before.size());
    file.close();
    SettingsFile settings(path_);
    QCOMPARE(settings.read("position", "TOP"), QString("12"));
    settings.write("POSITION", "top", "13");
    settings.write("position", "left", "5");
    QVERIFY(file.open(QIODevice::ReadOnly));
    QCOMPARE(QString::fromUtf8(file.readAll()),
             QString("; máy của phòng đào "
                     "tạo\n[Position]\ntop=13\nleft=5\n\n[qelServer]\nrubbish\nSql_Server=QLDT\n"));
  }

  void twoProgramsWrite() {
    SettingsFile reader(path_);
    QCOMPARE(reader.read("A", "0", "none"), QString("none"));
    const auto writer = [this](const QString& section) {
      SettingsFile file(path_);
      for (int i = 0; i < 40; ++i) file.write(section, QString::number(i), section + QString::number(i));
    };
    std::thread other(writer, "A");
    writer("B");
    other.join();
    for (const char* section : {"A", "B"})
      for (int i = 0; i < 40; ++i)
        QCOMPARE(reader.read(section, QString::number(i)), section + QString::number(i));
  }

  void fullDiskKeepsTheOldFile() {
    SettingsFile file(path_);
    file.write("Option", "key", "old");
    // No file may grow beyond some bytes: the system's answer is that of a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit tight = {4096, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &tight);
    bool failed = false;
    try {
      file.write("Option", "key", QString(100000, u'x'));
    } catch (const std::runtime_error&) {
      failed = true;
    }
    setrlimit(RLIMIT_FSIZE, &before);
    QVERIFY(failed);
    QCOMPARE(file.read("Option", "key"), QString("old"));
    QCOMPARE(QDir(folder_->path()).entryList(QDir::Files), QStringList("Velmoran.ini"));
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
  QString path_;
};

QTEST_APPLESS_MAIN(TestSettingsFile)
#include "tst_settingsfile.moc"
