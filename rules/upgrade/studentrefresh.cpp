#include "rules/upgrade/studentrefresh.h"

#include "rules/common/audit.h"
#include "rules/common/codeplaces.h"
#include "rules/common/lookups/addresses.h"
#include "rules/upgrade/marktables.h"
#include "rules/upgrade/steps/steps.h"
#include "sql/columntexts.h"
#include "widgets/progress.h"

namespace upgrade {
namespace {

constexpr char kRecords[] = "udeHoSoSV";
constexpr char kEmptyPlansDone[] = "UPDATE_10.10.16";
constexpr char kRefreshed[] = "UPDATE_23.08.16";

void setConfig(sql::Connection& connection, const QString& key) {
  connection.exec("delete from udeConfig where VarName = ?", {key});
  connection.exec("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, '1', '')", {key});
}

/// Where a course unit of a class has several plan rows, an empty one goes.
void removeEmptyPlans(sql::Connection& connection) {
  const QString value = config(connection, kEmptyPlansDone);
  if (!value.isEmpty() && value != "0") return;
  connection.exec(
      "delete from udeTKB where ID in (select min(w.ID) from udeTKB w where len(w.idcode) = 7 "
      "and w.Tuan is null and w.NgayBD is null and w.MaGV is null and not exists (select 1 from udeTKBCT l "
      "where l.TkbID = w.ID) and exists (select 1 from udeTKB o where o.mahp = w.mahp and o.Malop = w.Malop "
      "and len(o.idcode) = 7 and o.Tuan is null and o.ID <> w.ID) group by w.mahp, w.Malop)");
  setConfig(connection, kEmptyPlansDone);
}

void refreshPlaces(sql::Connection& connection, const QString& cohortYear) {
  const QString cohort = cohortYear.isEmpty() ? QString() : " where substring(mahs, 6, 2) = ?";
  const sql::Recordset students =
      connection.query("select ID, diaChi, DiaChiMa from udeHoSoSV" + cohort,
                       cohortYear.isEmpty() ? sql::Params() : sql::Params{cohortYear});
  ui::Progress progress(students.rowCount(), "Tối ưu dữ liệu");
  QList<sql::Params> changed;
  for (const sql::Row student : students) {
    progress.step();
    const QString code = lookups::TachDiaChi(student.text(1)).place;
    if (student.isNull(2) || student.text(2) != code) changed += sql::Params{code, student[0]};
  }
  connection.execMany("update udeHoSoSV set DiaChiMa = ? where ID = ?", changed);
}

QStringList refreshMajors(sql::Connection& connection) {
  QStringList incomplete;
  QList<sql::Params> complete;
  for (const sql::Row major : connection.query("select manganh, tennganh, MaNganhDT, KhoaQuanly from "
                                               "udeNganh where ketthuc = 0 or ketthuc is null")) {
    const bool hasFaculty = major.isNull("KhoaQuanly") || !major.text("KhoaQuanly").isEmpty();
    if (!hasFaculty || major.text("MaNganhDT").isEmpty())
      incomplete += major.text("tennganh") + " - Ma: " + major.text("manganh");
    else
      complete += sql::Params{major["MaNganhDT"], major.text("KhoaQuanly"), major["manganh"]};
  }
  connection.execMany("update udeHoSoSV set MaNganhDT = ?, KhoaQuanly = ? where left(mahs, 5) = ?", complete);
  return incomplete;
}

}  // namespace

QStringList shortStudentCodes(sql::Connection& connection) {
  return sql::textsIn(connection.query(
      "select distinct mahs from udeHoSoSV where len(mahs) < 12 and "
      "not exists (select 1 from udeChiTietHP f where f.mahs = udeHoSoSV.mahs) order by mahs"));
}

void removeStudents(sql::Connection& connection, const QStringList& codes) {
  sql::Transaction transaction(connection);
  for (const auto& [list, values] : sql::inLists(codes)) {
    const QString which = " where mahs in " + list;
    // Rows under a class's own code belong to the class, those under none to nobody in particular.
    const QString ofStudent = which + " and mahs <> '' and mahs not in (select Malop from udeLop)";
    for (const QString& table : markTables(connection))
      connection.exec("delete from " + connection.table(table) + ofStudent, values);
    for (const CodePlace& place : placesOf(CodeOf::Student))
      if (place.deletion == CodePlace::Deletion::Row && place.table != kMarkTables)
        connection.exec("delete from " + place.table + (place.table == kRecords ? which : ofStudent), values);
  }
  WriteAudit("Xóa " + QString::number(codes.size()) + " hồ sơ có mã ngắn hơn 12 ký tự: " + codes.join(", "));
  transaction.commit();
}

QStringList refreshStudentRecords(sql::Connection& connection, const QString& cohortYear) {
  sql::Transaction transaction(connection);
  removeEmptyPlans(connection);
  connection.exec(
      "delete from udeTKBCT where not exists (select 1 from udeTKB w where w.ID = udeTKBCT.TkbID)");
  connection.exec("update udeHoSoSV set NguonTin = '' where NguonTin is null");
  refreshPlaces(connection, cohortYear);
  connection.exec(
      "update udeHoSoSV set khoa = (select isnull(c.khoa, '') from udeLop c "
      "where c.Malop = left(udeHoSoSV.mahs, 10)) where exists (select 1 from udeLop c "
      "where c.Malop = left(udeHoSoSV.mahs, 10) and (c.ketthuc = 0 or c.ketthuc is null))");
  const QStringList incomplete = refreshMajors(connection);
  connection.exec(
      "update udeHoSoSV set "
      "HocPhi = case when exists (select 1 from udeChiTietHP f where f.mahs = udeHoSoSV.mahs and f.Khoan = "
      "'0') then '1' else '0' end, "
      "LePhi = case when exists (select 1 from udeChiTietHP f where f.mahs = udeHoSoSV.mahs and f.Khoan <> "
      "'0') then '1' else '0' end");
  connection.exec("update udeHoSoSV set Ngaytao = NGAYSUA where Ngaytao > NGAYSUA");
  connection.exec("update udeHoSoSV set diaChi = '' where diaChi is null");
  connection.exec("update udeHoSoSV set TNPTTH = '' where TNPTTH is null");
  setConfig(connection, kRefreshed);
  transaction.commit();
  return incomplete;
}

}  // namespace upgrade
