// The result book: a booklet for each student, on A4 sheets that are folded in the middle.

#include "reportlib/books/cover.h"
#include "reportlib/books/studentbooks/studentbook.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/unitrows.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"

using namespace grades;
using report::Align;

namespace books {
namespace {

constexpr int kWidth = 15780, kHalf = 7440, kSecondLeft = kWidth - kHalf;
constexpr int kTests = 8;  // columns, unless a unit has more
const QString kAverage = QStringLiteral("Điểm trung bình chung toàn khóa:");
const QString kMarksTitle = QStringLiteral("ĐIỂM KIỂM TRA TRONG QUÁ TRÌNH HỌC TẬP");
const QString kResults = QStringLiteral("Tổng kết môn học/mô đun");

const QList<kit::Column> kUnitColumns{
    {"STT", 520}, {"Tên môn học/mô đun", 4000, Align::Left}, {"Số lần kiểm tra", 720}};
const QList<kit::Column> kResultColumns{
    {"Lần 1", 1000, Align::Centre, kResults + "|Điểm kiểm tra kết thúc"},
    {"Lần 2", 1000, Align::Centre, kResults + "|Điểm kiểm tra kết thúc"},
    {"Điểm tổng kết", 900, Align::Centre, kResults},
    {"Hệ số", 640, Align::Centre, kResults},
    {"Ký xác nhận", 1100},
};

/// The rows of the table of marks, of which a page may show only some columns.
class UnitLines {
 public:
  UnitLines(const StudentMarks& marks, const QList<Course>& units, const kit::ClassTests& classTests) {
    for (const Course& unit : units) {
      lines_.append({unit, {marks, unit.code, classTests}});
      tests = std::max(tests, int(lines_.last().marks.tests.size()));
    }
  }

  int tests = kTests;

  int count() const { return int(lines_.size()); }

  /// Units `from` to before `to` with the tests `first` to `last`. Name and count stand before the first
  /// test, the results after the last.
  kit::Rows rows(int from, int to, int first, int last) const {
    kit::Rows rows;
    for (int i = from; i < std::min(to, count()); ++i) {
      const Line& line = lines_[i];
      QList<kit::Cell> cells{QString::number(i + 1)};
      if (first == 1) cells << line.unit.name << QString::number(line.marks.given);
      cells << line.marks.testCells(first, last);
      if (last == tests) cells << line.marks.results << results::weightText(line.unit.credits);
      rows.append({cells});
    }
    return rows;
  }

 private:
  struct Line {
    Course unit;
    TestedUnit marks;
  };
  QList<Line> lines_;
};

/// "ngày  05  tháng  09  năm  2023"
QString dayInWords(QDate day) {
  return day.isValid() ? day.toString("'ngày'  dd  'tháng'  MM  'năm'  yyyy")
                       : "ngày  ...  tháng  ...  năm ......";
}

/// The parts that both models are made of.
class ResultBook : public StudentBook {
 protected:
  explicit ResultBook(int top) {
    page = {.landscape = true, .left = 550, .top = top, .right = 400, .bottom = 400};
    title = "SỔ KẾT QUẢ HỌC TẬP";
  }

  /// Blocks below each other on half a page, or on as many as they need.
  Leaves leavesOf(auto... blocks) const {
    kit::Sheet leaves(page.printableHeight());
    (leaves.add(std::move(blocks)), ...);
    return leaves.takePages();
  }

  /// The course units of the class's own plan.
  UnitLines unitsOf(const kit::Student& student) const {
    QList<Course> planned;
    for (const PlannedUnit& unit : results::unitsOf(student.marks, Period::all())) planned << unit.course;
    return {student.marks, planned, tests_};
  }

  void addCover(kit::Sheet& sheet, const kit::Student& student, const QString& trade,
                const QString& duration) const {
    const Cover cover{.size = {kHalf, sheet.height() - 60},
                      .title = title,
                      .titleSize = 24,
                      .about = {{"Họ và tên", student.name.toUpper()},
                                {"Lớp", student.className},
                                {trade, student.major},
                                {"Trình độ đào tạo", student.level},
                                {"Khóa học", student.years},
                                {duration, majorOf(student.code).duration}}};
    addSpreads(sheet, {}, leavesOf(cover.block()), kSecondLeft);
  }

