#include "ziplib/unzipfiles.h"

#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QDir>
#include <QSaveFile>

#include "system/savefile.h"
#include "ziplib/run.h"

namespace {

constexpr auto kHeading =
    "Filename:                                           Size     Date     Time      \r\n";

QString listingLine(const QuaZipFileInfo64& info) {
  return info.name.left(50).leftJustified(50) +
         QString::number(info.uncompressedSize).rightJustified(7).right(7) +
         info.dateTime.toString("  MM/dd/yy  ") +
         QString::number(info.dateTime.time().hour()).rightJustified(2) +
         info.dateTime.toString(":mm").leftJustified(9) + "\r\n";
}

/// Where an entry goes under the target folder; empty when it would leave it.
QString placeOf(QString name, const UnzipFiles& options) {
  name.replace('\\', '/');  // some programs write their own system's separator
  if (!options.HonorDirectories) name = name.section('/', -1);
  if (options.SpaceToUnderScore) name.replace(' ', '_');
  const bool hasDrive = name.size() > 1 && name[1] == ':';
  const QString place = QDir::cleanPath(name);
  return place.startsWith('/') || hasDrive || place == ".." || place.startsWith("../") ? QString() : place;
}

/// Ends every line with CR LF, whatever it ended with; `lastCr` carries over from block to block.
void endLines(QByteArray& block, bool& lastCr) {
  QByteArray changed;
  changed.reserve(block.size() + block.size() / 16);
  for (const char c : std::as_const(block)) {
    if (c == '\r' || (c == '\n' && !lastCr)) changed += "\r\n";
    if (c != '\r' && c != '\n') changed += c;
    lastCr = c == '\r';
  }
  block = changed;
}

/// One run over an archive: what it has learnt from the answers so far.
class Extraction {
 public:
  Extraction(const UnzipFiles& options, QuaZip& zip) : options_(options), zip_(zip) {}

  int run() {
    int result = ArchiveCode::Ok;
    for (bool more = zip_.goToFirstFile(); more; more = zip_.goToNextFile()) {
      QuaZipFileInfo64 info;
      zip_.getCurrentFileInfo(&info);
      const int code = options_.ExtractList == ZExtractType::ListContents ? list(info) : take(info);
      if (code == ArchiveCode::Cancelled) return code;
      result = std::max(result, code);
    }
    return zip_.getZipError() == UNZ_OK
               ? result
               : failed(ArchiveCode::BadArchive, "damaged archive", zip_.getZipName());
  }

 private:
  static int failed(int code, const char* reason, const QString& name) {
    runLog().print(QLatin1String(reason) + ": " + name);
    return code;
  }

  static int list(const QuaZipFileInfo64& info) {
    if (runLog().listing.isEmpty()) runLog().listing = kHeading;
    runLog().listing += listingLine(info);
    return ArchiveCode::Ok;
  }

  int take(const QuaZipFileInfo64& info) {
    const bool isFolder = info.name.endsWith('/') || info.name.endsWith('\\');
    if (options_.TestZip || options_.WriteToStdOut) {
      if (isFolder) return ArchiveCode::Ok;
      if (options_.TestZip) {
        struct Nowhere : QIODevice {
          qint64 readData(char*, qint64) override { return -1; }
          qint64 writeData(const char*, qint64 size) override { return size; }
        } nowhere;
        nowhere.open(QIODevice::WriteOnly);
        return read(info, nowhere, "testing");
      }
      QFile out;
      if (!out.open(stdout, QIODevice::WriteOnly))
        return failed(ArchiveCode::WriteFailed, "cannot write", info.name);
      return read(info, out, "writing");
    }

    const QString place = placeOf(info.name, options_);
    if (isFolder && !options_.HonorDirectories) return ArchiveCode::Ok;
    if (place.isEmpty())
      return failed(ArchiveCode::Skipped, "refused, leads out of the target folder", info.name);
    const QFileInfo file(QDir(options_.ExtractDir), place);
    if (!QDir().mkpath(isFolder ? file.filePath() : file.path()))
      return failed(ArchiveCode::WriteFailed, "cannot make the folder of", info.name);
    if (isFolder) return ArchiveCode::Ok;

    const ArchiveQuestions::Overwrite write = mayWrite(info, file);
    if (write == ArchiveQuestions::Overwrite::Cancel)
      return failed(ArchiveCode::Cancelled, "cancelled at", info.name);
    if (write == ArchiveQuestions::Overwrite::No) return ArchiveCode::Ok;
    QSaveFile out(file.filePath());
    if (!out.open(QIODevice::WriteOnly)) return failed(ArchiveCode::WriteFailed, "cannot write", info.name);
    if (const int code = read(info, out, "extracting"); code != ArchiveCode::Ok) return code;
    const bool whole = sys::syncFile(out).isEmpty();
    out.setFileTime(info.dateTime, QFileDevice::FileModificationTime);
    return whole && out.commit() ? ArchiveCode::Ok
                                 : failed(ArchiveCode::WriteFailed, "cannot write", info.name);
  }

