#pragma once
#include "windows/base/commands.h"

namespace ui {
class WindowArea;
}

namespace shell {

/// Carries out commands: tests scope and tree choice, opens their windows in the main window's area or brings
/// an open one to the front.
class Dispatcher {
 public:
  /// `showTree` is called when the user has to choose something there first.
  Dispatcher(ui::WindowArea& area, std::function<void()> showTree);
  void run(const QString& key, const TreeChoice& choice);

 private:
  void open(const Command& command, const TreeChoice& choice);
  ui::WindowArea& area_;
  std::function<void()> showTree_;
};

/// Whether a command can be given for a study group.
bool takesGroup(const Command& command);
/// What a command misses in the tree, as a sentence for the user; empty when it can run.
QString missingChoice(const Command& command, const TreeChoice& choice);

}  // namespace shell
