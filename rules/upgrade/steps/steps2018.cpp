#include "rules/upgrade/conversions.h"

namespace upgrade {

const std::vector<Step>& steps2018() {
  static const std::vector<Step> steps = {
      {nullptr, {UpdateCSDL_ThuongXuyen}},
      {"UPDATE_5.9.2019",
       {columns("udeHoSoSV", "NhomSoGB, SoGiayBao"), columns("udeLop", "NhomSoGB"), categories("N9")}},
      {"UPDATE_29.8.2019", {columns("udeLopHocPhan", "Vang"), columns("udeThucTap", "lock, Nhom")}},
      {"UPDATE_25.7.19", {columns("udeLopHocPhanCT", "loptruong"), fields("udeHoSoSV", "sobhyt, sobhxh")}},
      {"UPDATE_7.6.19", {widen("udeHocPhanCT", "Thietbi")}},
      {"UPDATE_20.5.191",
       {columns("udeKhoaThi", "stt"), columns("udeCongThuc", "konhaponline"), tables("udeDiemLock_RL"),
        fields("udeKhenthuong", "diem, HocKy"), fields("udeKyLuat", "diem"),
        fields("udeHoSoSV", "facebook")}},
      {"UPDATE_22.4.2019", {convertConductMarks}},
      {"UPDATE_7.4.191",
       {columns("udeLop", "loptruong, lock"), columns("udeTieuChi", "TieuchiCT"), columns("udeTKB", "lock"),
        columns("udeHocPhanCT", "SotietLT, SotietTH, SotietKT, Thietbi"), columns("udeDiemdanh", "IDTKB"),
        columns("udeKhoaThi", "Nhom"), views()}},
      {"UPDATE_4.4.1911", {tables("udeDiemLock")}},
      {"UPDATE_22.1.19", {fields("udeGiaDinh", "noicapBHYT"), fields("udeHoSoSV", "noicapBHYT")}},
      {"UPDATE_30.10.201811", {tables("udeDiemdanh, udeHocPhanCT"), columns("udeVanBang", "DiemTN")}},
      // Without a list of ethnic groups the stored codes are all there is.
      {"UPDATE_5.10.2018",
       {run("update udeHoSoSV set DanToc = '' where DanToc not in (select ma from udeTieuthuc where ma like "
            "'DT%') and exists (select 1 from udeTieuthuc where ma like 'DT_%')")}},
      {"UPDATE_4.7.20181", {columns("udeChiTietHP", "DinhMuc"), fillFeeNorms}},
      {"UPDATE_30.6.2018", {tables("udeGridRong, udeGridOpt")}},
      {"UPDATE_19.5.18", {columns("udeHocBong", "Thichung")}},
      {"UPDATE_20.4.2018", {categories("R4")}},
      {"UPDATE_5.4.20181", {tables("udeDiemDanh_lock"), fields("udeHoSoSV", "quanhechuho")}},
      {"UPDATE_30.3.20183121",
       {widen("udeGiaDinh", "Ghichu, MaNNghiep"),
        run("update udeSysFields set Kieu = '202', Kichthuoc = 250 where tab = 'udeGiaDinh' and "
            "TenField in ('Ghichu', 'MaNNghiep')"),
        fields("udeGiaDinh",
               "ngaySinh, GioiTinh, CMND, NgayCMND, NoiCMND, BHYT, BHXH, TNCN, LoaiHokhau, SoHoKhau, "
               "diachiHoKhau, xet"),
        fields("udeKyLuat", "NgayKL, noidungkl, Ghichu, viewWeb"),
        fields("udeKhenthuong", "NgayKt, NoiDungKT, Ghichu, viewWeb")}},
      {"UPDATE_.17", {}},
      {"UPDATE_5.3.20187", {addConductCriteria2017, categories("R3")}},
      {"UPDATE_30.1.181", {widen("udeDiemdanh", "mahp")}},
      {"UPDATE_20.2.18", {}, {steps2015, stepsTimetable, steps2012, steps2013, steps2012, steps2016}},
      {"UPDATE_18.1.181", {fields("udeHoSoSV", "QuocTich, Noitru, TienVay, GhichuVay")}},
      {"UPDATE_11.12.2017", {routines()}},
      {"UPDATE_23.11.173", {markTableColumns("viewWeb")}},
      {"UPDATE_07.10.2017",
       {indexes("udeChiTietHP, udeCongThuc, udeDonvi, udeGioGiang, udeGioGiangCT, udeHosoGV, "
                "udeHoSoSV, udeKehoach, udeTKB, udeTKB_GV, udeKeHoach_TKB, udeKhoaThi, udeKhoaThiCT, "
                "udeLop, udemiengiam, udeMienThi, udeMucHP, udeNganh, udeNganh_HocPhan, "
                "udeNganhdiem, udeTieuthuc, udeVanBang"),
        markTableIndexes, views(), routines()}},
      {"UPDATE_01.10.17a1",
       {columns("udeTKBCT", "Ca"), columns("udeTieuthuc", "stt"), widen("udeHosoGV", "accountRight")}},
      {"UPDATE_9.8.17313", {views(), routines(), columns("udeKhoaLich", "viewWeb")}},
      {"UPDATE_3.10.17gg", {columns("udeHoSoSV", "account"), fillWebAccounts}},
  };
  return steps;
}

}  // namespace upgrade
