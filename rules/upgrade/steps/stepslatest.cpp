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
      {"UPDATE_11.1.2_index3", {completeIndexes}},
      {"UPDATE_11.1.2_chuyennganh", {categories("LDCN")}},
      {"UPDATE_11.1.3_daidien", {widen("UdeDoiTac", "DaiDien")}},
      // Whoever studies a unit again does so in the group that he joined last.
      {"UPDATE_11.1.3_hoclai",
       {columns("udeLopHocPhanCT", "hoclai"),
        run("update udeLopHocPhanCT set hoclai = 1 where isnull(Huy, 0) = 0 and exists (select 1 from "
            "udeMienThi r where r.mahs = udeLopHocPhanCT.mahs and r.mahp = left(udeLopHocPhanCT.malopHP, 7) "
            "and r.Loai = 3) and not exists (select 1 from udeLopHocPhanCT o where o.mahs = "
            "udeLopHocPhanCT.mahs and left(o.malopHP, 7) = left(udeLopHocPhanCT.malopHP, 7) and "
            "isnull(o.Huy, 0) = 0 and o.ID > udeLopHocPhanCT.ID)")}},
      {"UPDATE_11.1.2_kiemtra", {restoreResultsOfTests}},  // asks whether the next has run before
      {kRemovalMarker, {removeResultsBeforeExam}, {}, agreeToRemoveResults},
      {"UPDATE_11.1.2_ketqua", {}, {}, renewResults},
  };
  return steps;
}

}  // namespace upgrade
