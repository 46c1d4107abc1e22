// The pages of the official record form and the student file that are added as the course goes on: one for
// each term or school year, and one for the graduation.

#include "reportlib/books/studentbooks/studentbook.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/transcripts/unitrows.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/settings.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/conduct.h"

using namespace grades;
using report::Align;

namespace books {
namespace {

constexpr int kWidth = 10400;
const QString kNothing = QStringLiteral("---");

/// Whose page it is, over a rule.
kit::Block topLine(const kit::Student& student, int width) {
  kit::Block block;
  kit::addParticulars(block, {{{"Họ và tên", student.name, 0, true}, {"Ngày sinh", student.born, 0, true}}},
                      {{0, 1200}, {width - 2800, width - 1650}}, kit::Colon::AfterCaption, width);
  block.add({.kind = report::Kind::Line, .top = block.height + 30, .width = width, .height = 0});
  block.height += 180;
  return block;
}

class TermPage : public StudentBook {
 public:
  enum Kind : bool {
    M15_diemHocKy,   ///< with the mark of each test
    HSSV_DiemhocKy,  ///< with their means
  };

  TermPage(Kind kind, const QString& period) : kind_(kind), period_(periodFromText(period)) {
    const int margin = kit::printLength(kind == M15_diemHocKy ? "m15_diemhocky" : "HSSV_diem", 300);
    page = {.left = margin + 540, .top = 500, .right = 100, .bottom = 100};
    title = "II. KẾT QUẢ HỌC TẬP";
    QList<kit::Column> columns = unitColumns(4365, 3465, 810, 990);
    if (kind == HSSV_DiemhocKy) {
      const QString results = columns.takeAt(1).group;
      for (const char* mean : {"TBC", "KTĐK", "KTTX"})
        columns.insert(1, {mean, 1000, Align::Centre, results + "|Điểm quá trình"});
      columns[4].group = columns[5].group = results + "|KT KTM/MĐ";
    }
    const double size = GetConfig("fontm15_diemhocky", "10").toDouble();
    columns[0].size = size >= 5 && size <= 20 ? size : 10;
    table_ = tableOf(columns, widthUpTo(kWidth), 900, 330, 10);
    table_.formRows = 27;
    table_.emptyRow.cells.fill(kNothing, columns.size());
  }

 private:
  void write(kit::Sheet& sheet, const kit::Student& student) const override {
    const int width = widthUpTo(kWidth);
    sheet.runningHead = [&] { return topLine(student, width); };
    sheet.add(topLine(student, width));
    Form head(width, 0);
    if (period_.number() <= 1) head.heading(title, 15);
    head.heading(periodHeading(student.code));
    sheet.add(std::move(head));

    kit::Block end;
    end.height = 120;
    kit::addSummary(end, summary(student.marks), {0, width * 37 / 100}, {width / 2, width * 74 / 100}, width);
    end.height += 150;
    kit::addSignatures(end, signers_, width);
    kit::addTable(
        sheet, table_,
        kind_ == M15_diemHocKy ? unitRows(student.marks, period_, tests_, " | ") : rowsOfMeans(student.marks),
        end.height);
    sheet.add(std::move(end));
  }

  bool isOneTerm() const {
    return period_.holds(period_.number()) && !period_.isYear() && lastTerm(period_) > 0;
  }

  QString periodHeading(const QString& student) const {
    if (period_.isWholeCourse()) return "Toàn khóa";
    const SchoolTerm last = GetNamHocTuHocKy(std::max(1, lastTerm(period_)), student);
    const QString year = QString("Năm học %1 - %2").arg(last.year).arg(last.year.toInt() + 1);
    if (period_.isYear()) return year;
    return QString(isOneTerm() ? "Học kỳ %1 - " : "Từ đầu khóa đến hết học kỳ %1 - ").arg(last.term) + year;
  }

  kit::Rows rowsOfMeans(const StudentMarks& marks) const {
    kit::Rows rows;
    for (const PlannedUnit& unit : results::unitsOf(marks, period_)) {
      const QString& code = unit.course.code;
      const bool exempt = GetLoaiMienThi(marks, code) == Process::Exempt;
      kit::Row row{{QString("%1. ").arg(rows.size() + 1) + unit.course.name}};
      for (const int weight : kit::kMeans) {
        const QString mean = kit::componentMarkText(marks, code, weight);
        row.cells << (exempt || mean.isEmpty() ? kNothing : mean);
      }
      for (const QString& sitting : kit::GetCacLanThi(marks, code))
        row.cells << (exempt ? kNothing : sitting);
      row.cells << kit::shortFinalMarkText(marks, code);
      rows << row;
    }
    return rows;
  }

  kit::Summary summary(const StudentMarks& marks) const {
    // Who has no mark in a term that is over has failed it; a course without marks wasn't studied.
    const results::Figure study =
        period_.isWholeCourse() ? markedFigure(marks, period_) : results::periodFigure(marks, period_);
    const results::Figure conduct = results::conductOf(marks, period_);
    kit::Summary lines{{"Điểm trung bình chung học tập:", study.mark, "Xếp loại học tập:", study.rank},
                       {"Điểm rèn luyện:", conduct.mark, "Xếp loại rèn luyện:", conduct.rank},
                       {"Khen thưởng, kỷ luật:", GetKyLuat(marks, period_, true).text}};
    // Whether somebody goes on is decided at the end of a school year.
    const int last = period_.isWholeCourse() ? 2 * plannedYears(marks) : lastTerm(period_);
    if (last > 0 && last % 2 == 0) {
      const bool marked = !study.mark.isEmpty() && averageOf(marks, Period::year(last / 2)) > 0;
      lines.append({"Kết quả:", results::yearStatus(marks, last / 2, marked)});
    }
    return lines;
  }

  const Kind kind_;
  const Period period_;
  const kit::Signers signers_;
  kit::Table table_;
};

class M15_diemTotNghiep : public StudentBook {
 public:
  M15_diemTotNghiep() {
    page = {.left = 640, .top = kit::printLength("m15_totnghiep", 750), .right = 100, .bottom = 100};
    title = "III. KẾT QUẢ TỐT NGHIỆP";
  }

 private:
  void write(kit::Sheet& sheet, const kit::Student& student) const override {
    sheet.add(topLine(student, kWidth));
    sheet.add(graduationPart(student, true, {}, kWidth));
  }
};

template <TermPage::Kind kind>
Printout printTerm(QString VstrCode, QString period) {
  return kit::printStudents(VstrCode, TermPage(kind, period));
}

const bool built = gReport().InM15_DiemHocKy.isMadeBy(printTerm<TermPage::M15_diemHocKy>) &&
                   gReport().HSSV_diem.isMadeBy(printTerm<TermPage::HSSV_DiemhocKy>) &&
                   gReport().InM15_TotNghiep.isMadeBy(
                       [](QString VstrCode) { return kit::printStudents(VstrCode, M15_diemTotNghiep()); });

}  // namespace
}  // namespace books
