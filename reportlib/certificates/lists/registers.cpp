// The books in which a class signs for its diplomas and its cards.

#include "reportlib/certificates/lists/list.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/students.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/graduation/diplomas.h"
#include "sql/columntexts.h"

using report::Align;
using Cells = QList<kit::Cell>;

namespace certificates {
namespace {

/// Of the class, in its own order.
QStringList studentsOf(const QString& Malop) {
  const Condition theirs = inClass("mahs", Malop);
  return sql::codesIn(
      db().query("select mahs from udeHoSoSV where " + theirs.sql + " order by stt, mahs", theirs.values));
}

/// A row for each student. Without any `numbers` they are counted.
Printout printRegister(List& list, const QString& Malop, int DongCao, const QStringList& codes,
                       const std::function<Cells(const sql::Row&)>& cellsOf,
                       const QHash<QString, QString>& numbers = {}) {
  const StudentRecords records(codes);
  list.lines = {"Lớp: " + GetThongTinLop(Malop).name + " (" + GetMoTaLop(Malop).trimmed() + u')'};
  list.table.left = 60;
  list.table.headingHeight = 420;
  list.setRowHeight(DongCao);
  for (const QString& code : codes) {
    const auto student = records.find(code);
    if (!student) continue;
    list.addRow(cellsOf(*student));
    if (!numbers.isEmpty()) list.rows.last().cells.first() = numbers.value(code);
  }
  list.remarks = records.missing(codes);
  return list.print({});
}

QString placeIn(const sql::Row& student, const char* field) {
  return GetTenDiaPhuong(student.text(field).trimmed());
}

Printout rptBangTN(QString Malop, int DongCao) {
  List list;
  list.page = {.landscape = true, .left = 1200, .top = 567, .right = 567, .bottom = 200};
  list.title = "SỔ LƯU BẰNG TỐT NGHIỆP";
  list.table.columns = {
      {"Số vào sổ", 1200}, {"Họ và tên", 2310, Align::Left},  {"Ngày sinh", 1215}, birthplaceColumn(1320),
      {"Ảnh", 1965},       {"Lớp, Ngành , Hệ đào tạo", 2419}, {"Số bằng", 1786},   {"Người nhận (ký)", 2131}};
  const QString course =
      GetThongTinLop(Malop).name + u'\n' + GetTenNganh(Malop) + "\n\n" + GetTenCapDT(Malop);
  const auto cellsOf = [&](const sql::Row& student) {
    return Cells{student.text("Hoten"), student.text("ngaySinh"), placeIn(student, "NoiSinh"), "", course};
  };
  const QStringList students = studentsOf(Malop);
  QHash<QString, QString> numbers;
  const QHash<QString, graduation::Diploma> diplomas = graduation::diplomasOf(students);
  for (const auto& [student, diploma] : diplomas.asKeyValueRange())
    if (!diploma.SoVaoSo.trimmed().isEmpty() && isRecognised(diploma.xeploai))
      numbers[student] = diploma.SoVaoSo;
  return printRegister(list, Malop, DongCao, students, cellsOf, numbers);
}

Printout rptLuuTheSV(QString Malop, int DongCao) {
  List list;
  list.page = {.left = 567, .top = 567, .right = 400, .bottom = 200};
  list.title = "SỔ LƯU THẺ SINH VIÊN";
  list.table.columns = {{"TT", 420},
                        {"Họ tên, ngày sinh,Nơi sinh - Quê quán, Địa chỉ", 4620, Align::Left},
                        {"Mã số thẻ", 1680},
                        {"Ảnh", 1620},
                        {"Ghi chú", 2340}};
  return printRegister(list, Malop, DongCao, studentsOf(Malop), [](const sql::Row& student) {
    const QString places = joinFilled({placeIn(student, "NoiSinh"), placeIn(student, "QueQuan")}, " - ");
    return Cells{student.text("Hoten") + u'\n' + student.text("ngaySinh") + "\n*" + places + "\n*" +
                     student.text("DiaChi"),
                 GetMaSVFromRs(student)};
  });
}

const bool built = gReport().InBangTN.isMadeBy(rptBangTN) && gReport().InLuuThe.isMadeBy(rptLuuTheSV);

}  // namespace
}  // namespace certificates
