#include "rules/upgrade/shape.h"
#include "rules/upgrade/steps/steps.h"

namespace upgrade {

const std::vector<Step>& stepsTimetable() {
  static const std::vector<Step> steps = {
      {"UPDATE_03.11.1411", {routines()}},
      {"21.12.22",
       {categories("VT, LP"), tables("udeDiemLock"),
        [](Run& run) {
          dropColumns(run.db, "udeTKB", {"LopHP", "malopHP", "tenLopHP"});
        },
        widen("udeTKB", "Malop"),
        columns("udeTKB", "RB_Ca, RB_Tiet, RB_KieuPhong, Sotiet, XepLich, ViTri, LopTachGhep, soluong"),
        columns("udeHocPhan", "loaiPhong, tietTuan, tietLTTuan, tietTHTuan"),
        columns("udePhongHoc", "loaiPhong, sochohoc, sochothi, Tang, XepLich, ViTri, stt, sua"),
        tables("TKB_TKB, TKB_NgayNghi, TKB_RBuoc_GV")}},
      {"03.01.12",
       {columns("TKB_RBuoc_GV", "MaGV, UuTien, T2, T3, T4, T5, T6, T7, T8, ViTri, Tang, idcode, Loai")}},
  };
  return steps;
}

}  // namespace upgrade
