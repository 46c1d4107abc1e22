#pragma once
#include <QList>
#include <QString>
#include <functional>

#include "program/common/rights.h"

class QWidget;

/// What was chosen in the main window when a command was given: a node of its trees, a study group ("nh") or
/// a record of the clipboard ("hs").
struct TreeChoice {
  QString kind;  ///< "ko", "ng", "no", "lo" ...
  QString code;  ///< unit, major, class or applicant group; of a cohort its major
  QString name;
  QStringList classes;  ///< of a cohort
  QString unit;         ///< course unit, when a window opens another one for it
};

/// How a command shows itself.
enum class Opens : quint8 {
  Once,      ///< one window; the next command brings it to the front
  NewEach,   ///< a new window for each command, bound to the chosen node, whose name its caption carries
  Dialog,    ///< modal
  Floating,  ///< one window of its own above the main window
  Anew,      ///< the same, but an open one makes room for a window on what is chosen now
  Action,    ///< no window
};

/// What must be chosen in the tree before a command can run.
enum class Needs : quint8 { Nothing, Unit, Major, Class, ClassOrMajor, ApplicantGroup, StudyGroup };

/// One command of the program. Subsystems register theirs in their `commands.cpp`; the ribbon, the popups,
/// the dispatcher and the rights window are all drawn from the registry, so a key without a window shows
/// nowhere.
///
///     registry.add({.key = "sys_phong", .caption = "Danh sách phòng học", .opens = Opens::Once,
///                   .rights = Right::Edit | Right::Delete | Right::Print,
///                   .window = [](const TreeChoice&) { return new TKB_Phong; }});
struct Command {
  QString key;
  QString caption;
  Opens opens = Opens::Once;
  Needs needs = Needs::Nothing;
  int rights = Right::None;  ///< the bits that the rights window offers for it
  bool adminOnly = false;
  QString icon;
  std::function<QWidget*(const TreeChoice&)> window;
  std::function<void(const TreeChoice&)> action;
};

class CommandRegistry {
 public:
  static CommandRegistry& instance();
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
/// to open a window of another subsystem. Set by the shell.
extern std::function<void(const QString& key, const TreeChoice& choice)> runCommand;
/// The node that is chosen in the main window's tree now, for windows that read again after another one was
/// chosen. Set by the shell.
extern std::function<TreeChoice()> currentChoice;

/// Reads the main window's trees anew, after units, majors or classes changed. Set by the shell.
extern std::function<void()> updateTrees;
