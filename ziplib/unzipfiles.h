#pragma once
#include <QString>

#include "ziplib/archive.h"

enum class ZMessageLevel : int { All, Less, NoMessages };
enum class ZExtractType : int { Extract, ListContents };
enum class ZPrivilege : int { Ignore, ACL, Privileges };

/// Extracts, tests or lists a zip archive, also an encrypted one. Files are written whole or not at all: a
/// damaged entry or a full disk leaves an existing file as it was. Entries whose names lead out of the target
/// folder are refused.
class UnzipFiles {
 public:
  QString ZipFileName;
  QString ExtractDir;  ///< the current folder when empty
  ZExtractType ExtractList = ZExtractType::Extract;
  bool TestZip = false;        ///< reads every entry to its end and writes nothing
  bool WriteToStdOut = false;  ///< sends the entries' data to standard output

  // What happens to files that exist, the first that is set: a file is replaced by newer entries only, after
  // a question, always; with none of them it stays.
  bool ExtractNewer = false;  ///< and entries without a file are passed over
  bool ExtractOnlyNewer = false;
  bool PromptOverwrite = false;
  bool OverWriteFiles = true;

  bool HonorDirectories = true;  ///< makes the archive's folders; otherwise all files land in one
  bool SpaceToUnderScore = false;
  bool ConvertCRtoCRLF = false;  ///< every line of an entry marked as text ends with CR LF

  ZMessageLevel MessageLevel = ZMessageLevel::NoMessages;  ///< failures are told at every level
  bool DisplayComment = false;
  bool Verbose = false;  ///< sizes with each entry's message

  bool CaseSensitive = true;                  ///< kept for the caller; the whole archive is always taken
  ZPrivilege Privilege = ZPrivilege::Ignore;  ///< kept for the caller; files get the user's own rights

  /// Not owned.
  ArchiveQuestions* Questions = &ArchiveQuestions::boxes();

  /// Answers an `ArchiveCode`. An argument that is not empty replaces the member of its name for good.
  int Unzip(const QString& sZipFileName = {}, const QString& sExtractDir = {});
  /// Everything the last run on this thread, of either class, had to say.
  QString GetLastMessage() const;
  /// The lines that a run with `ListContents` made: name, size, date and time of each entry under a heading.
  QString GetListing() const;
};
