// The record book's pages with one row for each student: attendance, marks, conduct and the year's summary.

#include "reportlib/books/classbook/chosenyear.h"
#include "reportlib/books/listpage.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/marktables.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/grades/standing/conduct.h"

using namespace grades;
using report::Align;

namespace books {
namespace {

const QString kName = QStringLiteral("HỌ VÀ TÊN HỌC SINH/SINH VIÊN");

// --- Attendance

ListPage attendancePage(const ClassRoll& roll, const Columns& days) {
  return {.title = "THEO DÕI NGÀY HỌC TẬP",
          .subtitles = {"Tháng......... Năm............."},
          .columns = Columns{{"STT", 540}, {kName, 2520, Align::Left}} + days +
                     Columns{{"Nghỉ có phép", 630}, {"Nghỉ không phép", 660}, {"GHI CHÚ", 570}},
          .headingHeight = 810,
          .rows = roll.names() << kit::Row{{"Cộng", "Không phép"}, kit::Row::Heading}
                               << kit::Row{{"", "Có phép"}, kit::Row::Heading}};
}

Printout SoLL_DiemDanh(QString classCode, Condition chosen) {
  Columns days = blankColumns("Ngày", 31, 31 * 285);
  for (int day = 0; day < days.size(); ++day) days[day].caption = kit::markText(day + 1, "00");
  ListPage list = attendancePage({classCode, chosen}, days);
  list.page = bookFormat("sllDiemDanh", 900, 900);
  return list.print();
}

Printout SoLLA4_DiemDanh(QString classCode, Condition chosen) {
  ListPage list = attendancePage({classCode, chosen}, blankColumns("Ngày/Tháng", 20, 5400));
  list.page = {.left = 1000, .top = 500, .right = 100, .bottom = 400};
  list.rowHeight = kit::printLength("sllA4diemdanh", 300);
  return list.print();
}

// --- The marks of a course unit

/// `tests`: columns for them, unless the class has more.
ListPage unitPage(const ClassRoll& roll, const QString& unit, int tests, int width) {
  const kit::ClassTests classTests(roll.codes());
  QList<TestedUnit> marks;
  kit::Rows rows = roll.markRows(
      [&](const sql::Row& student, const StudentMarks& all) {
        tests = std::max(tests, int(marks.emplaceBack(all, unit, classTests).tests.size()));
        return Cells{nameOf(student), ""};
      },
      {unit});
  for (int i = 0; i < rows.size(); ++i) rows[i].cells << marks[i].testCells(1, tests) << marks[i].results;

  Columns ofTests = testColumns(1, tests, width * 36 / 100);
  // Headings that differ stay apart, and so each test gets an empty box for its date.
  for (int i = 0; i < tests; ++i) ofTests[i].group.prepend("Ngày kiểm tra|" + QString(i + 1, u' ') + u'|');
  const QString exam = "Điểm kiểm tra kết thúc";
  return {.title = "BẢNG GHI ĐIỂM",
          .subtitles = {"MÔN HỌC/ MÔ-ĐUN: " + GetHocPhanInfo(unit).name.toUpper()},
          .columns = kit::fitted(Columns{{"STT", 540},
                                         {"HỌ VÀ TÊN HỌC SINH / SINH VIÊN", width * 26 / 100, Align::Left},
                                         {{}, 400}} +
                                     ofTests +
                                     Columns{{"Lần 1", width * 7 / 100, Align::Centre, exam},
                                             {"Lần 2", width * 7 / 100, Align::Centre, exam},
                                             {"Điểm tổng kết", 750},
                                             {"Ghi chú", width * 8 / 100}},
                                 width),
          .headingHeight = 1600,
          .rows = rows};
}

Printout SoLL_DiemHP(QString classCode, QString unit, Condition chosen) {
  ListPage list = unitPage({classCode, chosen, unit}, unit, 8, 13300);
  list.page = bookFormat("sllDiemHP");
  return list.print();
}

Printout SoLLA4_DiemHP(QString classCode, QString unit, Condition chosen) {
  ListPage list = unitPage({classCode, chosen, unit}, unit, 6, 10200);
  list.page = {.left = 1200, .top = 500, .right = 100, .bottom = 500};
  list.rowHeight = kit::printLength("sllDiemHPA4", 300);
  return list.print();
}

// --- Conduct

/// The printed form's own ranks, whatever the school's scale is. The new regulation leaves two of them empty.
constexpr struct {
  const char* name;
  int from, fromIfNew;
} kRanks[] = {{"Xuất sắc", 90, 90}, {"Tốt", 80, 80}, {"Khá", 70, 70}, {"TB Khá", 60, 70},
              {"Tr.Bình", 50, 50},  {"Yếu", 30, 0},  {"Kém", 0, 0}};

Columns rankColumns(const QString& heading, int width) {
  Columns columns;
  for (const auto& rank : kRanks) columns.append({rank.name, width, Align::Centre, heading});
  return columns;
}

/// An "x" under the rank; none for a student who was not assessed. Term 0 is the whole course.
Cells rankCells(const StudentMarks& marks, int term) {
  const Period period = Period::term(term);
  const std::optional<int> score = GetDiemRenLuyen(marks, period);
  if (!score) return {};
  const int lowered = XepLoaiRenLuyen(marks, score, GetKyLuat(marks, period, true).level).mark;
  const bool isNew = marks.regulation().isNew;
  Cells cells(std::ranges::count_if(
      kRanks, [&](const auto& rank) { return lowered < (isNew ? rank.fromIfNew : rank.from); }));
  return cells << "x";
}

ListPage conductPage(const QString& termCaption, int term) {
  return {.title = "XẾP LOẠI KẾT QUẢ RÈN LUYỆN",
          .subtitles = {term == 0 ? "Toàn khoá" : termCaption + QString::number(term)}};
}

/// `ky` is the term within the chosen year.
Printout SoLL_RL(QString classCode, Condition chosen, int ky) {
  const std::optional<int> year = chosenYear();
  const int term = year ? 2 * *year + ky - 2 : 0;
  ListPage list = conductPage("HỌC KỲ: ", term);
  list.page = bookFormat(ky == 2 ? "sllDiemRL2" : "sllDiemRL");
  addYearLine(list, classCode, year);
  list.columns = Columns{{"STT", 600}, {kName, 3400, Align::Left}, {"NHẬN XÉT TÓM TẮT", 3700}} +
                 rankColumns("XẾP LOẠI", 800);
  list.rows = ClassRoll(classCode, chosen).markRows([&](const sql::Row& student, const StudentMarks& marks) {
    return Cells{nameOf(student), ""} + rankCells(marks, term);
  });
  return list.print();
}

Printout SoLLA4_RenLuyen(QString classCode, Condition chosen, int term) {
  ListPage list = conductPage("Học kỳ: ", term);
  list.page = {.left = 1000, .top = kit::printLength("sllA4renluyen", 900), .right = 400, .bottom = 300};
  list.columns = Columns{{"STT", 540}, {GetMaSVCaption(), 1450}, {"Họ và tên", 2700, Align::Left}} +
                 rankColumns("Xếp loại", 670) + Columns{{"Ghi chú", 1000}};
  list.headingHeight = 840;
  list.rowHeight = 285;
  list.rows = ClassRoll(classCode, chosen).markRows([&](const sql::Row& student, const StudentMarks& marks) {
    return Cells{GetMaSVFromRs(student).trimmed(), nameOf(student)} + rankCells(marks, term);
  });
  return list.print();
}

// --- The end of a year or of the course

/// Without those whose exam still lies ahead. One to a line; a list too long for that runs on, so that its
/// row stays within a page.
QString unitsToRepeat(const StudentMarks& marks, Period period) {
  constexpr int kMostLines = 12;
  QStringList units = TinhDiemTBKeHoach(marks, period).failed;
  for (const auto& [term, course] : marks.rules->plan)
    if (period.holds(term) && marks.rules->open.contains(course.code))
      units.removeOne(course.label() + "(0)");
  return units.size() < 2 || units.size() > kMostLines ? units.join("; ") : "- " + units.join("\n- ");
}

Printout SoLL_DiemNam(QString classCode, bool Isnam, Condition chosen) {
  const std::optional<int> year = Isnam ? chosenYear() : std::nullopt;
  const Period period = Period::year(year.value_or(0));
  const ClassRoll roll(classCode, chosen);
  const auto summary = [&](const sql::Row& student, const StudentMarks& marks) {
    const bool archived = student.flag("luu");
    // The hours of absence are entered by hand.
    return Cells{nameOf(student)} + Cells(3) +
           Cells{markedFigure(marks, period).mark, results::conductOf(marks, period).rank,
                 archived ? QString() : unitsToRepeat(marks, period),
                 archived ? GetTieuThuc(student.text("lydoluu").trimmed()) : QString()};
  };
  const QString absent = "SỐ GIỜ NGHỈ";
  ListPage list{.page = bookFormat(Isnam ? "sllDiemNam" : "sllDiemKhoa"),
                .title = year ? "TỔNG HỢP ĐÁNH GIÁ CUỐI NĂM HỌC" : "TỔNG HỢP ĐÁNH GIÁ CUỐI KHÓA",
                .columns = {{"STT", 540},
                            {kName, 2900, Align::Left},
                            {"Tổng số", 700, Align::Centre, absent},
                            {"Có phép", 700, Align::Centre, absent},
                            {"Không phép", 700, Align::Centre, absent},
                            {"ĐIỂM TRUNG BÌNH CHUNG", 1400},
                            {"KẾT QUẢ RÈN LUYỆN", 1400},
                            {"MÔN HỌC/ MÔ-ĐUN PHẢI HỌC LẠI", 3900, Align::Left, {}, 9},
                            {"GHI CHÚ", 1300, Align::Left, {}, 9}},
                .headingHeight = 840,
                .rows = roll.markRows(summary)};
  addYearLine(list, classCode, year);
  return list.print();
}

const bool built =
    gReport().InSLL_DiemDanh.isMadeBy(SoLL_DiemDanh) &&
    gReport().InSLLA4_DiemDanh.isMadeBy(SoLLA4_DiemDanh) && gReport().InSLL_DiemHP.isMadeBy(SoLL_DiemHP) &&
    gReport().InSLLA4_DiemHP.isMadeBy(SoLLA4_DiemHP) && gReport().InSLL_RL.isMadeBy(SoLL_RL) &&
    gReport().InSLLA4_RL23.isMadeBy(SoLLA4_RenLuyen) && gReport().InSLL_DiemNam.isMadeBy(SoLL_DiemNam);

}  // namespace
}  // namespace books
