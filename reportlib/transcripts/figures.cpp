#include "reportlib/transcripts/figures.h"

#include "reportlib/core/kit/marktexts.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/regulation22.h"
#include "system/numberformat.h"

using namespace grades;
using kit::markText;

namespace results {
namespace {

Figure graduated(const Case& one, double mark, int code, const QString& format = "0.0") {
  return {markText(mark, format), rankName(one.marks, code, true)};
}

int disciplineLevel(const Case& one) { return GetKyLuat(one.marks, one.period, true).level; }

/// The period's average beside the rank of its code.
Figure studied(const Case& one, double average, int code) {
  if (isOpen(one.marks, one.period)) return {};
  return {averageText(one.marks, one.period, average), rankName(one.marks, code)};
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

QString rankName(const StudentMarks& marks, int code, bool graduation) {
  return TenXepLoaiHocLuc(marks.major().academic, code, graduation).name;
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
  if (one.mode() != 2) return byTermRule(one);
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

std::optional<double> graduationMark(const Case& one, double average) {
  const std::optional<double> result = kit::graduationResult(one.marks);
  if (!result || !one.student.showsGraduation || isOpen(one.marks, Period::all())) return {};
  return sys::roundHalfUp((sys::roundHalfUp(*result, 1) + average) / 2, 1);
}

Figure graduationByTermRule(const Case& one, std::optional<double> mark) {
  if (!mark) return {};
  return graduated(one, *mark,
                   XepLoaiTotNghiep(one.marks, *mark, TinhDiemTBToanKhoa(one.marks).failedCredits).code);
}

Figure graduationByStudyMode(const Case& one, std::optional<double> mark) {
  if (!mark || one.mode() != 2) return graduationByTermRule(one, mark);
  return graduated(one, *mark, XepLoaiTotNghiepTN(one.marks, *mark));
}

Figure graduationByRegulation22(const Case& one) {
  const TongHop22 totals = TinhDiemTBToanKhoa22(one.marks);
  const std::optional<double> mark = graduationMark(one, totals.finalAverage());
  if (!mark || totals.SoTC <= 0) return {markText(mark), {}};
  const double owed = totals.SoNo + TongTinChiNo(one.marks);
  return graduated(
      one, *mark,
      KiemTraThiLaiTN(one.marks, *mark, totals.retakeRatio(), disciplineLevel(one), true, owed).code);
}

bool hasExam(const Case& one) {
  return one.student.showsGraduation && kit::isExamined(one.marks) && !isOpen(one.marks, Period::all());
}

Figure tradeGraduation(const Case& one, bool strict) {
  if (!hasExam(one)) return {};
  const GraduationAverage average = TinhDiemTBToanKhoaTN(one.marks);
  const Classification rank =
      XepLoaiTN(one.marks, average.value, average.failed, strict || average.failed > 0, average.failed);
  Figure figure = graduated(one, average.value, rank.code);
  figure.reason = rank.note;
  return figure;
}

Figure collegeGraduation(const Case& one, const QString& format) {
  if (!hasExam(one)) return {};
  const Average average = TinhDiemTBToanKhoa(one.marks, Period::all(), true);
  return graduated(one, average.value,
                   XepLoaiHocLuc(one.marks, average.value, true, average.failedCredits).code, format);
}

Figure orCourseAverage(const Case& one, const Figure& graduation) {
  if (!one.student.showsGraduation || hasExam(one)) return graduation;
  return {averageText(one), {}};
}

}  // namespace results
