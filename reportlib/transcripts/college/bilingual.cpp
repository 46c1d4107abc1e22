// The transcript in Vietnamese and English, for paper that already bears the school's head.

#include "reportlib/core/clsreport.h"
#include "reportlib/core/englishrecords.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/unitrows.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/grades/book/openunits.h"
#include "system/numberformat.h"

using namespace grades;
using kit::markText;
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

struct WeightedMarks {
  double sum = 0, weights = 0;

  void add(double mark, double weight) {
    sum += mark * weight;
    weights += weight;
  }
};

/// Of the units that are listed and of the exam; the course's alone while no subject counts.
std::optional<double> courseMark(const StudentMarks& marks, const WeightedMarks& units,
                                 const WeightedMarks& exam) {
  if (units.weights <= 0) return {};
  if (marks.regulation().level >= 4)
    return exam.weights > 0 ? (units.sum + exam.sum / exam.weights * 2) / (units.weights + 2)
                            : units.sum / units.weights;
  return (sys::roundHalfUp(TinhDiemTBToanKhoa(marks).value, 1) * 3 + exam.sum) / (exam.weights + 3);
}

class rptDiemSongNgu : public kit::StudentPaper {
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
    const WeightedMarks units = listUnits(marks, rows);
    const WeightedMarks exam = student.showsGraduation ? listExam(marks, rows) : WeightedMarks();
    std::optional<double> mark;
    if (student.showsGraduation && !isOpen(marks, Period::all())) mark = courseMark(marks, units, exam);
    if (mark) mark = sys::roundHalfUp(*mark, 1);

    kit::Summary lines{{"- Điểm trung bình chung toàn khóa", markText(mark, {})},
                       {"- Average marks", markText(mark, {})}};
    if (mark && exam.weights > 0) {
      const int code = XepLoaiTN(marks, *mark, TinhDiemTBToanKhoaTN(marks).failed, true).code;
      lines[0].secondCaption = "- Xếp loại";
      lines[0].secondValue = rankName(marks, code, true);
      lines[1].secondCaption = "- Grade";
      lines[1].secondValue = GetXepLoaiEnglish(code);
    }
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

  WeightedMarks listUnits(const StudentMarks& marks, kit::Rows& rows) const {
    WeightedMarks counted;
    for (const PlannedUnit& unit : unitsOf(marks, Period::all())) {
      const Course& course = unit.course;
      if (!CoMienThi(marks, course.code)) {
        const double mark = GetDiemMon(marks, course.code, MarkKind::Final).number();
        if (mark < lowestMark_) continue;
        counted.add(mark, course.credits);
      }
      const CourseUnit details = GetHocPhanInfo(course.code);
      rows.append(
          {{QString::number(rows.size() + 1),
            details.nameE.isEmpty() ? course.name : course.name + u'(' + details.nameE + u')',
            weightText(course.credits), weightText(details.hours), kit::finalMarkText(marks, course.code)}});
    }
    return counted;
  }

  static WeightedMarks listExam(const StudentMarks& marks, kit::Rows& rows) {
    WeightedMarks counted;
    for (const GraduationComponent& subject : marks.major().components) {
      if (!isExemptFrom(marks, subject)) {
        const double mark = GetDiemThiTN(marks, subject.code).number();
        if (mark <= 0) continue;
        counted.add(mark, subject.weight);
      }
      rows.append({{QString::number(rows.size() + 1), subject.name, "", "",
                    kit::graduationMarkText(marks, subject)}});
    }
    return counted;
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
