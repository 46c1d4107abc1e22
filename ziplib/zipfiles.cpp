#include "ziplib/zipfiles.h"

#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include <QDirIterator>
#include <QSaveFile>

#include "system/savefile.h"
#include "ziplib/run.h"

namespace {

constexpr int kMostNames = 100;

/// A run that ends early; its reason is in the log already.
struct Failed {
  int code;
};

[[noreturn]] void fail(int code, const QString& reason) {
  runLog().print(reason);
  throw Failed{code};
}

/// The files behind the listed names. Entries carry bare names, so no two may be alike.
QList<QFileInfo> collect(const QStringList& names, bool recurse, const QFileInfo& archive) {
  QList<QFileInfo> files;
  QSet<QString> taken;
  const auto take = [&](const QFileInfo& file) {
    if (file == archive) return;
    if (taken.contains(file.fileName()))
      fail(ArchiveCode::ReadFailed, "two files are named " + file.fileName());
    taken.insert(file.fileName());
    files << file;
  };
  for (const QString& name : names) {
    const QFileInfo file(name);
    if (!file.exists()) fail(ArchiveCode::ReadFailed, "not found: " + name);
    if (!file.isDir()) {
      take(file);
    } else if (recurse) {
      for (QDirIterator each(name, QDir::Files, QDirIterator::Subdirectories); each.hasNext();)
        take(each.nextFileInfo());
    }
  }
  return files;
}

/// Large sizes and Unicode names are each marked only where they occur: some programs refuse an entry with
/// both marks.
void markNext(QuaZip& zip, const QString& entry, quint64 size) {
  zip.setZip64Enabled(size >= 0xF0000000);
  const bool isUnicode = std::ranges::any_of(entry, [](QChar c) { return c.unicode() > 127; });
  zip.setUtf8Enabled(isUnicode);  // writes the name so; of an open archive it leaves out the mark
  (isUnicode ? zipSetFlags : zipClearFlags)(zip.getZipFile(), ZIP_ENCODING_UTF8);
}

void checkCopied(Copied copied, const QString& entry, const QIODevice& from, const QIODevice& archive) {
  if (copied == Copied::ReadFailed)
    fail(ArchiveCode::ReadFailed, "cannot read " + entry + ": " + from.errorString());
  if (copied == Copied::WriteFailed)
    fail(ArchiveCode::WriteFailed, "cannot write " + entry + ": " + archive.errorString());
}

/// Carries the entries of the archive that is there into the new one, as they are, except those that a newer
/// file replaces. The files whose entries were kept leave the list.
void keepEntries(const QString& archive, QuaZip& zip, const QIODevice& target, QList<QFileInfo>& files) {
  QHash<QString, QDateTime> changed;
  for (const QFileInfo& file : std::as_const(files)) changed.insert(file.fileName(), file.lastModified());
  QSet<QString> kept;
  QuaZip old(archive);
  if (!old.open(QuaZip::mdUnzip)) fail(ArchiveCode::BadArchive, "not a zip archive: " + archive);
  for (bool more = old.goToFirstFile(); more; more = old.goToNextFile()) {
    QuaZipFileInfo64 info;
    old.getCurrentFileInfo(&info);
    // An archive's clock ticks in steps of two seconds.
    if (changed.contains(info.name) && info.dateTime.secsTo(changed[info.name]) >= 2) continue;
    markNext(zip, info.name, info.uncompressedSize);
    if (info.isEncrypted()) fail(ArchiveCode::BadArchive, "encrypted, cannot be updated: " + info.name);
    QuaZipFile from(&old), to(&zip);
    int method = 0, level = 0;
    if (!from.open(QIODevice::ReadOnly, &method, &level, true))
      fail(ArchiveCode::BadArchive, "cannot read " + info.name);
    if (!to.open(QIODevice::WriteOnly, QuaZipNewInfo(info), nullptr, info.crc, method, level, true))
      fail(ArchiveCode::WriteFailed, "cannot write " + info.name);
    checkCopied(copyAll(from, to), info.name, from, target);
    to.close();
    if (to.getZipError() != ZIP_OK) fail(ArchiveCode::WriteFailed, "cannot write " + info.name);
    kept.insert(info.name);
  }
  if (old.getZipError() != UNZ_OK) fail(ArchiveCode::BadArchive, "damaged archive: " + archive);
  files.removeIf([&](const QFileInfo& file) { return kept.contains(file.fileName()); });
}

void addFile(const QFileInfo& file, QuaZip& zip, const QIODevice& target,
             const std::function<void(qint64)>& progress) {
  const QString entry = file.fileName();
  QFile from(file.filePath());
  if (!from.open(QIODevice::ReadOnly))
    fail(ArchiveCode::ReadFailed, "cannot read " + entry + ": " + from.errorString());
  markNext(zip, entry, from.size());
  QuaZipFile to(&zip);
  if (!to.open(QIODevice::WriteOnly, QuaZipNewInfo(entry, file.filePath())))
    fail(ArchiveCode::WriteFailed, "cannot write " + entry + ": " + target.errorString());
  checkCopied(copyAll(from, to, {}, progress), entry, from, target);
  to.close();
  if (to.getZipError() != ZIP_OK)
    fail(ArchiveCode::WriteFailed, "cannot write " + entry + ": " + target.errorString());
  runLog().print("adding: " + entry);
}

}  // namespace