  ArchiveQuestions::Overwrite mayWrite(const QuaZipFileInfo64& info, const QFileInfo& file) const {
    using enum ArchiveQuestions::Overwrite;
    if (!file.exists()) return options_.ExtractNewer ? No : Yes;
    if (options_.ExtractNewer || options_.ExtractOnlyNewer)
      return file.lastModified().secsTo(info.dateTime) > 0 ? Yes : No;
    if (options_.PromptOverwrite) return options_.Questions->overwrite(info.name);
    return options_.OverWriteFiles ? Yes : No;
  }

  int read(const QuaZipFileInfo64& info, QIODevice& to, const char* doing) {
    if (info.isEncrypted() && password_.isEmpty()) {
      if (!noPassword_) password_ = options_.Questions->password().toUtf8();
      noPassword_ = password_.isEmpty();
      if (noPassword_) return failed(ArchiveCode::BadPassword, "no password for", info.name);
    }
    QuaZipFile from(&zip_);
    if (!from.open(QIODevice::ReadOnly, info.isEncrypted() ? password_.constData() : nullptr))
      return failed(ArchiveCode::BadArchive, "cannot read", info.name);
    std::function<void(QByteArray&)> change;
    if (options_.ConvertCRtoCRLF && info.internalAttr & 1)
      change = [lastCr = false](QByteArray& block) mutable { endLines(block, lastCr); };
    const Copied copied = copyAll(from, to, change);
    const bool isWhole = from.atEnd();  // `close` compares nothing of an entry that ends early
    from.close();
    if (copied == Copied::WriteFailed) return failed(ArchiveCode::WriteFailed, "cannot write", info.name);
    if (copied == Copied::ReadFailed || !isWhole || from.getZipError() != UNZ_OK) {
      if (!info.isEncrypted()) return failed(ArchiveCode::BadArchive, "damaged", info.name);
      password_.clear();  // the next encrypted entry asks again
      return failed(ArchiveCode::BadPassword, "wrong password for", info.name);
    }
    if (options_.MessageLevel == ZMessageLevel::All) {
      const QString sizes = QString("  (%1 of %2 bytes)").arg(info.compressedSize).arg(info.uncompressedSize);
      runLog().print(QLatin1String(doing) + ": " + info.name + (options_.Verbose ? sizes : QString()));
    }
    return ArchiveCode::Ok;
  }

  const UnzipFiles& options_;
  QuaZip& zip_;
  QByteArray password_;
  bool noPassword_ = false;
};

}  // namespace

int UnzipFiles::Unzip(const QString& sZipFileName, const QString& sExtractDir) {
  if (!sZipFileName.isEmpty()) ZipFileName = sZipFileName;
  if (!sExtractDir.isEmpty()) ExtractDir = sExtractDir;
  runLog() = {};
  QuaZip zip(ZipFileName);
  if (!zip.open(QuaZip::mdUnzip)) {
    const bool exists = QFile::exists(ZipFileName);
    runLog().print((exists ? "not a zip archive: " : "not found: ") + ZipFileName);
    return exists ? ArchiveCode::BadArchive : ArchiveCode::NoArchive;
  }
  if (DisplayComment && !zip.getComment().isEmpty()) runLog().print(zip.getComment());
  const int result = Extraction(*this, zip).run();
  if (MessageLevel != ZMessageLevel::NoMessages && result == ArchiveCode::Ok)
    runLog().print(QString("%1 entries done").arg(zip.getEntriesCount()));
  return result;
}

QString UnzipFiles::GetLastMessage() const { return runLog().messages; }

QString UnzipFiles::GetListing() const { return runLog().listing; }
