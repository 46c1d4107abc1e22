#include "app/subsystems.h"

#include "windows/admissions/commands.h"
#include "windows/attendance/commands.h"
#include "windows/cards/commands.h"
#include "windows/catalog/commands.h"
#include "windows/exams/commands.h"
#include "windows/grades/commands.h"
#include "windows/graduation/commands.h"
#include "windows/marksheet/commands.h"
#include "windows/online/commands.h"
#include "windows/plans/commands.h"
#include "windows/printcentre/commands.h"
#include "windows/records/commands.h"
#include "windows/shared/commands.h"
#include "windows/shell/commands.h"
#include "windows/statistics/commands.h"
#include "windows/timetable/commands.h"
#include "windows/transcripts/commands.h"
#include "windows/upgrade/commands.h"

void addAllCommands() {
  CommandRegistry& registry = CommandRegistry::instance();
  shared::addCommands(registry);
  grades::addCommands(registry);
  upgrade::addCommands(registry);
  catalog::addCommands(registry);
  records::addCommands(registry);
  plans::addCommands(registry);
  timetable::addCommands(registry);
  exams::addCommands(registry);
  marksheet::addCommands(registry);
  attendance::addCommands(registry);
  transcripts::addCommands(registry);
  graduation::addCommands(registry);
  admissions::addCommands(registry);
  online::addCommands(registry);
  statistics::addCommands(registry);
  cards::addCommands(registry);
  printcentre::addCommands(registry);
  shell::addCommands(registry);
}