  /// `sex` is its caption.
  kit::Block personalInformation(const kit::Student& student, const QString& sex) const {
    const RecordLines of{student.record};
    const SchoolClass itsClass = GetThongTinLop(student.code);
    Form form(kHalf, 470, 12);
    form.heading("THÔNG TIN CÁ NHÂN", 14);
    form.height += 240;
    form.photo(photoOf(student));
    form.line(labelled("Họ và tên:", student.name.toUpper()));
    form.line("Tên thường gọi:");
    form.line("Bí danh:");
    form.line(labelled("Ngày sinh:", student.born), sex + u' ' + student.sex);
    form.belowPhoto();
    form.line(labelled("Nơi sinh:", student.birthplace));
    form.line("Nơi đăng ký thường trú:");
    form.line(student.record.text("diaChi"));
    form.line(of.item("Dân tộc:", "DanToc"), of.item("Tôn giáo:", "TonGiao"));
    form.line(of.item("Trình độ học vấn trước khi đào tạo:", "tdhv"));
    form.line(labelled("Học nghề:", student.major));
    form.line(labelled("Trình độ đào tạo:", student.level));
    form.line(labelled("Khóa:", student.years) + "      Khai giảng,  " + dayInWords(itsClass.begins));
    form.line("Bế giảng, " + dayInWords(itsClass.ends));
    form.signatures({{}, {.title = "Người học nghề", .name = student.name, .date = placeAndDate_}});
    return form;
  }

  kit::Block teachersRemarks(const kit::Student& student, int lines) const {
    Form form(kHalf, 0, 10.5);
    form.heading("NHẬN XÉT CỦA GIÁO VIÊN CHỦ NHIỆM", 11.5);
    form.writingLines(lines);
    form.signatures({{},
                     {.title = "Giáo viên chủ nhiệm",
                      .hint = {},
                      .name = GetHoTenGV(GetThongTinLop(student.code).teacher),
                      .date = placeAndDate_}});
    return form;
  }

  kit::Block graduationExam(const kit::Student& student, int formRows) const {
    kit::Rows rows;
    for (const GraduationComponent& subject : shownSubjects(student)) {
      QString mark = kit::graduationMarkText(student.marks, subject);
      if (!mark.isEmpty() && mark != kit::kExempt) mark += "  (" + kit::DiemBangChu(mark.toDouble()) + u')';
      rows.append({{QString::number(rows.size() + 1), subject.name, mark}});
    }
    const bool elementary = student.marks.regulation().level == Level::Elementary;
    kit::Table table =
        tableOf({{"STT", 560},
                 {elementary ? "KIỂM TRA KẾT THÚC KHÓA HỌC" : "NỘI DUNG THI TỐT NGHIỆP", 3500, Align::Left},
                 {"Điểm\n(Bằng số và chữ)", 2300},
                 {"Ghi chú", 1080}},
                kHalf, 500, 290, 10.5);
    table.formRows = formRows;
    Form form(kHalf, 0);
    form.height = 90;
    form.heading(elementary ? "ĐIỂM KIỂM TRA KẾT THÚC KHÓA HỌC" : "ĐIỂM THI TỐT NGHIỆP", 11.5);
    kit::place(form, kit::tableBlock(table, rows), 0, form.height);
    return form;
  }

  kit::Block courseRemarks(const kit::Student& student, const CourseResult& result, int lineHeight) const {
    Form form(kHalf, lineHeight, 10.5);
    form.height = lineHeight / 2;
    form.heading("NHẬN XÉT HỌC TẬP TOÀN KHÓA", 11.5);
    form.line(labelled("Họ và tên:", student.name.toUpper()));
    form.line(labelled("Đã hoàn thành chương trình dạy nghề trình độ:",
                       results::certifiesCompletion(student) ? student.level : QString(40, u'.')));
    form.line("Nghề: " + student.major, "Khóa: " + student.years);
    form.line(labelled("Điểm đánh giá xếp loại tốt nghiệp:", result.graduation.mark),
              labelled("Xếp loại tốt nghiệp:", result.graduation.rank));
    form.line("Khen thưởng:", "Kỷ luật:");
    form.line(decisionOf(student));
    QStringList titles{signers_.NguoiKy, signers_.NguoiKyThay};
    titles.removeAll(QString());
    form.signatures(
        {{}, {.title = titles.join(u'|'), .hint = {}, .name = signers_.NguoiKy1, .date = placeAndDate_}});
    return form;
  }

