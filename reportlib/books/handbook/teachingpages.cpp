// The teacher's handbook: its cover, the lessons taught, and the teacher's remarks.

#include "reportlib/books/cover.h"
#include "reportlib/books/lessonrows.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/core/kit/studentpaper.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/classtexts.h"
#include "rules/grades/register/absences.h"

using report::Align;

namespace books {
namespace {

Printout Sotay_Bia(QString classCode, QString unit, QString HocKy, QString Namhoc) {
  const Contacts school;
  const Teaching teaching = Teaching::of(classCode, unit);
  const SchoolClass itsClass = GetThongTinLop(classCode);
  Cover cover{
      .motto = false,
      .contacts = {school.address, "Điện thoại: " + school.phone, school.email, "Website: " + school.web},
      .title = "SỔ TAY GIÁO VIÊN",
      .titleSize = 34,
      .about = {{"Họ và tên giáo viên", teaching.teacher},
                {"Môn học/MĐ", teaching.unit},
                {"Lớp", itsClass.name},
                {"Khóa", itsClass.cohort},
                {"Ngành/Nghề", GetTenNganh(classCode)},
                {"Trình độ", GetTenCapDT(classCode)},
                {"Học kỳ", HocKy + "       Năm học:    " + Namhoc}},
      .lineHeight = 630,
      .people = {{"Họ và tên GVCN", GetHoTenGV(itsClass.teacher)}, {"Lớp trưởng", {}}}};
  const report::PageSetup page{
      .left = 1800, .top = kit::printLength("sotayBia", 900), .right = 100, .bottom = 400};
  return kit::printSheet(page, cover.title, [&](kit::Sheet& sheet) {
    cover.size = {8820, std::min(14580, sheet.height())};
    sheet.add(cover.block());
  });
}

Printout SoTay_BaiGiang(QString unit, QString classCode) {
  requireScope(classCode);
  const timetable::LessonLog log = timetable::LoadBaiGiang(unit, classCode);
  const QMap<QDate, int> absences = grades::DemTietVangTheoNgay(unit, classCode);
  const auto absent = [&](const timetable::BaiGiangRec& lesson) {
    return absences.contains(lesson.NgayHoc) ? QString::number(absences[lesson.NgayHoc]) : QString();
  };
  const CourseUnit course = GetHocPhanInfo(unit);
  const QString credits = creditsWord(classCode);
  return ListPage{
      .page = {.left = 1000, .top = 500, .right = 100, .bottom = 200},
      .title = "BẢNG GHI TÓM TẮT NỘI DUNG",
      .teaching = Teaching{firstTeacher(log),
                           course.name.toUpper() + QString(12, u' ') + credits + ": " +
                               kit::markText(course.credits, {}),
                           kit::markText(course.hours, "0"), "HỌ VÀ TÊN GIÁO VIÊN", "TÊN MÔN HỌC/MÔ-ĐUN:"},
      .columns = Columns{{"NGÀY LÊN LỚP", 1200}} + hourColumns("SỐ GIỜ", 630) +
                 Columns{{"TÓM TẮT NỘI DUNG, BÀI DẠY, KIỂM TRA", 5130, Align::Left},
                         {"SỐ HS/SV VẮNG", 780},
                         {"CHỮ KÝ GIÁO VIÊN", 1215}},
      .headingHeight = 840,
      .rowHeight = kit::printLength("sotaybaigiang", 200),
      .rows = lessonRows(log, {}, absent)}
      .print();
}

Printout SoTay_DanhGia(QString classCode, QString unit) {
  return ListPage{.page = {.left = 800, .top = 400, .right = 100, .bottom = 200},
                  .title = "NHẬN XÉT CỦA GIÁO VIÊN/GIẢNG VIÊN",
                  .teaching = Teaching::of(classCode, unit),
                  .headOnEveryPage = true,
                  .columns = {{"Ngày", 1170},
                              {"Về cơ sở vật chất/ Thiết bị dạy học", 2430},
                              {"Thái độ học tập của HSSV", 2430},
                              {"Đồng phục/ Tác phong của HSSV", 2430},
                              {"Khác", 1755}},
                  .headingHeight = 520,
                  .rowHeight = kit::printLength("sotaynhanxet", 1000),
                  .between = report::Line::Solid,
                  .rows = kit::Rows(13),
                  .foot = {{" Trang: ", {}}}}
      .print();
}

const bool built = gReport().Inbia_SotayGV.isMadeBy(Sotay_Bia) &&
                   gReport().InSoTay_BaiGiang.isMadeBy(SoTay_BaiGiang) &&
                   gReport().InsoTay_NhanXet.isMadeBy(SoTay_DanhGia);

}  // namespace
}  // namespace books
