#include "program/upgrade/marktables.h"
#include "program/upgrade/schema.h"
#include "program/upgrade/shape.h"
#include "program/upgrade/steps.h"

namespace upgrade {
namespace {

void completeSchool(Run& run) {
  for (const schema::Table& table : schema::tables()) {
    completeTable(run.db, table.name);
    ensureIndexes(run.db, table.name);
  }
  TaoBangdiem(run.db);
}

}  // namespace

const std::vector<Step>& stepsLatest() {
  static const std::vector<Step> steps = {
      {"UPDATE_11.1.2", {completeSchool, views(), routines()}},
  };
  return steps;
}

}  // namespace upgrade
