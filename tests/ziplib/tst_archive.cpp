#include <sys/resource.h>

#include <QProcess>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>
#include <csignal>

#include "tests/support/lostdisk.h"
#include "ziplib/unzipfiles.h"
#include "ziplib/zipfiles.h"

namespace {

QByteArray contentOf(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("missing: ") + path.toUtf8();
}

QString write(const QString& path, const QByteArray& content) {
  QFile file(path);
  if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
    qFatal("cannot write a test file");
  return path;
}

int zipOf(const QString& archive, const QStringList& files, bool update = false) {
  ZipFiles zip;
  zip.ZipFileName = archive;
  zip.UpdatingZip = update;
  for (const QString& file : files) zip.AddFile(file);
  return zip.MakeZipFile();
}

/// Another program's view of an archive.
QString otherProgram(const QString& program, const QStringList& arguments, const QString& folder = {}) {
  QProcess process;
  process.setProcessChannelMode(QProcess::MergedChannels);
  process.setWorkingDirectory(folder);
  process.start(program, arguments);
  process.waitForFinished();
  return QString::fromUtf8(process.readAll());
}

struct Answers : ArchiveQuestions {
  QList<Overwrite> overwrites;
  QStringList passwords, asked;
  Overwrite overwrite(const QString& entry) override {
    asked << entry;
    return overwrites.takeFirst();
  }
  QString password() override {
    asked << "password";
    return passwords.takeFirst();
  }
};

}  // namespace

class TestArchive : public QObject {
  Q_OBJECT
  QTemporaryDir folder_;
  QString at(const QString& name) const { return folder_.filePath(name); }

 private slots:
  void init() {
    folder_ = QTemporaryDir();
    QVERIFY(QDir(folder_.path()).mkdir("out"));
  }

  void roundTripWithUnicodeNames() {
    const QByteArray text = QByteArray("Điểm thi học kỳ 1\n").repeated(20000);
    const QStringList files{write(at("Kết quả đào tạo.bak"), text), write(at("b.txt"), "b")};
    QCOMPARE(zipOf(at("Lưu trữ.zip"), files), ArchiveCode::Ok);
    QVERIFY(QFileInfo(at("Lưu trữ.zip")).size() < text.size() / 20);
    const QString seen = otherProgram("unzip", {"-t", at("Lưu trữ.zip")});
    QVERIFY2(seen.contains("Kết quả đào tạo.bak") && seen.contains("No errors detected"), qPrintable(seen));
    const QByteArray bytes = contentOf(at("Lưu trữ.zip"));
    for (const auto& [name, mark] : {std::pair("Kết quả đào tạo.bak", 8), {"b.txt", 0}})
      QCOMPARE(bytes[bytes.lastIndexOf(name) - 37] & 8, mark);  // that the name is Unicode

    UnzipFiles unzip;
    QCOMPARE(unzip.Unzip(at("Lưu trữ.zip"), at("out")), ArchiveCode::Ok);
    QCOMPARE(contentOf(at("out/Kết quả đào tạo.bak")), text);
    QCOMPARE(QFileInfo(at("out/b.txt")).lastModified().secsTo(QFileInfo(at("b.txt")).lastModified()) / 2, 0);
    QCOMPARE(unzip.ZipFileName, at("Lưu trữ.zip"));
  }

  void theListOfNames() {
    const auto refusal = [](auto call) {
      try {
        call();
      } catch (const ArchiveError& e) {
        return QString("%1 %2 %3").arg(e.number()).arg(e.source(), e.what());
      }
      return QString();
    };
    ZipFiles zip;
    zip.AddFile("A.bak");
    QCOMPARE(refusal([&] { zip.AddFile("a.BAK"); }),
             "-2147219503 ZipFiles::AddFile File is already in Zip List");
    QCOMPARE(refusal([&] { zip.RemoveFile("b"); }),
             "-2147219502 ZipFiles::RemoveFile File is not in Zip List");
    QCOMPARE(zip.ZipFileCount(), 1);
    zip.RemoveFile("a.bak");
    QCOMPARE(zip.ZipFileCount(), 0);
    zip.ZipFileName = at("none.zip");
    QCOMPARE(zip.MakeZipFile(), ArchiveCode::NothingToDo);
    for (int i = 0; i <= 100; ++i) zip.AddFile(QString::number(i));
    QCOMPARE(refusal([&] { zip.MakeZipFile(); }), "9 ZipFiles::MakeZipFile Subscript out of range");
  }

