// The transcript in Vietnamese and English, for paper that already bears the school's head.

#include "reportlib/core/clsreport.h"
#include "reportlib/core/englishrecords.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/unitrows.h"
#include "rules/common/lookups/catalogue.h"

using namespace grades;
using report::Align;

namespace results {
namespace {

constexpr int kLeft = 225, kWidth = 9000;

const QList<kit::Column> kColumns{
    {"TT\nNO.", 480},
    {"Tên môn học (Subject)", 5030, Align::Left},
    {"Hệ số (Coefficient)", 1200},
    {"Số giờ (Number of hours)", 1165},
    {"Điểm\n(Mark)", 900},
};

class rptDiemSongNgu : public StudiesPaper {
 public:
  /// `cao`: the room that the printed head takes; `diem`: units below this mark are left out.
  rptDiemSongNgu(int cao, double diem) : lowestMark_(diem) {
    page = {.left = 2500, .top = 400 + std::clamp(cao, 0, 8000), .right = 100, .bottom = 0};
    title = "BẢNG ĐIỂM (ACADEMIC TRANSCRIPT)";
  }

  void read(const QStringList& students) override { english_ = englishRecords(students); }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    const StudentMarks& marks = student.marks;
    kit::Rows rows;
    listUnits(marks, rows);
    if (student.showsGraduation) listExam(marks, rows);

    const Figure course = orCourseAverage(student);
    const bool ranked = !course.rank.isEmpty();
    const kit::Summary lines{
        {"- Điểm trung bình chung toàn khóa", course.mark, ranked ? "- Xếp loại" : "", course.rank},
        {"- Average marks", course.mark, ranked ? "- Grade" : "", course.english}};
    kit::Block closing;
    closing.height = 120;
    kit::addSummary(closing, lines, {kLeft, 4000}, {5300, 6700}, kWidth);
    closing.height += 120;
    kit::addSignatures(closing, signers_, kWidth);

    sheet.add(InThongTinSV(student));
    kit::addTable(sheet,
                  {.columns = kColumns,
                   .left = kLeft,
                   .headingHeight = 680,
                   .rowHeight = 231,
                   .size = 9.5,
                   .between = report::Line::Solid,
                   .shaded = shaded_},
                  rows, closing.height);
    sheet.add(std::move(closing));
    sheet.numberPages("Mã: " + student.number + ": " + student.name, kWidth);
  }

 private:
  kit::Block InThongTinSV(const kit::Student& student) const {
    const EnglishRecord english = english_.value(student.code);
    const TodayInBoth today;
    kit::Block block;
    block.add({.left = kLeft, .width = 3500, .height = 280, .text = "Số:  " + QString(39, u'.')});
    kit::addText(block, today.vietnamese + u'\n' + today.english,
                 {.left = 4000, .width = kWidth - 4000, .font = {.italic = true}, .align = Align::Right},
                 240);
    kit::addText(block, title, {.width = kWidth, .font = {.size = 16, .bold = true}, .align = Align::Centre},
                 200);
    kit::addParticulars(block,
                        {{{"Họ và tên", student.name.toUpper(), 0, true}},
                         {{"Full name", english.name, 0, true}},
                         {{"Ngày sinh", student.born}, {"Nơi sinh", student.birthplace}},
                         {{"Date of Birth", english.born}, {"Place of Birth", english.birthplace}},
                         {{"Địa chỉ", student.record.text("diaChi")}},
                         {{"Address", english.address}},
                         {{"Lớp", student.major}, {"Niên khóa", student.years}},
                         {{"Class", GetTenNganhE(student.code)}, {"School year", student.years}}},
                        {{kLeft, 1600}, {5200, 6600}}, kit::Colon::BeforeValue, kWidth, 11);
    kit::addText(block, "With the following results:",
                 {.left = kLeft, .width = kWidth - kLeft, .font = {.italic = true}}, 90);
    return block;
  }

  void listUnits(const StudentMarks& marks, kit::Rows& rows) const {
    for (const PlannedUnit& unit : unitsOf(marks, Period::all())) {
      const Course& course = unit.course;
      if (!CoMienThi(marks, course.code) &&
          GetDiemMon(marks, course.code, MarkKind::Final).number() < lowestMark_)
        continue;
      const CourseUnit details = GetHocPhanInfo(course.code);
      rows.append(
          {{QString::number(rows.size() + 1),
            details.nameE.isEmpty() ? course.name : course.name + u'(' + details.nameE + u')',
            weightText(course.credits), weightText(details.hours), kit::finalMarkText(marks, course.code)}});
    }
  }

  static void listExam(const StudentMarks& marks, kit::Rows& rows) {
    for (const GraduationComponent& subject : marks.subjects()) {
      if (!isExemptFrom(marks, subject) && GetDiemThiTN(marks, subject.code).number() <= 0) continue;
      rows.append({{QString::number(rows.size() + 1), subject.name, "", "",
                    kit::graduationMarkText(marks, subject)}});
    }
  }

  const double lowestMark_;
  const bool shaded_ = kit::printOption("inmau") != "1";
  const kit::Signers signers_;
  QHash<QString, EnglishRecord> english_;
};

const bool built = gReport().InKetQuaSongNgu.isMadeBy([](QString VstrCode, int cao, double diem) {
  return kit::printStudents(VstrCode, rptDiemSongNgu(cao, diem));
});

}  // namespace
}  // namespace results
