#include "reportlib/transcripts/figures.h"

#include "reportlib/core/kit/marktexts.h"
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

}  // namespace

Figure conductOf(const StudentMarks& marks, Period period) {
  const int mark = GetDiemRenLuyen(marks, period);
  if (mark == 0) return {};  // not assessed yet, which is no bad conduct
  return {QString::number(mark), XepLoaiRenLuyen(marks, mark, GetKyLuat(marks, period, true).level).name};
}

kit::SummaryLine conductLine(const Case& one) {
  if (!one.request.InRL) return {};
  const Figure conduct = conductOf(one.marks, one.period);
  return {"- Điểm rèn luyện", conduct.mark, "- Xếp loại rèn luyện", conduct.rank};
}

QString rankName(const StudentMarks& marks, int code, bool graduation) {
  return TenXepLoaiHocLuc(marks.major().academic, code, graduation).name;
}

double averageOf(const Case& one) {
  return sys::roundHalfUp(TinhDiemTBToanKhoa(one.marks, one.period).value, 1);
}

Figure byTermRule(const Case& one) {
  const double average = averageOf(one);
  return {markText(average), rankName(one.marks, XepLoaiHocLucKy(one.marks, average, one.period).code)};
}

Figure byStudyMode(const Case& one) {
  if (one.mode() != 2) return byTermRule(one);
  const double average = averageOf(one);
  return {markText(average), rankName(one.marks, XepLoaiNamHoc(one.marks, average, one.period).code)};
}

Figure byBands(const Case& one) {
  const double average = averageOf(one);
  return {markText(average), rankName(one.marks, XepLoaiTN(one.marks, average).code)};
}

Figure byRegulation22(const Case& one) {
  const TongHop22 totals = TinhDiemTBToanKhoa22(one.marks, one.period);
  const int code =
      KiemTraThiLaiTN(one.marks, totals.finalAverage(), totals.retakeRatio(), disciplineLevel(one)).code;
  return {markText(totals.finalAverage()), totals.SoTC > 0 ? rankName(one.marks, code) : QString()};
}

Figure byCollegeRule(const Case& one, const QString& format) {
  const double average = TinhDiemTBToanKhoa(one.marks, one.period).value;
  return {markText(average, format), rankName(one.marks, XepLoaiHocLuc(one.marks, average).code)};
}

std::optional<double> graduationMark(const Case& one, double average) {
  const std::optional<double> result = kit::graduationResult(one.marks);
  if (!result || !one.student.showsGraduation) return {};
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

bool hasExam(const Case& one) { return one.student.showsGraduation && kit::isExamined(one.marks); }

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

Figure orCourseAverage(const Case& one, const Figure& graduation, const QString& format) {
  if (!one.student.showsGraduation || hasExam(one)) return graduation;
  return {markText(TinhDiemTBToanKhoa(one.marks).value, format), {}};
}

}  // namespace results
