#include "reportlib/transcripts/figures.h"

#include "reportlib/core/kit/marktexts.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/regulation22.h"
#include "system/numberformat.h"

using namespace grades;
using kit::markText;

namespace results {
namespace {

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

QString rankName(const StudentMarks& marks, int code) {
  return TenXepLoaiHocLuc(marks.major().academic, code).name;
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

Figure graduationFigure(const kit::Student& student) {
  if (!student.showsGraduation) return {};
  const GraduationResult result = graduationOf(student.marks);
  return {markText(result.mark, result.format), result.rank.name, result.reason,
          GetXepLoaiEnglish(result.code)};
}

Figure orCourseAverage(const kit::Student& student, const QString& format) {
  const Figure graduation = graduationFigure(student);
  if (!graduation.mark.isEmpty() || !student.showsGraduation) return graduation;
  return {markText(TinhDiemTBToanKhoa(student.marks).value, format), {}};
}

}  // namespace results
