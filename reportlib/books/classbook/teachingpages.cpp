// The record book's pages on teaching: who teaches the class, when, and what.

#include "reportlib/books/classbook/chosenyear.h"
#include "reportlib/books/form.h"
#include "reportlib/books/lessonrows.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/core/kit/studentpaper.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/requireright.h"
#include "rules/plans/planrows.h"
#include "rules/records/staffrecords.h"

using report::Align;

namespace books {
namespace {

/// `year`: the calendar year in which the school year begins; empty for all.
kit::Rows teacherRows(const QString& classCode, const QString& year, bool withSexAndCredits) {
  const Condition where = Condition{"w.Malop = ?", {classCode}} && plans::ofPlan(year);
  const QHash<qint64, QList<plans::Share>> shares = plans::sharesOf(where);
  QStringList teachers;
  for (const QList<plans::Share>& ofRow : shares)
    for (const plans::Share& share : ofRow) teachers << share.teacher;
  const records::StaffRecords staff(teachers);

  const auto hours = [](double count) { return count > 0 ? kit::markText(count, {}) : QString(); };
  kit::Rows rows;
  for (const plans::PlanRow& planned : plans::planRows(where))
    for (const plans::Share& share : shares.value(planned.id)) {
      const CourseUnit unit = GetHocPhanInfo(planned.unit);
      const std::optional<sql::Row> teacher = staff.find(share.teacher);
      kit::Row row{{QString::number(rows.size() + 1), teacher ? teacher->text("Hoten") : QString(), unit.name,
                    hours(share.theory), hours(share.practice)}};
      if (withSexAndCredits) {
        row.cells.insert(3, kit::markText(unit.credits, {}));
        row.cells.insert(2, !teacher ? "" : teacher->flag("GioiTinh") ? "Nam" : "Nữ");
      }
      rows << row;
    }
  return rows;
}

ListPage teachersPage(const QString& classCode, const QString& hours, int width) {
  requireScope(classCode);
  const QString formTeacher = GetHoTenGV(GetThongTinLop(classCode).teacher);
  return {.title = "DANH SÁCH GIÁO VIÊN GIẢNG DẠY",
          .columns = kit::fitted({{"STT", 600},
                                  {"HỌ VÀ TÊN GIÁO VIÊN", 3200, Align::Left},
                                  {"GIẢNG DẠY (MÔN HỌC/MÔ-ĐUN)", 4500, Align::Left},
                                  {"Lý thuyết", 1000, Align::Centre, hours},
                                  {"Thực hành", 1000, Align::Centre, hours}},
                                 width),
          .closing = [formTeacher](kit::Block& block, int whole) {
            const kit::Table table{.columns = {{"GIÁO VIÊN CHỦ NHIỆM", whole / 2}, {{}, whole - whole / 2}},
                                   .left = 0,
                                   .headingHeight = 360,
                                   .rowHeight = 315,
                                   .size = 10.5,
                                   .shaded = false,
                                   .formRows = 3};
            kit::place(block, kit::tableBlock(table, {{{formTeacher}}}), 0, 240);
          }};
}

Printout SoLL_GV(QString classCode) {
  const std::optional<int> year = chosenYear();
  ListPage list = teachersPage(classCode, "SỐ GIỜ GIẢNG DẠY", 13300);
  list.page = bookFormat("sllGV");
  addYearLine(list, classCode, year);
  list.rows = teacherRows(classCode, year ? GetNamHocTuHocKy(2 * *year, classCode).year : QString(), false);
  return list.print();
}

Printout SoLLA4_GV(QString classCode, QString Namhoc, bool Qd23) {
  ListPage list = teachersPage(classCode, "SỐ GIỜ", Qd23 ? 9300 : 10200);
  list.page = {.left = 1200, .top = 500, .right = 400, .bottom = 300};
  list.rowHeight = kit::printLength("sllGVA4", 300);
  if (Qd23) {
    list.columns.insert(3, {"Số tín chỉ", 700});
    list.columns.insert(2, {"Giới tính", 700});
    list.columns = kit::fitted(list.columns, 10200);
  }
  list.rows = teacherRows(classCode, Namhoc, Qd23);
  return list.print();
}

/// Three weekly timetables, to be filled in by hand.
Printout SoLL_TKB() {
  constexpr int kWidth = 13320, kDays = 6, kSlots = 4;
  const QString title = "THỜI KHÓA BIỂU";
  kit::Table week{.left = 0,
                  .headingHeight = 560,
                  .rowHeight = 520,
                  .size = 9.5,
                  .between = report::Line::Solid,
                  .shaded = kit::printOption("inmau") != "1"};
  kit::Row slot;
  for (int day = 2; day < 2 + kDays; ++day) {
    const QString name = QString("THỨ %1").arg(day);
    week.columns << kit::Column{"Nội dung", 1200, Align::Centre, name}
                 << kit::Column{"Thời gian", kWidth / kDays - 1200, Align::Centre, name};
    slot.cells << ""
               << "Từ...........\nĐến.........";
  }
  return kit::printSheet(bookFormat("sllTKB"), title, [&](kit::Sheet& sheet) {
    for (int i = 0; i < 3; ++i) {
      Form form(kWidth, 0, 10.5);
      if (i == 0) form.heading(title, 15);
      kit::addText(form,
                   "Thực hiện từ: Ngày ...... tháng ...... năm...... đến: Ngày .....tháng ......năm ......",
                   {.width = kWidth, .font = {.italic = true}, .align = Align::Centre}, 90);
      kit::place(form, kit::tableBlock(week, kit::Rows(kSlots, slot)), 0, form.height);
      form.signatures({{}, {"TRƯỞNG PHÒNG ĐÀO TẠO (GIÁM ĐỐC)", {}}});
      sheet.add(std::move(form));
    }
  });
}

/// The same for every class: it is filled in by hand.
Printout SoLL_NoiDung(QString) {
  return ListPage{
      .page = bookFormat("sllBaiGiang", 500),
      .title = "BẢNG GHI TÓM TẮT NỘI DUNG",
      .subtitles = {"HỌ VÀ TÊN GIÁO VIÊN:........................................................",
                    "TÊN MÔN HỌC/MÔ-ĐUN.........................................................."},
      .columns = Columns{{"NGÀY LÊN LỚP", 2205}} + hourColumns("SỐ GIỜ", 810) +
                 Columns{{"TÓM TẮT NỘI DUNG, BÀI DẠY, KIỂM TRA", 6345},
                         {"SỐ HS/SV VẮNG", 900},
                         {"CHỮ KÝ GIÁO VIÊN", 1440}},
      .headingHeight = 900,
      .rowHeight = 405,
      .rows = kit::Rows(42)}
      .print();
}

Printout SoLL_NoiDungCo(QString unit, QString classCode) {
  Teaching teaching = Teaching::of(classCode, unit);
  const timetable::LessonLog log = timetable::LoadBaiGiang(unit, classCode);
  if (const QString teacher = firstTeacher(log); !teacher.isEmpty()) teaching.teacher = teacher;
  const auto partOfDay = [](const timetable::BaiGiangRec& lesson) {
    return QStringList{"Sáng", "Chiều", "Tối"}.value(lesson.Ca - 1);
  };
  return ListPage{
      .page = {.left = 800, .top = 500, .right = 100, .bottom = 500},
      .title = "NỘI DUNG CƠ BẢN CỦA TỪNG NGÀY HỌC/BUỔI HỌC",
      .teaching = teaching,
      .columns = Columns{{"Ngày lên lớp", 1200}, {"Buổi học", 720}} + hourColumns("Số giờ", 630) +
                 Columns{{"Tóm tắt nội dung giảng dạy, kiểm tra", 5200, Align::Left}, {"Ghi chú", 1215}},
      .headingHeight = 900,
      .rowHeight = kit::printLength("sllBaiGiangCo", 300),
      .rows = lessonRows(log, partOfDay, {})}
      .print();
}

const bool built = gReport().InSLL_GV.isMadeBy(SoLL_GV) && gReport().InSLL_GVA4.isMadeBy(SoLLA4_GV) &&
                   gReport().InSLL_TKB.isMadeBy(SoLL_TKB) && gReport().InSLL_NDung.isMadeBy(SoLL_NoiDung) &&
                   gReport().InSLL_NDungCo.isMadeBy(SoLL_NoiDungCo);

}  // namespace
}  // namespace books
