#include "program/upgrade/conversions.h"
#include "program/upgrade/marktables.h"
#include "program/upgrade/schema.h"
#include "program/upgrade/shape.h"
#include "program/upgrade/steps/steps.h"

namespace upgrade {
namespace {

void completeTables(Run& run) {
  for (const schema::Table& table : schema::tables()) completeTable(run.db, table.name);
  TaoBangdiem(run.db);
}

void completeIndexes(Run& run) {
  for (const schema::Table& table : schema::tables()) ensureIndexes(run.db, table.name);
}

}  // namespace

const std::vector<Step>& stepsLatest() {
  static const std::vector<Step> steps = {
      {"UPDATE_11.1.2", {completeTables}},
      {"UPDATE_11.1.2_index", {completeIndexes}},
      {"UPDATE_11.1.2_view", {views(), routines()}},
      {"UPDATE_11.1.2_tenviet", {renewNameKeys}},
  };
  return steps;
}

}  // namespace upgrade
