// The transcripts of trade courses: their first model and model 5.

#include "reportlib/core/lines.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/models.h"
#include "reportlib/transcripts/unitrows.h"
#include "reportlib/transcripts/wording.h"
#include "rules/common/cachedtable.h"

using namespace grades;
using kit::SummaryLine;

namespace results {
namespace {

kit::Particulars particulars(const kit::Student& student, const QString& trade, bool withMode) {
  return {
      {fullName(student), {"Giới tính", student.sex}},
      {{"Ngày sinh", student.born}, {"Nơi sinh", student.birthplace}},
      {{trade, student.major}, {"Trình độ", student.level}},
      {{"Lớp", student.className},
       withMode ? kit::Particular{"Hình thức", student.mode} : kit::Particular{"Khóa học", student.years}}};
}

QList<kit::Column> columns(const Case& one, std::array<int, 5> widths, const QString& name,
                           const QString& credits) {
  QList<kit::Column> all = unitColumns(one, widths, name, credits);
  all[1].caption = "Học kỳ";
  all[4].caption = "Điểm tổng kết";
  return all;
}

/// Elementary courses of the old regulation tell the course's average beside the graduation mark.
bool isOldElementary(const Case& one) { return one.level() == Level::Elementary && !one.isNewRegulation(); }

/// The first study's mark stands in while the re-study has none.
QString moduleMark(const Case& one, const QString& unit) {
  const Mark firstStudy = GetDiemMon(one.marks, unit, MarkKind::Final, true);
  const bool waiting =
      !CoMienThi(one.marks, unit) && GetDiemMon(one.marks, unit, MarkKind::Final).number() == 0;
  return waiting && firstStudy.value ? firstStudy.text() : kit::finalMarkText(one.marks, unit);
}

kit::Rows sheetExam(const Case& one, qsizetype units) {
  const Subjects subjects = graduationSubjects(one);
  const bool headed = one.level() != Level::Elementary;
  kit::Rows rows = examRows(one, subjects, units, {.mean = headed && !one.request.koinTongTN});
  if (rows.isEmpty()) return rows;
  if (one.request.Incaclanthitn) {  // the first sitting takes the place of the weight
    rows[0].cells = {{kExamHeading, 3}, "Lần 1", "Lần 2"};
    for (qsizetype i = 0; i < subjects.size(); ++i)
      rows[i + 1].cells = rows[i + 1].cells.first(3) + sittingCells(one, subjects[i]);
  }
  if (!headed) rows.removeFirst();
  return rows;
}

kit::Summary sheetSummary(const Case& one) {
  if (!one.isWholeCourse()) {
    const Figure average = periodFigure(one);
    return {conductLine(one), {"- Điểm trung bình các môn học", average.mark, "- Xếp loại", average.rank}};
  }
  if (isOldElementary(one)) {
    const Figure graduation = graduationFigure(one.student);
    return {
        conductLine(one),
        {"- Điểm trung bình chung toàn khóa", periodFigure(one).mark},
        {"- Điểm đánh giá xếp loại tốt nghiệp", graduation.mark, "- Xếp loại tốt nghiệp", graduation.rank}};
  }
  const Figure course = orCourseAverage(one.student);
  return {conductLine(one), {"- Điểm tổng kết khóa học", course.mark, "- Xếp loại tốt nghiệp", course.rank}};
}

Transcript sheet(const Case& one) {
  const RegulationLabels labels = GetNhanDonViHocTrinh(one.marks.regulation());
  const bool isNew = one.isNewRegulation();
  const kit::Rows units =
      unitRows(unitsOf(one), [&](const QString& unit) { return Cells{moduleMark(one, unit)}; });
  return {
      .decision = one.isWholeCourse() ? onLines(one.notes.decision) : QString(),
      .particulars =
          particulars(one.student, isNew ? labels.major : "Nghề đào tạo", one.request.thaykhoahinhthuc),
      .columns = columns(one, {360, 450, 3375, 540, 585}, "Môn học/Mô-đun", isNew ? labels.credits : "Hệ số"),
      .units = units,
      .last = sheetExam(one, units.size()),
      .summary = sheetSummary(one)};
}

/// In the order that the major gave them.
Subjects orderedSubjects(const Case& one) {
  static CachedTable<QStringList> orders(
      "udeNganhDiem", "manganh", "select manganh, MaDiem from udeNganhDiem order by stt, MaDiem",
      [](QStringList& codes, const sql::Row& row) { codes << row.text("MaDiem").trimmed(); });
  const QStringList order = orders[one.marks.major().major];
  Subjects subjects = graduationSubjects(one);
  std::ranges::stable_sort(subjects, {},
                           [&](const GraduationComponent& subject) { return order.indexOf(subject.code); });
  return subjects;
}

/// Three subjects belong to the trade; any further ones are general education.
kit::Summary model5Exam(const Case& one) {
  constexpr int kOfTrade = 3;
  const Subjects subjects = orderedSubjects(one);
  if (subjects.isEmpty()) return {};
  kit::Summary lines{{.caption = "THI TỐT NGHIỆP", .look = SummaryLine::Heading}};
  QStringList general;
  for (const GraduationComponent& subject : subjects) {
    const QString mark = kit::graduationMarkText(one.marks, subject);
    if (lines.size() <= kOfTrade)
      lines.append({"- " + subject.name, mark});
    else
      general << "- " + subject.name + ": " + mark;
  }
  if (!general.isEmpty())
    lines.append({{.caption = "- Điểm thi các môn văn hoá phổ thông:", .look = SummaryLine::Text},
                  {.caption = "     " + general.join("       "), .look = SummaryLine::Text}});
  return lines;
}

kit::Summary model5Summary(const Case& one) {
  if (!one.isWholeCourse()) {
    const Figure average = periodFigure(one);
    return {{"- Điểm trung bình chung học tập", average.mark}, {"- Xếp loại học tập", average.rank}};
  }
  const Figure graduation = graduationFigure(one.student), conduct = conductOf(one.marks, one.period);
  return model5Exam(one) +
         kit::Summary{
             {.caption = "XẾP LOẠI TỐT NGHIỆP", .look = SummaryLine::Heading},
             {isOldElementary(one) ? "- Điểm trung bình chung toàn khoá" : "", periodFigure(one).mark},
             {"- Điểm đánh giá xếp loại tốt nghiệp", graduation.mark},
             {"- Xếp loại tốt nghiệp", graduation.rank},
             {.caption = graduation.reason.isEmpty() ? "" : u'(' + graduation.reason + u')',
              .look = SummaryLine::Text},
             {"- Kết quả rèn luyện:                   - Điểm", conduct.mark, "- Xếp loại", conduct.rank},
             {.caption = onLines(one.notes.decision), .look = SummaryLine::Note}};
}

Transcript model5(const Case& one) {
  const RegulationLabels labels = GetNhanDonViHocTrinh(one.marks.regulation());
  return {.particulars = particulars(one.student, labels.major, false),
          .columns = columns(one, {360, 450, 3105, 600, 570}, labels.unit, labels.credits),
          .units = finalMarkRows(one, unitsOf(one)),
          .summary = model5Summary(one)};
}

}  // namespace

const Model rptKetQuaSCNghe{.InKetQua1SV = sheet,
                            .suffix = "",
                            .left = 600,
                            .bottom = 200,
                            .width = 10800,
                            .titleTop = 1125,
                            .particularsTop = 2070,
                            .particulars = {{135, 1440}, {7155, 8370}},
                            .colon = kit::Colon::AfterCaption,
                            .tableLeft = 45,
                            .secondLeft = 5490,
                            .headingHeight = 765,
                            .sizesAllCells = true,
                            .background = {225, 3465, 10530, 8145},
                            .firstFigure = {720, 4680},
                            .secondFigure = {5670, 8055},
                            .namesAt = 1380};

const Model rptKetQuaNghe{.InKetQua1SV = model5,
                          .suffix = "M5",
                          .bottom = 100,
                          .titleTop = 990,
                          .subtitled = true,
                          .particularsTop = 1710,
                          .particulars = {{315, 1620}, {6660, 7695}},
                          .colon = kit::Colon::AfterCaption,
                          .tableLeft = 135,
                          .secondLeft = 5355,
                          .headingHeight = 720,
                          .background = {90, 3240, 10215, 8415},
                          .firstFigure = {2295, 6390},
                          .secondFigure = {7200, 8500},
                          .signatures = Signed::BySetting};

}  // namespace results
