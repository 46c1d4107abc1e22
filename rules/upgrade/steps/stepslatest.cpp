#include "rules/upgrade/conversions.h"
#include "rules/upgrade/groupcodes.h"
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

/// In the row that registers the re-study, from the one beside it.
void keepAbsencesOfFirstStudies(Run& run) {
  QStringList counts{"vangLT", "vangLTK", "vangTH", "vangTHK"};
  for (QString& count : counts)
    count = QString("%1 = (select max(s.%1) from udeMienThi s where s.mahs = udeMienThi.mahs and s.mahp = "
                    "udeMienThi.mahp and isnull(s.Loai, 0) < 3)")
                .arg(count);
  run.db.exec("update udeMienThi set " + counts.join(", ") +
              " where Loai = 3 and isnull(vangLT, 0) + isnull(vangLTK, 0) + isnull(vangTH, 0) + "
              "isnull(vangTHK, 0) = 0");
}

/// Classes that had lost the list of a common exam, as each did that saved its plan without the unit, sat it
/// all the same: the others' lists name them. From now on a class is in it while its own list says so.
void shareCommonExams(Run& run) {
  const QString named =
      "udeHocBong b join udeLop c on b.Thichung <> '' and isnull(c.ketthuc, 0) = 0 and "
      "charindex(',' + c.Malop + ',', ',' + replace(b.Thichung, ' ', '') + ',') > 0 ";
  run.db.exec("insert into udeHocBong (Malop, mahp, stt) select c.Malop, b.mahp, max(b.stt) from " + named +
              "where not exists (select 1 from udeHocBong o where o.Malop = c.Malop and o.mahp = b.mahp) "
              "group by c.Malop, b.mahp");
  run.db.exec("update udeHocBong set Thichung = (select max(b.Thichung) from " + named +
              "where c.Malop = udeHocBong.Malop and b.mahp = udeHocBong.mahp) where ID in "
              "(select min(o.ID) from " +
              named +
              "join udeHocBong o on o.Malop = c.Malop and o.mahp = b.mahp group by o.Malop, o.mahp "
              "having max(isnull(o.Thichung, '')) = '')");
}

}  // namespace

