#include "rules/upgrade/conversions.h"

namespace upgrade {

const std::vector<Step>& steps2012() {
  static const std::vector<Step> steps = {
      {"17.12.12", {tables("udeKeHoach_Ghichu")}},
      {"26.09.121", {columns("udeHocBong", "stt")}},
      {"26.09.12", {tables("countHit"), routines()}},
      {"10.08.12", {columns("udeTKB_GV", "rade, coithi, ChamThi, Khac")}},
      {"10.05.121", {columns("udeLop", "KhoaTN"), columns("udeKhoaThiCT", "Phach, tui")}},
      {"9.05.121", {fields("udeHoSoSV", "ghichuTN"), fields("udeHosoGV", "MST")}},
      {"27.12.1",
       {columns("udeGioGiang", "maloai, soluong, Tamung, TNCN, KyNhan"), fields("udeHosoGV", "DonViCT")}},
      {"21.12.2", {columns("udeHosoGV", "TKB")}},
      {"21.12.11",
       {tables("udeTKB_GV"), run("update udeTKB set MaGV = (select top 1 s.MaGV from udeTKB_GV s where "
                                 "s.makh = udeTKB.ID order by s.ID) "
                                 "where exists (select 1 from udeTKB_GV s where s.makh = udeTKB.ID)")}},
      {"24.11.11", {columns("udeDonvi", "an")}},
      {"07.10.11", {fields("udeHoSoSV", "CMND, NgayCap, NoiCap")}},
      {"22.9.11", {columns("udeChiTietHP", "IDPhieu")}},
      {"21.8.11", {tables("udeHocPhi")}},
      {"21.7.11", {fields("udeKyLuat", "xet, buocth, HocKy")}},
      {"21.6.13", {markTableIndexes}},
      {"20.05.1", {fields("udeHoSoSV", "QuocTich")}},
      {"11.05.12", {columns("udeHocPhan", "tuChon"), fields("udeHoSoSV", "Noitru, TienVay, GhichuVay")}},
      {"29.7.1", {fields("udeHoSoSV", "TenThuonggoi, QTCTsau")}},
      {"23.02.212", {columns("udeTKB_GV", "Them")}},
      {"04.07.4", {tables("udeTKB_GV"), fillTeacherShares}},
      {"15.7.2", {columns("udeTKB_GV", "LT, TH")}},
      {"8.6.1", {columns("udeHocPhan", "hpdieukien"), columns("udeMienThi", "vangLT, vangTH")}},
      {"24.5.1",
       {columns("udeTieuthuc", "tenE"), columns("udeNganh", "tennganhE"), columns("udeHocPhan", "TenHPE")}},
      {"20.5.1", {columns("udeTieuthuc", "tenE"), columns("udeNganh", "tennganhE")}},
      {"28.4.7", {markContinuousAssessmentMeans}, {}, agreeToConvertMeans},
      {"28.4.1",
       {fields("udeHoSoSV",
               "noiDoan, noiDang, NNBa, NNMe, TenGiaDinh, NNGiaDinh, DCGiaDinh, QTCTTruoc, NgayVaoTruong")}},
      {"20.4.1",
       {onMarkTables(
           "delete from {table} where (maheso is null or maheso = '') and lan = 100 and len(mahp) = 7")}},
      {"30.3.2", {widen("udeTieuthuc", "trongso")}},
      {"9.4.1",
       {onMarkTables("update {table} set lan = 1 where lan is null and len(maheso) > 6 and "
                     "left(right(maheso, 5), 4) in ('KDZZ', 'KD~~')")}},
      {"29.1.1",
       {columns("udeCongThuc", "fMat"), run("update udeCongThuc set fMat = '0.0' where fMat is null")}},
      {"1.12.1", {columns("udeKhoaThi", "hoanthanh")}},
      {"18.11", {tables("udeVanBang, udemauIn, UdeChitietIn")}},
  };
  return steps;
}

}  // namespace upgrade
