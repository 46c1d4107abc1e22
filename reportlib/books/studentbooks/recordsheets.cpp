// A student's record with the marks of the whole course on one sheet: A3 for colleges, A4 for elementary
// courses.

#include "reportlib/books/studentbooks/studentbook.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/transcripts/unitrows.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/grades/results/storedresults.h"
#include "rules/grades/standing/conduct.h"
#include "rules/transcripts/figures.h"
#include "system/clock.h"

using namespace grades;
using kit::markText;
using report::Align;

namespace books {
namespace {

const QString kDecision = QStringLiteral("Quyết định công nhận tốt nghiệp số:");

const QList<kit::Column> kYearColumns{
    {"Tên môn học", 3150, Align::Left, "CÁC MÔN HỌC"},
    {"HL", 400, Align::Centre, "CÁC MÔN HỌC"},
    {"TB", 520},
    {"Thi/KT", 720},
    {"TK", 520},
};

/// Two upright pages side by side: the record with years 1 and 2, then years 3 and 4 with the graduation.
class rptLL_M1 : public StudentBook {
 public:
  rptLL_M1() {
    page = {.paper = report::Paper::A3,
            .landscape = true,
            .left = 1000 + kit::printLength("inll", 300),
            .top = 550,
            .right = 0,
            .bottom = 100};
    title = "SƠ YẾU LÝ LỊCH";
    half_ = (widthUpTo(21690) - kFold) / 2;
  }

 private:
  static constexpr int kFold = 540;

  void write(kit::Sheet& sheet, const kit::Student& student) const override {
    const CourseResult result = courseResult(student);
    kit::Table table = tableOf(kYearColumns, half_ / 2, 540, 240, 9);
    table.formRows = 28;

    kit::Sheet leaves(page.printableHeight());
    leaves.add(InLyLich1SV(student));
    kit::Block course = wholeCourse(student, result);
    const int years = std::max(4, plannedYears(student.marks));
    for (int year = 1; year <= years; year += 2) {
      if (year > 1) leaves.turn();
      kit::addSideBySide(leaves, table, InBangDiem1SV(student, year), InBangDiem1SV(student, year + 1),
                         year + 2 > years ? course.height : 0);
    }
    leaves.add(std::move(course));

    Leaves sides[2];
    int number = 0;
    for (kit::Block& leaf : leaves.takePages()) sides[number++ % 2].push_back(std::move(leaf));
    addSpreads(sheet, std::move(sides[0]), std::move(sides[1]), half_ + kFold);
  }

  kit::Block InLyLich1SV(const kit::Student& student) const {
    const RecordLines of{student.record};
    const auto admission = [&](const QString& caption, const char* day, const char* place) {
      QStringList known{student.record.text(day), student.record.text(place)};
      known.removeAll(QString());
      return caption + u' ' + known.join(" - ");
    };
    const QString job = "Nghề nghiệp:";
    Form form(half_, 330);
    addRecordHead(form, student, title);
    form.line(labelled("Họ và tên:", student.name));
    form.line(labelled("Ngày tháng năm sinh:", student.born) +
              "           - Nơi sinh: " + student.birthplace);
    form.line(of.item("Dân tộc:", "DanToc"), of.item("Tôn giáo:", "TonGiao"));
    form.line(of.item("Đối tượng thuộc diện chính sách:", "Doituong"));
    form.line(of.item("Thành phần gia đình", "TPGiaDinh"));
    form.line(of.item("Trình độ học vấn trước khi vào học:", "tdhv"));
    form.belowPhoto();
    form.line(admission("Ngày và nơi kết nạp Đoàn TNCS Hồ Chí Minh:", "NgayDoan", "noiDoan"));
    form.line(admission("Ngày và nơi kết nạp Đảng CSVN:", "NgayDang", "noiDang"));
    form.line(of.stored("Họ và tên bố:", "tenba"), of.stored(job, "NNBa"));
    form.line(of.stored("Họ và tên mẹ:", "tenme"), of.stored(job, "NNMe"));
    form.line(of.stored("Họ và tên vợ hoặc chồng:", "TenGiaDinh"), of.stored(job, "NNGiaDinh"));
    form.line(of.stored("Địa chỉ liên lạc:", "LienLac"));
    form.line("Quá trình công tác trước khi vào trường (Nghề nghiệp, cơ quan, thời gian):");
    form.line(student.record.text("QTCTTruoc"));
    form.line(of.stored("Ngày vào trường:", "NgayVaoTruong"), labelled("Chuyên ngành:", student.major));
    form.height += 120;
    return form;
  }

