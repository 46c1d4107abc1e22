#include "reportlib/transcripts/figures.h"

#include "reportlib/core/kit/marktexts.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/studystatus.h"
#include "rules/transcripts/figures.h"

using namespace grades;
using kit::markText;

namespace results {

Figure conductOf(const StudentMarks& marks, Period period) {
  const std::optional<int> mark = GetDiemRenLuyen(marks, period);
  return {markText(mark, {}), XepLoaiRenLuyen(marks, mark, GetKyLuat(marks, period, true).level).name};
}

kit::SummaryLine conductLine(const Case& one) {
  if (!one.request.InRL) return {};
  const Figure conduct = conductOf(one.marks, one.period);
  return {"- Điểm rèn luyện", conduct.mark, "- Xếp loại rèn luyện", conduct.rank};
}

QString rankName(const StudentMarks& marks, Rank rank) {
  return TenXepLoaiHocLuc(marks.major().academic, rank).name;
}

QString averageText(const StudentMarks& marks, Period period, std::optional<double> average) {
  return isOpen(marks, period) ? QString() : markText(average, GetDiemFormat(marks.regulation()));
}

Figure periodFigure(const StudentMarks& marks, Period period) {
  const PeriodResult result = resultOf(marks, period);
  return {markText(result.average, GetDiemFormat(marks.regulation())), result.rank.name, result.reason};
}

QString yearStatus(const StudentMarks& marks, int year, bool marked) {
  const transcripts::Decided decided = transcripts::decidedOf(marks, {.period = Period::year(year)});
  return decided.result ? *decided.result : marked ? statusAfterYear(marks, year) : QString();
}

QString stoppedAfter(const StudentMarks& marks, int year) {
  const QString decided = yearStatus(marks, year, false);
  return transcripts::outcomeOf(decided, marks.options()) == transcripts::Outcome::Continues ? QString()
                                                                                             : decided;
}

QString admissionText(const StudentMarks& marks) {
  const QString result = transcripts::figuresOf(marks, {.goal = transcripts::Goal::Admission}).result;
  if (result.isEmpty()) return {};
  return transcripts::outcomeOf(result, marks.options()) == transcripts::Outcome::Admitted
             ? "Đủ điều kiện dự thi"
             : "Không đủ điều kiện dự thi";
}

Figure graduationFigure(const kit::Student& student) {
  if (!student.showsResult) return {};
  const GraduationResult result = graduationOf(student.marks);
  if (result.rank.name.isEmpty()) return {};
  return {markText(result.mark, result.format), result.rank.name, result.reason,
          GetXepLoaiEnglish(result.code)};
}

bool certifiesCompletion(const kit::Student& student) {
  return student.showsResult && hasGraduated(student.marks);
}

Figure orCourseAverage(const kit::Student& student) {
  const Figure graduation = graduationFigure(student);
  if (!graduation.mark.isEmpty() || !student.showsResult) return graduation;
  return {periodFigure(student.marks, Period::all()).mark, {}};
}

}  // namespace results
