#include "program/subsystems/subsystems.h"

#include "program/catalog/commands.h"
#include "program/grades/commands.h"
#include "program/grid/commands.h"
#include "program/shell/commands.h"
#include "program/upgrade/commands.h"

void addAllCommands() {
  CommandRegistry& registry = CommandRegistry::instance();
  catalog::addCommands(registry);
  grades::addCommands(registry);
  gridservices::addCommands(registry);
  shell::addCommands(registry);
  upgrade::addCommands(registry);
}
