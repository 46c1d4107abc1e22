// The vocational record book of two pages: the personal record, the marks of four school years, and the
// graduation.

#include "reportlib/books/studentbooks/studentbook.h"
#include "reportlib/core/clsreport.h"

namespace books {
namespace {

constexpr int kWidth = 10720;

class rptLL_M2 : public StudentBook {
 public:
  /// All years are printed; `Nam` only tells whether the graduation is: 0 or 10.
  explicit rptLL_M2(int Nam) : withGraduation_(Nam == 0 || Nam == 10) {
    page = {.left = 640, .top = 750, .right = 100, .bottom = 100};
    title = "Sổ quản lý sinh viên";
  }

 private:
  void write(kit::Sheet& sheet, const kit::Student& student) const override {
    Form form(kWidth, 305);
    addRecordHead(form, student, "I. SƠ LƯỢC LÝ LỊCH");
    addPersonalRecord(form, student, Record::Plain);
    form.line(
        RecordLines{student.record}.stored("Nguyện vọng làm việc sau khi kết thúc khóa học:", "QTCTsau"));
    form.height += 60;
    form.heading("II. KẾT QUẢ HỌC TẬP TỪNG NĂM", 13);
    sheet.add(std::move(form));

    kit::Table table = tableOf(unitColumns(2450, 1400, 500, 510), kWidth / 2, 1200, 235, 8.5);
    table.formRows = 27;
    kit::Block graduation =
        graduationPart(student, withGraduation_, student.record.text("NoiCongtac"), kWidth);
    const int years = std::max(4, plannedYears(student.marks));
    for (int year = 1; year <= years; year += 2) {
      if (year > 1) sheet.turn();
      kit::addSideBySide(sheet, table, InBangDiem1SV(student, year), InBangDiem1SV(student, year + 1),
                         year + 2 > years ? graduation.height : 0);
    }
    sheet.add(std::move(graduation));
  }

  kit::Side InBangDiem1SV(const kit::Student& student, int year) const {
    return {yearTitle(student, year), unitRows(student.marks, grades::Period::year(year), tests_, "|") +
                                          yearResultRows(student.marks, year)};
  }

  const bool withGraduation_;
};

const bool built = gReport().InSo.isMadeBy(
    [](QString VstrCode, int Nam) { return kit::printStudents(VstrCode, rptLL_M2(Nam)); });

}  // namespace
}  // namespace books
