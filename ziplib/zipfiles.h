#pragma once
#include <QStringList>
#include <functional>

#include "ziplib/archive.h"

/// Makes a zip archive from a list of files:
///
///     ZipFiles zip;
///     zip.ZipFileName = "/backup/school.zip";
///     zip.AddFile("/backup/school.bak");
///     if (zip.MakeZipFile() != ArchiveCode::Ok) report(zip.GetLastMessage());
///
/// Entries are compressed and carry the files' bare names. An archive that stood there before is replaced
/// only by a complete new one, whatever happens on the way. The list and the options survive `MakeZipFile`.
class ZipFiles {
 public:
  QString ZipFileName;
  /// Keeps the entries of an archive that is there, and replaces one only by a newer file; otherwise it is
  /// made anew.
  bool UpdatingZip = false;
  bool RecurseFolders = false;  ///< takes the files under a listed folder; otherwise folders are passed over
  bool Encrypted = false;       ///< kept for the caller; entries are never encrypted
  bool IncludeSystemFiles = false;  ///< kept for the caller; hidden files under a folder are left out
  QString RootDirectory = "\\";     ///< kept for the caller; emptied by `MakeZipFile`
  std::function<void(qint64 bytes)> Progress;  ///< hears the bytes read, a block at a time

  /// Throws `ArchiveError` when the name is listed already, in any letter case. "querty" is a reserved name.
  void AddFile(const QString& sFileName);
  /// Throws `ArchiveError` when the name is not listed.
  void RemoveFile(const QString& sFileName);
  int ZipFileCount() const { return int(names_.size()) - 1; }

  /// Answers an `ArchiveCode`. Throws `ArchiveError` for more than 100 names.
  int MakeZipFile();
  /// Everything the last run on this thread, of either class, had to say.
  QString GetLastMessage() const;

 private:
  QStringList names_{"querty"};
};