  /// Over the sheet's whole width, from a new page on. `average` is the line under it, if any.
  void addWideTable(kit::Sheet& sheet, const UnitLines& units, int from, int formRows, int rowHeight,
                    const QString& average) const {
    sheet.turn();
    Form head(kWidth, 0), foot(kWidth, 0);
    head.heading(kMarksTitle);
    sheet.add(std::move(head));
    foot.height = 60;
    foot.heading(average, 11, Align::Left);
    kit::Table table = tableOf(kUnitColumns + testColumns(1, units.tests, 5600) + kResultColumns, kWidth, 810,
                               rowHeight, 9.5);
    table.formRows = formRows;
    kit::addTable(sheet, table, units.rows(from, units.count(), 1, units.tests), foot.height);
    sheet.add(std::move(foot));
  }

 private:
  const QString placeAndDate_ = gReport().names().CuoiBC;
  const kit::Signers signers_;
};

/// Three sheets, with all course units in one table.
class SoKetQua : public ResultBook {
 public:
  SoKetQua() : ResultBook(550) {}

 private:
  void write(kit::Sheet& sheet, const kit::Student& student) const override {
    const CourseResult result = courseResult(student);
    addCover(sheet, student, "Nghề đào tạo", "Thời gian học");
    addSpreads(sheet,
               leavesOf(teachersRemarks(student, 3), graduationExam(student, 3),
                        courseRemarks(student, result, 310)),
               leavesOf(personalInformation(student, "Giới tính:")), kSecondLeft);
    addWideTable(sheet, unitsOf(student), 0, 35, 250, labelled(kAverage, result.average));
  }
};

/// Five sheets. The first course units stand on two halves that face each other when the book is folded.
class SoKetQuaM4 : public ResultBook {
 public:
  SoKetQuaM4() : ResultBook(kit::printLength("sokq2", 550)) {}

 private:
  static constexpr int kFacingRows = 27, kLeftTests = 4;

  void write(kit::Sheet& sheet, const kit::Student& student) const override {
    const CourseResult result = courseResult(student);
    const UnitLines units = unitsOf(student);
    const bool allFacing = units.count() <= kFacingRows;

    addCover(sheet, student, "Nghề", "Thời gian đào tạo");
    addSpreads(sheet, {}, leavesOf(personalInformation(student, "Nam, nữ:")), kSecondLeft);
    addSpreads(
        sheet,
        facingHalf(kUnitColumns + testColumns(1, kLeftTests, 2200), units.rows(0, kFacingRows, 1, kLeftTests),
                   allFacing ? kAverage : QString(), Align::Right),
        leavesOf(graduationExam(student, 6), courseRemarks(student, result, 470)), kSecondLeft);
    addSpreads(
        sheet, leavesOf(teachersRemarks(student, 16)),
        facingHalf(kUnitColumns.first(1) + testColumns(kLeftTests + 1, units.tests, 2300) + kResultColumns,
                   units.rows(0, kFacingRows, kLeftTests + 1, units.tests),
                   allFacing ? result.average : QString(), Align::Left),
        kSecondLeft);
    addWideTable(sheet, units, kFacingRows, 28, 310,
                 allFacing ? QString() : labelled(kAverage, result.average));
  }

  /// Its rows keep their height, so that they meet those of the other half.
  Leaves facingHalf(const QList<kit::Column>& columns, const kit::Rows& rows, const QString& lastLine,
                    Align align) const {
    kit::Table table = tableOf(columns, kHalf, 810, 320, 9.5);
    table.rowsGrow = false;
    table.formRows = kFacingRows;
    Form half(kHalf, 0);
    half.heading(kMarksTitle);
    kit::place(half, kit::tableBlock(table, rows), 0, half.height);
    half.height += 60;
    half.heading(lastLine, 11, align);
    return leavesOf(std::move(half));
  }
};

const bool built = gReport().InSYLL.isMadeBy([](QString VstrCode) {
  return kit::printStudents(VstrCode, SoKetQua());
}) && gReport().InSYLL2.isMadeBy([](QString VstrCode) { return kit::printStudents(VstrCode, SoKetQuaM4()); });

}  // namespace
}  // namespace books
