#pragma once
#include <QString>
#include <stdexcept>

// What `ZipFiles` and `UnzipFiles` share.

/// A call that could not be carried out as asked. A run that fails raises nothing: it answers an
/// `ArchiveCode`.
class ArchiveError : public std::runtime_error {
 public:
  ArchiveError(int number, const char* source, const char* description)
      : std::runtime_error(description), number_(number), source_(source) {}

  int number() const { return number_; }
  const char* source() const { return source_; }  ///< the member that raised it, "ZipFiles::AddFile"

 private:
  int number_;
  const char* source_;
};

/// Results of a run; the reason of a failure is in `GetLastMessage`.
namespace ArchiveCode {
enum : int {
  Ok = 0,
  Skipped = 1,  ///< entries were refused or could not be written; the others are done
  BadArchive = 3,
  NoArchive = 9,
  NothingToDo = 12,
  WriteFailed = 14,
  ReadFailed = 18,
  Cancelled = 80,  ///< by the answer to the overwrite question
  BadPassword = 82,
};
}

/// What a run may ask while it works. A caller without a screen, or a test, gives answers of its own.
class ArchiveQuestions {
 public:
  enum class Overwrite : int { No = 100, Yes = 102, Cancel = 104 };

  virtual ~ArchiveQuestions() = default;
  virtual Overwrite overwrite(const QString& entry) = 0;
  /// Empty when the user has none: no further question comes in the same run.
  virtual QString password() = 0;

  /// Asks the user with modal boxes.
  static ArchiveQuestions& boxes();
};
