// The handbook's pages with one row for each student: attendance and marks.

#include "reportlib/books/form.h"
#include "reportlib/books/listpage.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/infolines.h"
#include "reportlib/core/kit/marktexts.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/texts/names.h"

using namespace grades;
using report::Align;

namespace books {
namespace {

/// With the user's left margin.
report::PageSetup boundPage(const QString& key, int top = 400) {
  return {.left = kit::printLength(key, 900), .top = top, .right = 200, .bottom = 300};
}

// --- Attendance, to be entered by hand

ListPage attendancePage(const ClassRoll& roll, const QString& title, const Columns& marks) {
  return {.title = title,
          .columns = Columns{{"STT", 500}, {"HỌ VÀ TÊN HỌC SINH/SINH VIÊN", 3200, Align::Left}} + marks,
          .headingHeight = 810,
          .between = report::Line::Solid,
          .rows = roll.names()};
}

Printout SoTay_DiemDanh(QString classCode, Condition chosen) {
  ListPage list = attendancePage({classCode, chosen}, "SỐ NGÀY NGHỈ TRONG THÁNG:..........",
                                 blankColumns("NGÀY", 20, 5760) + Columns{{"TỔNG SỐ", 750}});
  list.page = boundPage("sotaynghithang", 300);
  list.foot = {"Trang: ", "/Lớp: " + GetLopHPInfo(classCode)};
  return list.print();
}

Printout SoTay_DiemDanh23(QString classCode, Condition chosen, QString unit) {
  ListPage list = attendancePage(
      {classCode, chosen, unit}, "THEO DÕI NGÀY HỌC TẬP",
      blankColumns("NGÀY/THÁNG", 20, 5600) +
          Columns{{"Có phép", 540, Align::Centre, "TỔNG SỐ"}, {"Ko phép", 540, Align::Centre, "TỔNG SỐ"}});
  list.page = {.left = 800, .top = 400, .right = 200, .bottom = 300};
  list.teaching = Teaching::of(classCode, unit);
  list.rowHeight = kit::printLength("sotaynghithang23", 300);
  list.rowsGrow = false;
  list.foot = {"Có mặt: X;         Vắng mặt: V;          Vắng phép: VP" + QString(40, u' ') + "Trang: ", {}};
  return list.print();
}

Printout SoTay_DiemDanhThang(QString classCode, Condition chosen) {
  ListPage list = attendancePage({classCode, chosen}, "TỔNG HỢP SỐ GIỜ NGHỈ CHO MÔN HỌC/MÔ ĐUN",
                                 blankColumns("THÁNG", 10, 5800) + Columns{{"TỔNG SỐ", 750}});
  list.page = boundPage("sotaynghitong");
  list.foot = {"Lớp: " + GetLopHPInfo(classCode) + ";    Trang: ", {}};
  list.footAlign = Align::Left;
  return list.print();
}

// --- Tests, exam and final mark

ListPage resultsPage(const QString& key, const QString& about) {
  const QString exam = "Kiểm tra kết thúc Môn học/Mô đun";
  return {.page = boundPage(key),
          .title = "KẾT QUẢ HỌC TẬP",
          .columns = {{"STT", 500},
                      {"Họ và tên học sinh/sinh viên", 3240, Align::Left},
                      {"Kiểm tra định kỳ Môn học/Mô đun", 4040},
                      {"Lần 1", 870, Align::Centre, exam},
                      {"Lần 2", 870, Align::Centre, exam},
                      {"Điểm tổng kết", 740}},
          .headingHeight = 860,
          .between = report::Line::Solid,
          .foot = {{about + "Trang: ", {}}},
          .footAlign = Align::Left};
}

Printout Sotay_Diem(QString classCode, Condition chosen) {
  ListPage list = resultsPage("sotayketqua", "Lớp: " + GetLopHPInfo(classCode) + ";     ");
  list.rows = ClassRoll(classCode, chosen).names();
  return list.print();
}

Printout Sotay_DiemHocTap(QString classCode, QString unit, Condition chosen) {
  ListPage list = resultsPage("sotayketquadiem", "Lớp: " + GetLopHPInfo(classCode) +
                                                     ";     Môn: " + GetHocPhanInfo(unit).name + ";      ");
  const ClassRoll roll(classCode, chosen, unit);
  const kit::ClassTests tests(roll.codes());
  list.rows = roll.markRows(
      [&](const sql::Row& student, const StudentMarks& marks) {
        const QStringList sittings = kit::GetCacLanThi(marks, unit);
        return Cells{nameOf(student), tests.GetDiemThanhPhan(marks, unit, " | ", "0.0"), sittings[0],
                     sittings[1], kit::finalMarkText(marks, unit)};
      },
      {unit});
  return list.print();
}

// --- The means of the continuous assessment

Cells whoIs(const sql::Row& student) {
  const HoTen name = SplitHoTen(nameOf(student));
  return {GetMaSVFromRs(student).trimmed(), name.family, name.given, student.text("ngaySinh")};
}

void addNoteAndSignatures(kit::Block& block, int width) {
  Form form(width, 0);
  kit::addText(form, "Ghi chú: TBC = [Điểm KTTX + (Điểm KTĐK * 2)]/3",
               {.width = width, .font = {.size = 10, .italic = true}});
  form.signatures({{"Người Lập bảng điểm"},
                   {"Giáo viên chấm điểm"},
                   {.title = "Trưởng khoa", .date = gReport().names().CuoiBC}});
  kit::place(block, std::move(form), 0, 120);
}

ListPage assessmentPage(const QString& key, int top) {
  return {.page = {.left = 800, .top = top, .right = 100, .bottom = 200},
          .title = "BẢNG ĐIỂM KIỂM TRA QUÁ TRÌNH MÔN HỌC/MODULE",
          .columns = {{"STT", 500},
                      {GetMaSVCaption(), 1450},
                      {"Họ và tên", 2350, Align::Left},
                      {.width = 950, .align = Align::Left, .continues = true},
                      {"Ngày sinh", 1200},
                      {"KTTX", 1000, Align::Centre, "Điểm"},
                      {"KTĐK", 1000, Align::Centre, "Điểm"},
                      {"TBC", 1000, Align::Centre, "Điểm"},
                      {"Ghi chú", 1200}},
          .headingHeight = 585,
          .rowHeight = kit::printLength(key, 250),
          .between = report::Line::Solid,
          .closing = addNoteAndSignatures,
          .foot = std::pair<QString, QString>()};
}

/// Under the school's letterhead, to be filled in by hand.
Printout SoTay_DiemTP(QString classCode, Condition chosen, QString unit) {
  kit::Stationery stationery;
  stationery.letterhead.placeAndDate.clear();
  ListPage list = assessmentPage("sotaydiemTP", 300);
  list.head = [&](kit::Block& block, int width) {
    kit::addHeading(block, stationery, list.title, width, 900, 14);
    int top = block.height + 100;
    addInfoBlock(block, top, width,
                 InPhieuCaNhan({.whom = Everybody({classCode}, unit), .unit = unit, .levelAndMode = false}));
    block.height = top;
  };
  list.rows = ClassRoll(classCode, chosen, unit).rows(whoIs);
  return list.print();
}

/// The class's record book has this page too, as print item "sotaydiemTP23"; there nobody signs it.
Printout SoTay_DiemTP1(QString classCode, Condition chosen, QString unit, QString sKey) {
  const bool inRecordBook = sKey == "sotaydiemTP23";
  ListPage list = assessmentPage(inRecordBook ? sKey : "sotaydiemTP1", 400);
  list.teaching = Teaching::of(classCode, unit);
  if (inRecordBook) list.closing = {};
  const auto means = [&](const sql::Row& student, const StudentMarks& marks) {
    Cells cells = whoIs(student);
    for (const int weight : kit::kMeans) cells << kit::componentMarkText(marks, unit, weight);
    return cells;
  };
  list.rows = ClassRoll(classCode, chosen, unit).markRows(means, {unit});
  return list.print();
}

const bool built =
    gReport().InsoTay_DiemDanh.isMadeBy(SoTay_DiemDanh) &&
    gReport().InsoTay_DiemDanh23.isMadeBy(SoTay_DiemDanh23) &&
    gReport().InsoTay_DiemDanhThang.isMadeBy(SoTay_DiemDanhThang) &&
    gReport().InsoTay_Diem.isMadeBy(Sotay_Diem) && gReport().Indiem_SotayGV.isMadeBy(Sotay_DiemHocTap) &&
    gReport().InSoTay_diemTP.isMadeBy(SoTay_DiemTP) && gReport().InSoTay_diemTP1.isMadeBy(SoTay_DiemTP1);

}  // namespace
}  // namespace books
