#include "rules/upgrade/conversions.h"

namespace upgrade {

const std::vector<Step>& steps2016() {
  static const std::vector<Step> steps = {
      {"UPDATE_19.07.179", {dropEmptyLeftovers, markTableColumns("ketqua")}},
      {"UPDATE_01.7.2017_1", {widen("udeSysFields", "listacc"), columns("udeKhoaThi", "thiTuyen")}},
      {"UPDATE_20.04.171",
       {columns("udeChiTietHP", "LoaiTK"), columns("udeDonvi", "Quydinhmoi"),
        columns("udeNganhdiem", "chuyende"), columns("udeMienThi", "solan")}},
      {"UPDATE_01.04.20171", {fields("udeHoSoSV", "hsxt_HoKhau"), widen("udeKhoaThiCT", "mahp")}},
      {"UPDATE_16.02.1713",
       {tables("udeKhoaLich"), columns("udeTKBCT", "ngayluu, Nguoidung"), fields("udeHoSoSV", "tamtru"),
        widen("udeConfig", "VarValue")}},
      {"UPDATE_11.02.171", {categories("DK, KS"), columns("udeHoSoSV", "account, Pass")}},
      {"UPDATE_30.12.16", {columns("udeQuyenThu", "IsDay")}},
      {"UPDATE_13.10.161",
       {fields("udeHosoGV", "SoHD"), widen("udeThucTap", "Congty"), columns("udeTKBCT", "IsLichThi"),
        columns("udeGiamSat", "maytinh, IP"), views()}},
      {"UPDATE_5.10.16", {tables("udeThucTap"), convertExamDates}},
      {"UPDATE_25.09.16",
       {columns("udeHocPhan", "tietkiemtra"),
        run("update udeMucHP set mahedt = right(mahedt, 1) where len(mahedt) = 2"), routines()}},
      {"UPDATE_31.08.16",
       {run("update udeSysFields set Kieu = 'KK' where TenField = 'MaLydo' and tab = 'udeKhenthuong'"),
        categories("KK"), columns("udeKhoaThi", "ThoiGianThi"), columns("udeTKBCT", "DonGia"),
        widen("udeTKBCT", "Nhom"), widen("udeTKB", "Malop"), columns("udeLopHocPhan", "Nhom"),
        categories("N1"), run("update udeLopHocPhan set Nhom = 'N102' where Nhom is null or Nhom = ''")}},
      {"UPDATE_20.08.161",
       {fields("udeHoSoSV", "NguonTin"), categories("NT"),
        columns("udeHoSoSV", "khoa, MaNganhDT, KhoaQuanly, HocPhi, LePhi")}},
      {"UPDATE_21.08.161", {columns("udeTKBCT", "NgayHoc"), columns("udeTKB", "DaHoc"), categories("KO")}},
  };
  return steps;
}

}  // namespace upgrade
