#include "rules/upgrade/conversions.h"
#include "rules/upgrade/marktables.h"
#include "rules/upgrade/resultsteps.h"
#include "rules/upgrade/schema.h"
#include "rules/upgrade/shape.h"
#include "rules/upgrade/steps/steps.h"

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
      {"UPDATE_11.1.2_view", {views(), routines()}},
      {"UPDATE_11.1.2_tenviet", {renewNameKeys}},
      {"UPDATE_11.1.2_matkhauweb", {addWebPasswords}},
      {"UPDATE_11.1.2_macu", {tables("udeMaCu")}},
      {"UPDATE_11.1.2_nhaptay", {columns("udeKetQua", "nhaptay")}},
      {"UPDATE_11.1.2_chothi", {columns("udeKhoaThiCT", "SoDiem")}},
      // After the tables. Gets another number whenever the schema gets another index.
      {"UPDATE_11.1.2_index4", {completeIndexes}},
      {"UPDATE_11.1.2_chuyennganh", {categories("LDCN")}},
      {"UPDATE_11.1.3_daidien", {widen("UdeDoiTac", "DaiDien")}},
      {"UPDATE_11.1.2_kiemtra", {restoreResultsOfTests}},  // asks whether the next has run before
      {kRemovalMarker, {removeResultsBeforeExam}, {}, agreeToRemoveResults},
      {"UPDATE_11.1.2_ketqua", {}, {}, renewResults},
  };
  return steps;
}

}  // namespace upgrade
