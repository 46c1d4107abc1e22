// The detailed mark sheet: tests, exam sittings and final mark of each course unit, two school years to a
// page.

#include "reportlib/core/clsreport.h"
#include "reportlib/core/papertitle.h"
#include "reportlib/transcripts/marktables.h"
#include "reportlib/transcripts/wording.h"
#include "rules/common/settings.h"

using namespace grades;
using report::Align;

namespace results {
namespace {

constexpr int kWidth = 10720;

class rptLL_DiemChitiet : public StudiesPaper {
 public:
  explicit rptLL_DiemChitiet(const QString& Nam) : period_(periodFromText(Nam)) {
    page = {.left = 460, .top = kit::printLength("diemchitiet", 750), .right = 100, .bottom = 100};
    title = paperTitle("TenBCdiemchitiet", "BẢNG ĐIỂM");
  }

  void read(const QStringList& students) override { tests_ = kit::ClassTests(students); }

  void InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const override {
    int years = books::plannedYears(student.marks);
    if (!period_.isWholeCourse()) years = std::min(years, books::yearOfTerm(lastTerm(period_)));

    kit::Block signatures;
    signatures.height = 240;
    kit::addSignatures(signatures, signers_, kWidth);
    const kit::Table table{.columns = books::unitColumns(2700, 1100, 530, 500),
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
    kit::Rows rows = listed ? books::unitRows(student.marks, Period::year(year), tests_, "|") : kit::Rows();
    rows += books::yearResultRows(student.marks, year, withResults_ && listed);
    if (!withResults_) rows.removeLast();
    return {books::yearTitle(student, year), rows};
  }

  const Period period_;
  const kit::Stationery stationery_;
  const bool withResults_ = !stationery_.settings.koinKetQua;
  const kit::Signers signers_;
  kit::ClassTests tests_;
};

const bool built = gReport().InKetChiTiet.isMadeBy(
    [](QString VstrCode, QString Nam) { return kit::printStudents(VstrCode, rptLL_DiemChitiet(Nam)); });

}  // namespace
}  // namespace results
