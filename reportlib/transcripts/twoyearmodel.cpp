// Model 6: the transcript of a course of two years, each with its own table and results.

#include "reportlib/core/lines.h"
#include "reportlib/transcripts/figures.h"
#include "reportlib/transcripts/models.h"
#include "reportlib/transcripts/unitrows.h"
#include "reportlib/transcripts/wording.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/results/periodresult.h"
#include "rules/transcripts/figures.h"

using namespace grades;
using kit::markText;
using kit::SummaryLine;

namespace results {
namespace {

QString yearName(int year) { return year == 1 ? "Năm thứ nhất" : "Năm thứ hai"; }

kit::Side yearTable(const Case& one, int year) {
  kit::Rows rows = unitRows(unitsOf(one.marks, Period::year(year)), [&](const QString& unit) {
    Attempts attempts = attemptsOf(one.marks, unit, true);
    // A first study that was better than the re-study stands for it.
    if (attempts.final && isRestudied(one.marks, unit))
      attempts.final = std::max(attempts.final, attempts.first);
    return attemptCells(one, unit, attempts);
  });
  for (kit::Row& row : rows) row.cells.removeAt(1);  // the term

  const Period period = Period::year(year);
  rows.append({{{"TBC " + yearName(year), 2},
                weightText(sumsOf(one.marks, period).credits),
                averageText(one.marks, period, averageOf(one.marks, period, Attempt::First)),
                periodFigure(one.marks, period).mark},
               kit::Row::Total});
  return {yearName(year) + " (" + one.student.schoolYear(year) + u')', rows};
}

struct YearResults {
  QString rank, conduct, reward, discipline, standing;
};

/// The second year leads to the exam, unless the office has decided that the student doesn't go on.
QString standingAfter(const StudentMarks& marks, int year, bool marked) {
  if (year == 1) {
    const QString status = yearStatus(marks, year, marked);
    const bool goesOn = transcripts::outcomeOf(status, marks.options()) == transcripts::Outcome::Continues;
    return goesOn ? "Tiếp tục học năm thứ hai" : status;
  }
  if (const QString stopped = stoppedAfter(marks, year); !stopped.isEmpty()) return stopped;
  const QString admission = marked ? admissionText(marks) : QString();
  return admission.isEmpty() ? QString() : admission + " tốt nghiệp";
}

/// Without marks, only what the office has decided; a year that isn't over has its conduct and discipline.
YearResults resultsOf(const StudentMarks& marks, int year) {
  const Period period = Period::year(year);
  if (averageOf(marks, period).value_or(0) <= 0) return {.standing = standingAfter(marks, year, false)};
  const transcripts::Figures figures = transcripts::figuresOf(marks, {.period = period});
  YearResults results{.conduct = figures.conductRank, .discipline = figures.discipline.text};
  if (figures.open) return results;
  results.rank = figures.rank.name;
  results.reward =
      figures.honours.reward.isEmpty() && !figures.awaitsConduct ? "Không" : figures.honours.reward;
  results.standing = standingAfter(marks, year, true);
  return results;
}

/// The exam's subjects at the left, the results of the course at the right.
kit::Summary graduationLines(const Case& one) {
  const Figure graduation = graduationFigure(one.student);
  const std::pair<QString, QString> course[] = {{"Điểm trung bình toàn khóa", periodFigure(one).mark},
                                                {"Điểm xếp loại tốt nghiệp", graduation.mark},
                                                {"Xếp loại tốt nghiệp", graduation.rank}};

  kit::Summary lines;
  for (const GraduationComponent& subject : graduationSubjects(one))
    lines.append({subject.name, kit::graduationMarkText(one.marks, subject)});
  const bool listed = !lines.isEmpty();
  if (listed) lines.append({"TBC thi tốt nghiệp", markText(examMean(one.marks))});
  lines.resize(std::max<qsizetype>(lines.size(), std::size(course)));
  for (size_t i = 0; i < std::size(course); ++i)
    std::tie(lines[qsizetype(i)].secondCaption, lines[qsizetype(i)].secondValue) = course[i];
  if (listed) lines.prepend({.caption = "Kết quả thi tốt nghiệp:", .look = SummaryLine::Heading});
  return lines;
}

kit::Summary summary(const Case& one) {
  const YearResults first = resultsOf(one.marks, 1), second = resultsOf(one.marks, 2);
  const auto both = [&](const char* caption, QString YearResults::*text) {
    return SummaryLine{caption, first.*text, caption, second.*text};
  };
  return kit::Summary{
             both("Xếp loại HT", &YearResults::rank),
             both("Rèn luyện", &YearResults::conduct),
             both("Khen thưởng", &YearResults::reward),
             both("Kỷ luật", &YearResults::discipline),
             {"Kết quả xét năm thứ nhất", first.standing, "Kết quả xét năm thứ hai", second.standing}} +
         graduationLines(one) +
         kit::Summary{{.caption = onLines(one.notes.decision), .look = SummaryLine::Note}};
}

Transcript model6(const Case& one) {
  const kit::Student& student = one.student;
  QList<kit::Column> columns = twoMarkColumns(one, {360, 0, 3330, 405, 1035}, "Tên học phần", "ĐV HT");
  columns.removeAt(1);
  columns[3].group = columns[4].group = "Điểm";
  return {.decision =
              ("HIỆU TRƯỞNG " + JoinLines(one.request.tengoitruong).toUpper() + " CHỨNG NHẬN").simplified(),
          .particulars = {{fullName(student), {"Giới tính", student.sex}},
                          {{"Ngày sinh", student.born}, {"Nơi sinh", student.birthplace}},
                          {{"Dân tộc", GetTieuThuc(student.record.text("DanToc"))},
                           {"Hộ khẩu", student.record.text("diaChi")}}},
          .sentence = (certifiesCompletion(student) ? "Đã hoàn thành chương" : "Chương") +
                      QString(" trình đào tạo ngành ") + student.major + " hệ chính quy khóa học " +
                      student.years,
          .columns = columns,
          .years = {yearTable(one, 1), yearTable(one, 2)},
          .summary = one.isWholeCourse() ? summary(one) : kit::Summary()};
}

}  // namespace

const Model rptKetQua_Mau6{.InKetQua1SV = model6,
                           .suffix = "M6",
                           .titleTop = 990,
                           .particularsTop = 1800,
                           .particulars = {{90, 1300}, {5310, 6400}},
                           .colon = kit::Colon::AfterCaption,
                           .shape = Shape::Years,
                           .background = {135, 3240, 10125, 8505},
                           .firstFigure = {200, 2850},
                           .secondFigure = {5420, 8150},
                           .namesAt = 1400};

}  // namespace results