void ZipFiles::AddFile(const QString& sFileName) {
  if (names_.contains(sFileName, Qt::CaseInsensitive))
    throw ArchiveError(int(0x800407D1), "ZipFiles::AddFile", "File is already in Zip List");
  names_ << sFileName;
}

void ZipFiles::RemoveFile(const QString& sFileName) {
  if (!names_.removeIf(
          [&](const QString& name) { return name.compare(sFileName, Qt::CaseInsensitive) == 0; }))
    throw ArchiveError(int(0x800407D2), "ZipFiles::RemoveFile", "File is not in Zip List");
}

int ZipFiles::MakeZipFile() {
  QStringList names = names_;
  names.removeAll("querty");
  if (names.size() > kMostNames) throw ArchiveError(9, "ZipFiles::MakeZipFile", "Subscript out of range");
  RootDirectory.clear();
  runLog() = {};
  try {
    QList<QFileInfo> files = collect(names, RecurseFolders, QFileInfo(ZipFileName));
    if (files.isEmpty()) fail(ArchiveCode::NothingToDo, "nothing to do");

    // The new archive grows beside the old one and takes its place only when it is complete and on the disk.
    QSaveFile target(ZipFileName);
    if (!target.open(QIODevice::WriteOnly))
      fail(ArchiveCode::WriteFailed, "cannot write " + ZipFileName + ": " + target.errorString());
    QuaZip zip(&target);
    zip.setAutoClose(false);
    zip.setDataDescriptorWritingEnabled(false);
    if (!zip.open(QuaZip::mdCreate)) fail(ArchiveCode::WriteFailed, "cannot write " + ZipFileName);
    if (UpdatingZip && QFile::exists(ZipFileName)) keepEntries(ZipFileName, zip, target, files);
    for (const QFileInfo& file : std::as_const(files)) addFile(file, zip, target, Progress);
    zip.close();
    if (const QString lost = sys::syncFile(target); !lost.isEmpty())
      fail(ArchiveCode::WriteFailed, "cannot write " + ZipFileName + ": " + lost);
    if (zip.getZipError() != ZIP_OK || !target.commit())
      fail(ArchiveCode::WriteFailed, "cannot write " + ZipFileName + ": " + target.errorString());
    return ArchiveCode::Ok;
  } catch (const Failed& failed) {
    return failed.code;
  }
}

QString ZipFiles::GetLastMessage() const { return runLog().messages; }
