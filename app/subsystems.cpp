#include "program/subsystems/subsystems.h"

#include "program/admissions/windows/commands.h"
#include "program/attendance/windows/commands.h"
#include "program/cards/windows/commands.h"
#include "program/catalog/windows/commands.h"
#include "program/exams/windows/commands.h"
#include "program/grades/windows/commands.h"
#include "program/graduation/windows/commands.h"
#include "program/grid/commands.h"
#include "program/marksheet/windows/commands.h"
#include "program/online/windows/commands.h"
#include "program/plans/windows/commands.h"
#include "program/printcentre/windows/commands.h"
#include "program/records/windows/commands.h"
#include "program/shell/windows/commands.h"
#include "program/statistics/windows/commands.h"
#include "program/timetable/windows/commands.h"
#include "program/transcripts/windows/commands.h"
#include "program/upgrade/windows/commands.h"

void addAllCommands() {
  CommandRegistry& registry = CommandRegistry::instance();
  gridservices::addCommands(registry);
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