  /// How a school year ended that was saved; nothing of the others.
  struct Ending {
    QString average, rank, reward, discipline, result;
    bool stops = false;  ///< the office has decided that the student doesn't go on
  };
  static Ending endingOf(const StudentMarks& marks, int year) {
    const Period period = Period::year(year);
    if (!marks.results->find(marks.code, ResultKind::Year, year)) return {};
    const auto orNone = [](const QString& text) { return text.isEmpty() ? "Không" : text; };
    const QString discipline = orNone(GetKyLuat(marks, period, true).text);
    if (const StoredResult* saved = transcripts::standingWords(marks, period))
      return {markText(saved->average, {}),
              saved->classification,
              orNone(saved->title),
              discipline,
              saved->status,
              transcripts::outcomeOf(saved->status, marks.options()) != transcripts::Outcome::Continues};
    // Without the year's conduct nobody knows yet whether there is a title.
    const transcripts::Figures figures = transcripts::figuresOf(marks, {.period = period});
    return {markText(figures.average, figures.pattern),
            figures.rank.name,
            figures.awaitsConduct ? QString() : orNone(transcripts::rewardText(figures)),
            discipline,
            figures.result,
            !results::stoppedAfter(marks, year).isEmpty()};
  }

  kit::Side InBangDiem1SV(const kit::Student& student, int year) const {
    const StudentMarks& marks = student.marks;
    kit::Rows rows{{{{"1. Lý thuyết và thực hành", 5, Align::Centre}}}};
    for (const PlannedUnit& unit : results::unitsOf(marks, Period::year(year))) {
      const QString& code = unit.course.code;
      rows.append({{QString("%1. ").arg(rows.size()) + unit.course.name, isRestudied(marks, code) ? "x" : "",
                    GetDiemMon(marks, code, MarkKind::Assessment).text(),
                    GetDiemMon(marks, code, MarkKind::BestSitting).text(), kit::finalMarkText(marks, code)}});
    }

    const auto add = [&](const QString& caption, const QString& value) {
      rows.append({{caption, {value, 4, Align::Left}}, kit::Row::Heading});
    };
    const Ending ending = endingOf(marks, year);
    add("Điểm trung bình năm học:", ending.average);
    add("Xếp loại:", ending.rank);
    add("Khen thưởng:", ending.reward);
    add("Kỷ luật:", ending.discipline);
    if (year == 2 && GetSoHocKyNganh(student.code) == 4 && !ending.result.isEmpty() && !ending.stops)
      add("Xét điều kiện dự thi tốt nghiệp:", results::admissionText(marks));
    else
      add("Kết quả xét lên lớp:", ending.result);
    return {yearTitle(student, year), rows};
  }

  kit::Block wholeCourse(const kit::Student& student, const CourseResult& result) const {
    const std::optional<double> exam = student.showsGraduation ? examMean(student.marks) : std::nullopt;
    const QString retaken = !exam ? "" : CoThiLaiTN(student.marks) ? "Có" : "Không";
    const graduation::Diploma diploma = diplomaOf(student);

    Form decision(half_ / 2 - 240, 380);
    decision.line(kDecision);
    decision.line(decisionOf(student));
    decision.line("Bằng tốt nghiệp số: " + diploma.sohieu);
    decision.line(labelled("Cấp ngày:", diploma.NgayCap.toString("dd/MM/yyyy")));
    decision.line("Nơi làm việc khi ra trường:");
    decision.line(student.record.text("NoiCongtac"));

    Form form(half_, 0);
    form.height = 240;
    form.heading("KẾT QUẢ HỌC TẬP TOÀN KHÓA", 13);
    const int top = form.height;
    kit::place(form,
               examTable(student, "Thi tốt nghiệp", "Các môn thi", true,
                         {{"Kết quả thi tốt nghiệp", markText(exam)},
                          {"Điểm trung bình chung toàn khóa", result.average},
                          {"Điểm xếp loại tốt nghiệp", result.graduation.mark},
                          {"Xếp loại tốt nghiệp", result.graduation.rank},
                          {"Thi lại", retaken}},
                         half_ / 2),
               0, top);
    kit::place(form, std::move(decision), half_ / 2 + 240, top);
    return form;
  }

