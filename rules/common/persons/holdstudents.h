#pragma once
#include <QObject>
#include <QStringList>

// A code passes on: when a student moves to another class or is deleted, the next new one gets it. A window
// that stayed open still shows the old student there, and what is typed beside that name must not land on the
// new one. So every window remembers from which records it read its students, by itself, and whatever writes
// for students by their codes calls `holdStudents` first.

/// Inside a transaction: until it ends nobody moves or deletes these students. Refuses codes that are no
/// longer those of the students whom the window shows.
void holdStudents(const QStringList& students);
/// Whether a code is still that of the student whom the window shows, for a rule that reads the records
/// anyway.
bool isWhomWindowShows(const QString& code, qint64 record);
/// What to tell the user about a code that is somebody else's by now.
QString codePassedOn(const QString& code);

/// Whoever reads lists of students for windows tells the record behind each code. Inside a transaction rules
/// read for themselves, which changes nothing on the screen.
void noteStudent(const QString& code, qint64 record);

/// The program's clipboard keeps students longer than any window. It stands among the windows as one of them:
/// what is done to those whom it holds is done under `ActingWindow(programClipboard())`.
const QObject* programClipboard();
/// Says that the clipboard took these students from the acting window, with the records that this one shows.
void noteClipped(const QStringList& students);

/// While it lives, students are read and written for this window, or the one that this is a part of.
class ActingWindow {
 public:
  explicit ActingWindow(const QObject* part);
  ~ActingWindow();
  ActingWindow(const ActingWindow&) = delete;

  /// A window reads already while it is being built, and then acts until it is shown.
  static void begin(const QObject* window);
  static void end(const QObject* window);

 private:
  const QObject* before_;
};