  void updatingKeepsEntriesAndTakesNewerFiles() {
    QCOMPARE(zipOf(at("a.zip"), {write(at("old"), "old"), write(at("same"), "same"), write(at("new"), "1")}),
             0);
    write(at("same"), "touched, but older than its entry");
    QFile same(at("same")), fresh(write(at("new"), "2"));
    QVERIFY(same.open(QIODevice::Append) && fresh.open(QIODevice::Append));
    same.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime);
    fresh.setFileTime(QDateTime::currentDateTime().addDays(1), QFileDevice::FileModificationTime);
    same.close();
    fresh.close();
    QCOMPARE(zipOf(at("a.zip"), {at("same"), at("new")}, true), 0);
    QVERIFY(otherProgram("unzip", {"-t", at("a.zip")}).contains("No errors detected"));
    UnzipFiles().Unzip(at("a.zip"), at("out"));
    QCOMPARE(contentOf(at("out/old")) + contentOf(at("out/same")) + contentOf(at("out/new")), "oldsame2");
    QCOMPARE(zipOf(at("a.zip"), {at("new")}), 0);
    UnzipFiles list;
    list.ExtractList = ZExtractType::ListContents;
    QCOMPARE(list.Unzip(at("a.zip")), 0);
    QCOMPARE(list.GetListing().count("\r\n"), 2);
  }

  void aFailedRunKeepsTheOldArchive() {
    QCOMPARE(zipOf(at("a.zip"), {write(at("good"), "good")}), 0);
    const QByteArray before = contentOf(at("a.zip"));
    QCOMPARE(zipOf(at("a.zip"), {at("good"), at("not there")}), ArchiveCode::ReadFailed);

    QByteArray noise(4 << 20, Qt::Uninitialized);
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(noise.data()), noise.size() / 4);
    write(at("noise"), noise);
    QCOMPARE(zipOf(at("whole.zip"), {at("noise")}), 0);
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit free;
    getrlimit(RLIMIT_FSIZE, &free);
    // As a full disk, in the middle and at the very last byte.
    for (const qint64 room : {qint64(1 << 20), QFileInfo(at("whole.zip")).size() - 1}) {
      const rlimit full{rlim_t(room), free.rlim_max};
      setrlimit(RLIMIT_FSIZE, &full);
      const int code = zipOf(at("a.zip"), {at("noise")});
      setrlimit(RLIMIT_FSIZE, &free);
      QCOMPARE(code, ArchiveCode::WriteFailed);
      QVERIFY(ZipFiles().GetLastMessage().contains("cannot write"));
    }
    QCOMPARE(contentOf(at("a.zip")), before);
    QCOMPARE(QDir(folder_.path()).entryList(QDir::Files).size(), 4);
  }

  void whatTheDiskLosesAtLastReplacesNothing() {
    QCOMPARE(zipOf(at("a.zip"), {write(at("good"), "good")}), 0);
    const QByteArray before = contentOf(at("a.zip"));
    write(at("out/good"), "old");
    diskFailure = EIO;
    const int packed = zipOf(at("a.zip"), {write(at("new"), "new")});
    const QString message = ZipFiles().GetLastMessage();
    const int unpacked = UnzipFiles().Unzip(at("a.zip"), at("out"));
    diskFailure = EINVAL;  // a place that can't say
    const int elsewhere = zipOf(at("b.zip"), {at("good")});
    diskFailure = 0;
    QCOMPARE(packed, ArchiveCode::WriteFailed);
    QVERIFY2(message.contains("Input/output error"), qPrintable(message));
    QCOMPARE(contentOf(at("a.zip")), before);
    QCOMPARE(unpacked, ArchiveCode::WriteFailed);
    QCOMPARE(contentOf(at("out/good")), "old");
    QCOMPARE(elsewhere, ArchiveCode::Ok);
  }

  void memoryStaysFlat() {
    QFile big(at("big.bak"));
    QVERIFY(big.open(QIODevice::WriteOnly) && big.resize(300 << 20));
    rusage before, after;
    getrusage(RUSAGE_SELF, &before);
    QCOMPARE(zipOf(at("big.zip"), {at("big.bak")}), 0);
    getrusage(RUSAGE_SELF, &after);
    QVERIFY(after.ru_maxrss - before.ru_maxrss < 16 << 10);
  }

  void namesThatLeaveTheFolderAreRefused() {
    // The archive is made with harmless names of the same length, which are then written over.
    QCOMPARE(zipOf(at("a.zip"), {write(at("aa_evil"), "x"), write(at("b_evil"), "x"),
                                 write(at("c__evil"), "x"), write(at("fine"), "x")}),
             0);
    QByteArray bytes = contentOf(at("a.zip"));
    write(at("a.zip"),
          bytes.replace("aa_evil", "../evil").replace("b_evil", "/tmp/e").replace("c__evil", "..\\evil"));
    UnzipFiles unzip;
    QCOMPARE(unzip.Unzip(at("a.zip"), at("out")), ArchiveCode::Skipped);
    QCOMPARE(unzip.GetLastMessage().count("refused"), 3);
    QVERIFY(!QFile::exists(at("evil")));
    QCOMPARE(QDir(at("out")).entryList(QDir::Files), QStringList("fine"));
    unzip.HonorDirectories = false;
    QCOMPARE(unzip.Unzip(), ArchiveCode::Ok);
    QCOMPARE(QDir(at("out")).entryList(QDir::Files), QStringList({"e", "evil", "fine"}));
  }

  void questionsBeforeOverwriting() {
    QCOMPARE(zipOf(at("a.zip"), {write(at("1"), "new"), write(at("2"), "new"), write(at("3"), "new"),
                                 write(at("4"), "new")}),
             0);
    for (const char* name : {"out/1", "out/2", "out/3"}) write(at(name), "old");
    using enum ArchiveQuestions::Overwrite;
    Answers answers;
    answers.overwrites = {Yes, No, Cancel};
    UnzipFiles unzip;
    unzip.PromptOverwrite = true;
    unzip.Questions = &answers;
    QCOMPARE(unzip.Unzip(at("a.zip"), at("out")), ArchiveCode::Cancelled);
    QCOMPARE(answers.asked, QStringList({"1", "2", "3"}));
    QCOMPARE(contentOf(at("out/1")) + contentOf(at("out/2")) + contentOf(at("out/3")), "newoldold");
    QVERIFY(!QFile::exists(at("out/4")));

    unzip.PromptOverwrite = unzip.OverWriteFiles = false;
    QCOMPARE(unzip.Unzip(), ArchiveCode::Ok);
    QCOMPARE(contentOf(at("out/2")) + contentOf(at("out/4")), "oldnew");
  }

  void encryptedArchives() {
    write(at("1"), "first"), write(at("2"), "second"), write(at("out/1"), "old");
    otherProgram("zip", {"-P", "bí mật", "a.zip", "1", "2"}, folder_.path());
    Answers answers;
    UnzipFiles unzip;
    unzip.Questions = &answers;
    answers.passwords = {QString()};
    QCOMPARE(unzip.Unzip(at("a.zip"), at("out")), ArchiveCode::BadPassword);
    QCOMPARE(answers.asked.size(), 1);
    answers.passwords = {"sai", "bí mật"};
    QCOMPARE(unzip.Unzip(), ArchiveCode::BadPassword);
    QCOMPARE(contentOf(at("out/1")) + contentOf(at("out/2")), "oldsecond");
    answers.passwords = {"bí mật"};
    QCOMPARE(unzip.Unzip(), ArchiveCode::Ok);
    QCOMPARE(contentOf(at("out/1")), "first");
  }

  void damageIsFound() {
    QCOMPARE(zipOf(at("a.zip"), {write(at("text"), QByteArray("Điểm\n").repeated(1000))}), 0);
    UnzipFiles test;
    test.TestZip = true;
    QCOMPARE(test.Unzip(at("a.zip")), ArchiveCode::Ok);
    QByteArray bytes = contentOf(at("a.zip"));
    bytes[bytes.indexOf("text") + 12] = char(~bytes[bytes.indexOf("text") + 12]);
    write(at("a.zip"), bytes);
    QCOMPARE(test.Unzip(), ArchiveCode::BadArchive);
    write(at("a.zip"), bytes.replace(bytes.indexOf("text") + 4, 2, QByteArray("\3\0", 2)));  // ends at once
    QCOMPARE(test.Unzip(), ArchiveCode::BadArchive);
    QCOMPARE(test.Unzip(at("text")), ArchiveCode::BadArchive);
    QCOMPARE(test.Unzip(at("nowhere")), ArchiveCode::NoArchive);
  }

  void listing() {
    QFile file(write(at("điểm"), QByteArray(4567, 'x')));
    QVERIFY(file.open(QIODevice::Append));
    file.setFileTime(QDateTime(QDate(2014, 3, 5), QTime(9, 7)), QFileDevice::FileModificationTime);
    file.close();
    QCOMPARE(zipOf(at("a.zip"), {at("điểm")}), 0);
    UnzipFiles list;
    list.ExtractList = ZExtractType::ListContents;
    QCOMPARE(list.Unzip(at("a.zip")), 0);
    QCOMPARE(list.GetListing(),
             "Filename:                                           Size     Date     Time      \r\n"
             "điểm                                                 4567  03/05/14   9:07      \r\n");
  }

  void lineEndsOfTexts() {
    QCOMPARE(zipOf(at("a.zip"), {write(at("text"), "a\nb\r\nc\rd")}), 0);
    UnzipFiles unzip;
    unzip.ConvertCRtoCRLF = true;
    QCOMPARE(unzip.Unzip(at("a.zip"), at("out")), 0);
    QCOMPARE(contentOf(at("out/text")), "a\r\nb\r\nc\r\nd");
  }
};

QTEST_GUILESS_MAIN(TestArchive)
#include "tst_archive.moc"
