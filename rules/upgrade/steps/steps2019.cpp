#include "rules/upgrade/steps/steps.h"

namespace upgrade {

const std::vector<Step>& steps2019() {
  static const std::vector<Step> steps = {
      {"UPDATE_2019_04.11.2019",
       {routines(), columns("UdeDoiTac", "TuTuc"), columns("udeDiemLock", "idcode"), tables("udeXulyOnline"),
        categories("N7, N5, N6"), fields("udeHoSoSV", "Email"), indexes("udeDiemLock"),
        run("update udeDiemLock set idcode = (select max(idcode) from udeTKB where mahp = udeDiemLock.mahp "
            "and Malop = udeDiemLock.Malop)"),
        run("update udeDiemLock set MaDiem = right(MaDiem, 5) "
            "where MaDiem like '%~~%' or MaDiem like '%zz%'"),
        columns("udeKhoaThiCT", "MaGV"), columns("udeTKBCT", "DiemDanh"), widen("UdeDoiTac", "MaDT"),
        columns("udeThucTap", "NgayDK"), columns("udeDiemdanh", "Ca"), columns("udeHocPhanCT", "Nhanxet"),
        fields("udeHoSoSV", "namsinhba, namsinhMe"), run("update udeDiemdanh set Ca = 1 where Ca is null"),
        views()}},
      {"UPDATE_25.11.2019", {widen("udeKhoaThi", "Lop")}},
      {"UPDATE_2019", {}},
  };
  return steps;
}

}  // namespace upgrade
