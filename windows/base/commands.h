#pragma once
#include <QList>
#include <QString>
#include <functional>

#include "rules/common/rights.h"

class QWidget;

/// What was chosen in the main window when a command was given: a node of its trees, a study group ("nh") or
/// a record of the clipboard ("hs").
struct TreeChoice {
  QString kind;  ///< "ko", "ng", "no", "lo" ...
  QString code;  ///< faculty or office, major, class or applicant group; of a cohort its major
  QString name;
  QStringList classes;  ///< of a cohort

  // What one window hands to another besides; a window reads what it has a use for.
  QString courseUnit;
  QStringList students;  ///< or applicants; in place of the node's, in this order
  QStringList staff;
  QString plan;
  QString teacher;
  QString print;     ///< kind of print, or the item to print
  qint64 saved = 0;  ///< a stored row to open: a saved search, an exam round, a template
};

/// A window whose command can be given again while it is open, perhaps for another node of the tree.
class TakesChoice {
 public:
  virtual void choose(const TreeChoice& choice) = 0;

 protected:
  ~TakesChoice() = default;
};

/// How a command shows itself.
enum class Opens : quint8 {
  Once,      ///< one window; the next command brings it to the front
  NewEach,   ///< a new window for each command, bound to the chosen node, whose name its caption carries
  Dialog,    ///< modal
  Floating,  ///< one window of its own above the main window; an open one gets the new choice
  Anew,      ///< the same, but an open one makes room for a window on what is chosen now
  Action,    ///< no window
};

/// What must be chosen in the tree before a command can run.
enum class Needs : quint8 {
  Nothing,
  Unit,  ///< a faculty or office
  Major,
  Class,
  ClassOrMajor,
  UnitOrGroup,   ///< the same, or a study group
  ClassOrGroup,  ///< a class or a study group
  ClassMajorOrGroup,
  ApplicantGroup,
  StudyGroup,
};

/// Who may give a command at all; each admits those before it too. What may be done in its window is a matter
/// of the rights there.
enum class Audience : quint8 {
  Admin,
  Clerks,    ///< whose scope is the school, units or cohorts
  Teachers,  ///< whose scope is their own teaching
  Everyone,  ///< also an account without a scope
};

/// One command of the program. Subsystems register theirs in their `commands.cpp`, from where the dispatcher
/// and the rights window have them. Where one stands in the ribbon or a popup is said in
/// windows/shell/menu.cpp; without a place there it shows in the rights window only.
///
///     registry.add({.key = "sys_phong", .caption = "Danh sách phòng học", .opens = Opens::Once,
///                   .rights = Right::Edit | Right::Delete | Right::Print,
///                   .window = [](const TreeChoice&) { return new TKB_Phong; }});
struct Command {
  QString key;
  QString caption;
  Opens opens = Opens::Once;
  Needs needs = Needs::Nothing;
  Needs teacherNeeds = Needs::Nothing;  ///< instead, for whose scope is his own teaching
  int rights = Right::None;             ///< the bits that the rights window offers for it
  Audience audience = Audience::Clerks;
  QString icon;
  std::function<QWidget*(const TreeChoice&)> window;
  std::function<void(const TreeChoice&)> action;
  /// Of a command that opens one of several windows, each once: tells them apart by what was chosen.
  std::function<QString(const TreeChoice&)> variant;
};

class CommandRegistry {
 public:
  static CommandRegistry& instance();
  /// Throws when the key is taken.
  void add(Command command);
  const Command* find(const QString& key) const;
  const QList<Command>& all() const { return commands_; }

 private:
  QList<Command> commands_;
};

/// Shows a window that no command names, such as the preview of a report, among the main window's others. Set
/// by the shell; before that it stands by itself.
extern std::function<void(QWidget* window)> ShowChildForm;

/// Runs a command as a click in the ribbon does: scope and rights are tested, failures shown. Windows use it
/// to open a window of another subsystem. A key that nobody registered is such a failure. Set by the shell.
extern std::function<void(const QString& key, const TreeChoice& choice)> runCommand;
/// The node that is chosen in the main window's tree now, for windows that read again after another one was
/// chosen. Set by the shell.
extern std::function<TreeChoice()> currentChoice;
/// Puts that tree back on a node that was chosen in it. Set by the shell.
extern std::function<void(const TreeChoice& node)> showInTree;

/// Reads the main window's trees anew, after units, majors or classes changed. Set by the shell.
extern std::function<void()> updateTrees;
/// Counts the students there anew, in the classes of these codes only, after they came or went. Set by the
/// shell.
extern std::function<void(const QStringList& codes)> recountInTrees;
