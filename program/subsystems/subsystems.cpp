#include "program/subsystems/subsystems.h"

#include "program/catalog/windows/commands.h"
#include "program/grades/windows/commands.h"
#include "program/grid/commands.h"
#include "program/shell/windows/commands.h"
#include "program/upgrade/windows/commands.h"

void addAllCommands() {
  CommandRegistry& registry = CommandRegistry::instance();
  catalog::addCommands(registry);
  grades::addCommands(registry);
  gridservices::addCommands(registry);
  shell::addCommands(registry);
  upgrade::addCommands(registry);
}
