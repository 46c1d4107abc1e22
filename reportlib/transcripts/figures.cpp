#include "reportlib/transcripts/figures.h"

#include "reportlib/core/kit/marktexts.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/regulation22.h"
#include "system/numberformat.h"

using namespace grades;
using kit::markText;

namespace results {
namespace {

int disciplineLevel(const Case& one) { return GetKyLuat(one.marks, one.period, true).level; }

/// The period's average beside its rank.
Figure studied(const Case& one, double average, Rank rank) {
  if (isOpen(one.marks, one.period)) return {};
  return {averageText(one.marks, one.period, average), rankName(one.marks, rank)};
}

}  // namespace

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

double averageOf(const Case& one) { return TinhDiemTBToanKhoa(one.marks, one.period).value; }

QString averageText(const StudentMarks& marks, Period period, double average) {
  return isOpen(marks, period) ? QString() : markText(average, GetDiemFormat(marks.regulation()));
}

Figure byTermRule(const Case& one) {
  const double average = averageOf(one);
  return studied(one, average, XepLoaiHocLucKy(one.marks, average, one.period).code);
}

Figure byStudyMode(const Case& one) {
  if (one.mode() != StudyMode::BesideWork) return byTermRule(one);
  const double average = averageOf(one);
  return studied(one, average, XepLoaiNamHoc(one.marks, average, one.period).code);
}

Figure byBands(const Case& one) {
  const double average = averageOf(one);
  return studied(one, average, plainCode(average));
}

Figure byRegulation22(const Case& one) {
  const TongHop22 totals = TinhDiemTBToanKhoa22(one.marks, one.period);
  const double average = totals.finalAverage();
  Figure figure = studied(
      one, average, KiemTraThiLaiTN(one.marks, average, totals.retakeRatio(), disciplineLevel(one)).code);
  if (totals.SoTC <= 0) figure.rank.clear();
  return figure;
}

Figure byCollegeRule(const Case& one) {
  const double average = averageOf(one);
  return studied(one, average, XepLoaiHocLuc(one.marks, average).code);
}

Figure graduationFigure(const kit::Student& student) {
  if (!student.showsGraduation || isOpen(student.marks, Period::all())) return {};
  const GraduationResult result = graduationOf(student.marks);
  return {markText(result.mark, result.format), result.rank.name, result.reason,
          GetXepLoaiEnglish(result.code)};
}

Figure orCourseAverage(const kit::Student& student) {
  const Figure graduation = graduationFigure(student);
  if (!graduation.mark.isEmpty() || !student.showsGraduation) return graduation;
  return {averageText(student.marks, Period::all(), TinhDiemTBToanKhoa(student.marks).value), {}};
}

}  // namespace results
