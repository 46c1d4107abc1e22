#include "windows/base/commands.h"

#include <QWidget>

std::function<void(QWidget*)> ShowChildForm = [](QWidget* window) { window->show(); };
std::function<void(const QString&, const TreeChoice&)> runCommand = [](const QString&, const TreeChoice&) {};
std::function<TreeChoice()> currentChoice = [] { return TreeChoice(); };
std::function<void(const TreeChoice&)> showInTree = [](const TreeChoice&) {};
std::function<void()> updateTrees = [] {};
std::function<void(const QStringList&)> recountInTrees = [](const QStringList&) {};

CommandRegistry& CommandRegistry::instance() {
  static CommandRegistry registry;
  return registry;
}

void CommandRegistry::add(Command command) {
  if (find(command.key)) throw std::logic_error("second command " + command.key.toStdString());
  commands_.append(std::move(command));
}

const Command* CommandRegistry::find(const QString& key) const {
  const auto found =
      std::find_if(commands_.begin(), commands_.end(), [&](const Command& c) { return c.key == key; });
  return found == commands_.end() ? nullptr : &*found;
}
