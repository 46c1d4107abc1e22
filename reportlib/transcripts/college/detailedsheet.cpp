// The detailed mark sheet: tests, exam sittings and final mark of each course unit, two school years to a
// page.

#include "program/common/settings.h"
#include "program/grades/studystatus.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/results/figures.h"
#include "reportlib/results/unitrows.h"
#include "reportlib/results/wording.h"

using namespace grades;
using report::Align;

namespace results {
namespace {

constexpr int kWidth = 10720;

const QList<kit::Column> kColumns{
    {"Môn học/Mô đun", 2700, Align::Left},
    {"Kiểm tra định kỳ", 1100, Align::Centre, "Kết quả học tập MH/MĐ"},
    {"Lần1", 530, Align::Centre, "Kết quả học tập MH/MĐ|Kiểm tra hết môn"},
    {"Lần2", 530, Align::Centre, "Kết quả học tập MH/MĐ|Kiểm tra hết môn"},
    {"Tổng kết", 500, Align::Centre, "Kết quả học tập MH/MĐ"},
};

int yearOfTerm(int term) { return (term + 1) / 2; }

class rptLL_DiemChitiet : public kit::StudentPaper {
 public:
  explicit rptLL_DiemChitiet(const QString& Nam) : period_(periodFromText(Nam)) {
    page = {.left = 460, .top = kit::printLength("diemchitiet", 750), .right = 100, .bottom = 100};
    title = GetConfig("TenBCdiemchitiet", "BẢNG ĐIỂM");
  }

  void read(const QStringList& students) override { tests_ = kit::ClassTests(students); }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    const QList<PlannedUnit>& plan = student.marks.rules->plan;
    int years = plan.isEmpty() ? 0 : yearOfTerm(plan.last().term);
    if (!period_.isWholeCourse()) years = std::min(years, yearOfTerm(lastTerm(period_)));

    kit::Block signatures;
    signatures.height = 240;
    kit::addSignatures(signatures, signers_, kWidth);
    const kit::Table table{.columns = kColumns,
                           .left = 0,
                           .secondLeft = 5360,
                           .headingHeight = 1170,
                           .rowHeight = 240,
                           .size = 9,
                           .shaded = !stationery_.onWhite};
    for (int year = 1; year == 1 || year <= years; year += 2) {
      if (year > 1) sheet.turn();
      sheet.add(InThongTinSV(student, year == 1));
      kit::addSideBySide(sheet, table, InBangDiem(student, year, year <= years),
                         InBangDiem(student, year + 1, year < years),
                         year + 2 > years ? signatures.height : 0);
    }
    sheet.add(std::move(signatures));
    sheet.numberPages("Mã: " + student.number + ": " + student.name, kWidth);
  }

 private:
  kit::Block InThongTinSV(const kit::Student& student, bool firstPage) const {
    kit::Block block;
    if (firstPage) {
      kit::addHeading(block, stationery_, title, kWidth, 1305);
      block.height = std::max(block.height + 90, 1890);
    }
    kit::addParticulars(block,
                        {{fullNameInThreeSizes(student), {"Nơi sinh", student.birthplace}},
                         {{"Ngày sinh", student.born}, {"Khóa học", student.years}},
                         {majorOrTrade(student), {"Hình thức", student.mode}},
                         {specialityOrClass(student), {"Trình độ", student.level}}},
                        {{135, 1575}, {5940, 6930}}, kit::Colon::BeforeValue, kWidth);
    block.height += 120;
    if (firstPage)
      kit::addText(block, "KẾT QUẢ HỌC TẬP TỪNG NĂM",
                   {.width = kWidth, .font = {.size = 12, .bold = true}, .align = Align::Centre}, 60);
    return block;
  }

  /// A year that is not `listed` keeps its empty table.
  kit::Side InBangDiem(const kit::Student& student, int year, bool listed) const {
    const StudentMarks& marks = student.marks;
    kit::Rows rows;
    for (const PlannedUnit& unit : listed ? unitsOf(marks, Period::year(year)) : Units()) {
      const QString& code = unit.course.code;
      const QStringList sittings = kit::GetCacLanThi(marks, code);
      rows.append(
          {{QString("%1. ").arg(rows.size() + 1) + unit.course.name, tests_.GetDiemThanhPhan(marks, code),
            sittings[0], sittings[1], kit::finalMarkText(marks, code).replace("10.0", "10")}});
    }
    return {QString("NĂM THỨ %1  (NIÊN KHÓA  %2)").arg(year).arg(student.schoolYear(year)),
            rows + resultRows(marks, year, listed)};
  }

  kit::Rows resultRows(const StudentMarks& marks, int year, bool listed) const {
    const double average = TinhDiemTBNamHoc(marks, year).value;
    QStringList texts(4);
    if (withResults_ && listed && average > 0)
      texts = {rankName(marks, XepLoaiHocLuc(marks, average).code), conductOf(marks, Period::year(year)).rank,
               GetKyLuat(marks, Period::year(year), true).text, XetTinhTrangHocTap(marks, year)};
    kit::Rows rows;
    for (const char* caption :
         {"Xếp loại học tập:", "Xếp loại rèn luyện:", "Khen thưởng, kỷ luật:", "Kết quả:"})
      rows.append({{caption, {texts[rows.size()], 4, Align::Left}}, kit::Row::Heading});
    if (!withResults_) rows.removeLast();
    return rows;
  }

  const Period period_;
  const bool withResults_ = kit::printOption("koinKetQua") != "1";
  const kit::Stationery stationery_;
  const kit::Signers signers_;
  kit::ClassTests tests_;
};

const bool built = gReport().InKetChiTiet.isMadeBy(
    [](QString VstrCode, QString Nam) { return kit::printStudents(VstrCode, rptLL_DiemChitiet(Nam)); });

}  // namespace
}  // namespace results