const std::vector<Step>& stepsLatest() {
  static const std::vector<Step> steps = {
      {"UPDATE_11.1.2", {completeTables}},
      {"UPDATE_11.1.2_view", {views(), routines()}},
      // Gets another number whenever a letter gets another key.
      {"UPDATE_11.1.3_tenviet", {renewNameKeys}},
      {"UPDATE_11.1.2_matkhauweb", {addWebPasswords}},
      {"UPDATE_11.1.2_macu", {tables("udeMaCu")}},
      {"UPDATE_11.1.2_nhaptay", {columns("udeKetQua", "nhaptay")}},
      {"UPDATE_11.1.2_chothi", {columns("udeKhoaThiCT", "SoDiem")}},
      // Seats of rounds that only organise rooms counted no marks, also none of studies before.
      {"UPDATE_11.1.3_chothi",
       {run("update udeKhoaThiCT set SoDiem = null where maKT in (select ID from udeKhoaThi where mahp is "
            "null and TotNghiep is null and isnull(thiTuyen, 0) = 0)")}},
      // After the tables. Gets another number whenever the schema gets another index.
      {"UPDATE_11.1.2_index5", {completeIndexes}},
      {"UPDATE_11.1.2_chuyennganh", {categories("LDCN")}},
      {"UPDATE_11.1.3_daidien", {widen("UdeDoiTac", "DaiDien")}},
      // Results that were saved before don't tell who has filled these in.
      {"UPDATE_11.1.3_xetnhaptay",
       {run("update udeKetQua set nhaptay = nhaptay + ' khenthuongxet' where khenthuongxet <> ''"),
        run("update udeKetQua set nhaptay = nhaptay + ' kyLuatxet' where kyLuatxet <> ''")}},
      // Before whatever reads them.
      {"UPDATE_11.1.3_manhom", {restoreGroupCodes}},
      // Whoever has changed his major may have his fee reductions in both records, and they are summed. A
      // graduate's are his own: he gets others in his next study.
      {"UPDATE_11.1.3_miengiam",
       {run("delete from udemiengiam where exists (select 1 from udeMaCu r "
            "join udeHoSoSV o on o.ID = r.IDHoSo join udeHoSoSV s on s.mahs = r.Ma "
            "join udemiengiam n on n.mahs = o.mahs where r.Ma = udemiengiam.mahs and s.luu = 1 "
            "and o.ID > s.ID and left(o.mahs, 5) <> left(s.mahs, 5) "
            "and n.HocKy = udemiengiam.HocKy and n.Doituong = udemiengiam.Doituong) "
            "and not exists (select 1 from udeVanBang d where d.mahs = udemiengiam.mahs and d.xeploai <> '' "
            "and d.xeploai not like N'Không%') and not exists (select 1 from udeHoSoSV g join udeTieuthuc t "
            "on t.ma = g.lydoluu where g.mahs = udemiengiam.mahs and g.luu = 1 "
            "and (t.trongso = 10 or t.ten like N'Tốt nghiệp%'))")}},
      // Marks that were set aside lost their registration when somebody was exempted or banned later. They
      // stay with whoever has new ones: registered, he would count as having studied the unit again.
      {"UPDATE_11.1.3_diemcat",
       {onMarkTables(
           "insert into udeMienThi (mahs, mahp, Loai, solan, LePhi) select distinct m.mahs, "
           "right(rtrim(m.maheso), 7), 3, 1, 0 from {table} m where m.mahp like 'LAN_' "
           "and not exists (select 1 from udeMienThi r where r.mahs = m.mahs "
           "and r.mahp = right(rtrim(m.maheso), 7) and r.Loai = 3) "
           "and not exists (select 1 from {table} n where n.mahs = m.mahs "
           "and n.mahp = right(rtrim(m.maheso), 7) and n.diem is not null)")}},
      // Whoever studies a unit again does so in the group that he joined last, or with a class.
      {"UPDATE_11.1.3_hoclai",
       {columns("udeLopHocPhanCT", "hoclai"),
        run("update udeLopHocPhanCT set hoclai = 1 where isnull(Huy, 0) = 0 and exists (select 1 from "
            "udeMienThi r where r.mahs = udeLopHocPhanCT.mahs and r.mahp = left(udeLopHocPhanCT.malopHP, 7) "
            "and r.Loai = 3) and not exists (select 1 from udeHocLai h where h.mahs = udeLopHocPhanCT.mahs "
            "and h.mahp = left(udeLopHocPhanCT.malopHP, 7)) and not exists (select 1 from udeLopHocPhanCT o "
            "where o.mahs = udeLopHocPhanCT.mahs and left(o.malopHP, 7) = left(udeLopHocPhanCT.malopHP, 7) "
            "and isnull(o.Huy, 0) = 0 and o.ID > udeLopHocPhanCT.ID)")}},
      // But not where his classmates study it for the first time, as he did.
      {"UPDATE_11.1.3_hoclan1",
       {run("update udeLopHocPhanCT set hoclai = null where hoclai = 1 and exists (select 1 from "
            "udeLopHocPhanCT c where c.malopHP = udeLopHocPhanCT.malopHP and isnull(c.Huy, 0) = 0 and "
            "left(c.mahs, 10) = left(udeLopHocPhanCT.mahs, 10) and not exists (select 1 from udeMienThi r "
            "where r.mahs = c.mahs and r.mahp = left(c.malopHP, 7) and r.Loai = 3))")}},
      {"UPDATE_11.1.3_solanthi", {columns("udeLopHocPhanCT", "SoLanThi")}},
      // All that has been missed by then counts for the first study.
      {"UPDATE_11.1.3_vanglan1", {keepAbsencesOfFirstStudies}},
      // Where each user has one of his own, ADMIN's counts, or else the one that most have chosen.
      {"UPDATE_11.1.3_thumucanh",
       {run("delete from udeConfig where VarName = 'pathanh' and isnull(VarValue, '') = ''"),
        run("insert into udeConfig (VarName, VarValue) select top 1 'pathanh', c.VarValue from udeConfig c "
            "left join udeHosoGV a on c.VarName = rtrim(a.mahs) + 'pathanh' and a.account = 'ADMIN' "
            "where c.VarName like '_%pathanh' and c.VarValue <> '' and not exists "
            "(select 1 from udeConfig s where s.VarName = 'pathanh') group by c.VarValue "
            "order by count(a.mahs) desc, count(*) desc, c.VarValue")}},
      {"UPDATE_11.1.3_tuchoi", {columns("udeVanBang", "nhaptay")}},
      // Groups that were made by hand in spring had their term there for a while.
      {"UPDATE_11.1.3_kynhom", {run("update udeLopHocPhan set idcode = null where len(idcode) = 5")}},
      {"UPDATE_11.1.3_listacc", {widen("udeSysFields", "listacc")}},
      // Records refuse a reprimand without a weight. With this one it still lowers nothing.
      {"UPDATE_11.1.3_khientrach",
       {run("update udeTieuthuc set trongso = 0.5 where ma like 'KL%' and ten like N'Khiển trách%' and "
            "isnull(trongso, 0) = 0")}},
      // Only who worked with a part of the school had his own name under papers.
      {"UPDATE_11.1.3_nguoilap",
       {run("update udeConfig set VarName = 'NguoiLap1' + left(VarName, 7) where VarName like "
            "'_______/NguoiLap1'")}},
      {"UPDATE_11.1.3_thichung", {widen("udeHocBong", "Thichung"), shareCommonExams}},
      {"UPDATE_11.1.2_kiemtra", {restoreResultsOfTests}},  // asks whether the next has run before
      {kRemovalMarker, {removeResultsBeforeExam}, {}, agreeToRemoveResults},
      {"UPDATE_11.1.3_ketquahp", {}, {}, judgeFailuresAnew},
      {"UPDATE_11.1.2_ketqua", {}, {}, renewResults},
  };
  return steps;
}

}  // namespace upgrade
