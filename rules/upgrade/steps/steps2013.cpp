#include "rules/upgrade/conversions.h"

namespace upgrade {

const std::vector<Step>& steps2013() {
  static const std::vector<Step> steps = {
      {"11.07.14a1", {categories("CN"), fields("udeHoSoSV", "ChuyenNganhChinh")}},
      {"07.07.14", {columns("udeVanBang", "CvNguoiKy")}},
      {"09.05.151",
       {fields("udeHosoGV", "nick, Email, koHienweb"),
        run("update udeSysFields set hidden = 0 where TenField in ('Account', 'matkhau', 'Tunhanxet')")}},
      // Graduation components and course-unit groups have codes of their own and never stand in a curriculum,
      // and a major whose curriculum was never entered says nothing about its students' entries.
      {"04.03.14",
       {run("delete from udeMienThi where len(mahp) = 7 and left(mahp, 2) <> 'TN' and exists "
            "(select 1 from udeNganh_HocPhan c where c.manganh = left(udeMienThi.mahs, 5)) and not exists "
            "(select 1 from udeNganh_HocPhan c where c.manganh = left(udeMienThi.mahs, 5) and c.mahp = "
            "udeMienThi.mahp)")}},
      {"09.11.13", {columns("udeTKB_GV", "NgayNhapDiem")}},
      {"09.09.131", {run("update udeMienThi set Loai = null where Loai = 4"), columns("udeHocPhan", "ID")}},
      {"07.08.13", {widen("udeChiTietHP", "Khoan")}},
      {"31.07.13", {keepOneField("Noitru"), widen("udeNganhdiem", "tendiem")}},
      {"10.06.13",
       {columns("udeKhoaThiCT", "Ghichu, sttPhong"), columns("udeKhoaThi", "tcThi, ngaythi, Ghichu")}},
      {"10.05.13", {columns("udeLop", "KhoaTN"), columns("udeKhoaThiCT", "Phach, tui")}},
      {"22.05.13", {columns("udeBaoCao", "VeViec2"), columns("udeNganh", "KhoaQuanly")}},
      {"21.04.13", {fields("udeHoSoSV", "NoiCongtac")}},
      {"24.04.13", {widen("udeRights", "mahs")}},
      {"22.04.131", {categories("HA"), widen("udeConfig", "VarValue"), columns("udeHocPhan", "MaMonHoc")}},
      {"11.04.13", {tables("udeLockRL")}},
      {"25.03.13", {columns("udemauIn", "Loai"), columns("UdeChitietIn", "Canhle")}},
      {"21.03.13", {columns("udeLop", "NgayThiTN, DiaDiemTN")}},
      {"05.03.13", {columns("udeMienThi", "vangLTK, vangTHK")}},
      {"19.02.13", {columns("udeTieuthuc", "an")}},
      {"11.01.13", {columns("udeHosoGV", "Pass, nick")}},
  };
  return steps;
}

}  // namespace upgrade