  int half_;
};

class rptLL_SoCap : public StudentBook {
 public:
  rptLL_SoCap() {
    page = {.left = kit::printLength("inll", 300) + 540, .top = 750, .right = 100, .bottom = 100};
    title = "Sơ yếu lý lịch";
  }

 private:
  void write(kit::Sheet& sheet, const kit::Student& student) const override {
    const int width = widthUpTo(10500);
    const SchoolClass itsClass = GetThongTinLop(student.code);
    Form form(width, 310);
    addRecordHead(form, student, "I. Sơ yếu lý lịch");
    addPersonalRecord(form, student, Record::WithTemporaryAddress);
    form.line(
        RecordLines{student.record}.stored("Nguyện vọng làm việc sau khi kết thúc khóa học:", "QTCTsau"));
    form.height += 90;
    form.heading("II. Kết quả học tập toàn khóa", 15);
    form.line("Lớp: " + student.className, "Khóa: " + student.years);
    form.line("Thời gian đào tạo: " + majorOf(student.code).duration,
              "Từ ngày  " + itsClass.begins.toString("dd/MM/yyyy") + "  đến  " +
                  itsClass.ends.toString("dd/MM/yyyy"));
    sheet.add(std::move(form));

    kit::Rows modules;
    for (const PlannedUnit& unit : results::unitsOf(student.marks, Period::all()))
      modules.append({{QString::number(modules.size() + 1), unit.course.name,
                       kit::finalMarkText(student.marks, unit.course.code, {})}});
    kit::Table table = tableOf({{"TT", 700}, {"Tên mô đun", 8000, Align::Left}, {"Điểm mô đun", 1800}}, width,
                               360, 290, 10.5);
    table.formRows = 8;
    kit::Block end = endOfCourse(student, width);
    kit::addTable(sheet, table, modules, end.height);
    sheet.add(std::move(end));
  }

  kit::Block endOfCourse(const kit::Student& student, int width) const {
    const StudentMarks& marks = student.marks;
    const auto exam = [&](GraduationSitting sitting) {
      return student.showsGraduation ? markText(GetDiemThiTN(marks, "1", sitting).value, {}) : QString();
    };
    const kit::Row figures{{exam(GraduationSitting::First), exam(GraduationSitting::Retake),
                            courseResult(student).graduation.mark}};
    const QString group = "Kết quả học tập cuối khóa";
    const kit::Table table = tableOf({{"Lần1", 1200, Align::Centre, group},
                                      {"Lần2", 1200, Align::Centre, group},
                                      {"Điểm xếp loại tốt nghiệp", 2600, Align::Centre, group}},
                                     width / 2, 600, 360, 11);
    const graduation::Diploma diploma = diplomaOf(student);
    Form certificate(width / 2, 310);
    kit::place(certificate, kit::tableBlock(table, {figures}), 0, 0);
    certificate.height += 120;
    certificate.line(kDecision);
    certificate.line(decisionOf(student));
    certificate.line(labelled("Chứng chỉ sơ cấp số:", diploma.sohieu));
    certificate.line(labelled("Ngày cấp chứng chỉ sơ cấp:", diploma.NgayCap.toString("dd/MM/yyyy")));
    kit::addText(certificate, printed_, {.width = width / 2, .font = {.size = 9, .italic = true}});

    Form remarks(width / 2 - 240, 260);
    remarks.line("Tóm tắt nhận xét");
    remarks.writingLines(2);
    remarks.signatures({{}, {"Người tổng hợp", "(Ký, ghi rõ họ tên)"}});

    kit::Block block;
    kit::place(block, std::move(certificate), 0, 180);
    kit::place(block, std::move(remarks), width / 2 + 240, 180);
    return block;
  }

  const QString printed_ = "Ngày in: " + sys::now().toString("dd/MM/yyyy HH:mm:ss");
};

const bool built = gReport().InlyLich.isMadeBy([](QString VstrCode) {
  rptLL_M1 college;
  rptLL_SoCap elementary;
  return kit::printStudents(VstrCode, [&](const QString& code) -> kit::StudentPaper& {
    if (levelOf(code) == Level::Elementary || learnsTrade(code)) return elementary;
    return college;
  });
});

}  // namespace
}  // namespace books
