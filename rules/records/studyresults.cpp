#include "rules/records/studyresults.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/session.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/markdeletion.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/graduation.h"
#include "rules/grades/standing/regulation22.h"
#include "rules/records/access.h"
#include "system/numberformat.h"

namespace records {
namespace {

using grades::Period;

double rounded(double value, const QString& format) {
  return sys::roundHalfUp(value, int(format.section('.', 1).size()));
}

StudyResults::Unit unitOf(const grades::StudentMarks& student, const grades::Course& course) {
  constexpr int kComponentKey = 5;  // an added test has its caption before it
  StudyResults::Unit unit{course.code, course.name, course.shortName, course.credits,
                          student.major().substitutes.contains(course.code)};
  for (const grades::MarkRow& row : student.marks(course.code))
    if (const QString key = row.component.right(kComponentKey).toUpper();
        row.value && !unit.marks.contains(key))
      unit.marks.insert(key, *row.value);
  return unit;
}

void readGraduation(const grades::StudentMarks& student, StudyResults& results) {
  double sum = 0, weights = 0;
  for (const sql::Row row :
       db().query("select MaDiem, tendiem, VietTat, heso from udeNganhdiem where manganh = ? order by stt",
                  {student.code.left(kMajorCode)})) {
    const grades::GraduationMark mark = grades::GetDiemThiTN(student, row.text("MaDiem"));
    const double weight = row.number("heso");
    results.graduation.append(
        {row.text("MaDiem"), row.text("tendiem"), row.text("VietTat"), weight, mark.value, mark.retaken});
    sum += mark.number() * weight;
    weights += weight;
  }
  if (weights > 0) results.graduationAverage = rounded(sum / weights, results.format);
}

/// The mark that classifies the graduate, and the classification's code.
std::pair<double, int> classify(const grades::StudentMarks& student, const StudyResults& results) {
  const auto mean = [&](double one, double other) { return rounded((one + other) / 2, results.format); };
  switch (student.regulation().number) {
    case 1:
    case 5: {
      const grades::Average all = grades::TinhDiemTBToanKhoa(student, Period::all(), true);
      const double mark = rounded(all.value, results.format);
      return {mark, grades::XepLoaiHocLuc(student, mark, true, all.failedCredits).code};
    }
    case 2:
    case 4:
    case 6: {
      const grades::Average course = grades::TinhDiemTBToanKhoa(student);
      const double mark = mean(results.graduationAverage, rounded(course.value, results.format));
      return {mark, student.regulation().number == 4
                        ? grades::XepLoaiTotNghiepTN(student, mark)
                        : grades::XepLoaiTotNghiep(student, mark, course.failedCredits).code};
    }
    case 3: {
      const grades::GraduationAverage all = grades::TinhDiemTBToanKhoaTN(student);
      return {all.value, grades::XepLoaiTN(student, all.value, all.failed).code};
    }
    case kRegulation22: {
      const grades::TongHop22 all = grades::TinhDiemTBToanKhoa22(student);
      const double exam = rounded(grades::GetDiemTN(student).number(), "0.0");
      if (all.SoTC <= 0) return {mean(exam, 0), 0};
      const double mark = mean(exam, all.DiemCuoi / all.SoTC);
      const int discipline = grades::GetKyLuat(student, Period::all(), false).level;
      return {mark, grades::KiemTraThiLaiTN(student, mark, all.retakeRatio(), discipline, true,
                                            all.SoNo + grades::TongTinChiNo(student))
                        .code};
    }
    default:
      return {0, 0};
  }
}

}  // namespace

StudyResults studyResultsOf(const QString& code) {
  StudyResults results;
  results.format = grades::GetDiemFormat(code);
  if (isApplicant(code)) return results;
  const grades::MarkBook book = grades::loadMarks({code});
  const grades::StudentMarks* student = book.find(code);
  if (!student) return results;
  for (int term = 1; term <= GetSoHocKyNganh(code); ++term) {
    StudyResults::Term& shown = results.terms.emplaceBack();
    for (const grades::PlannedUnit& planned : student->rules->plan)
      if (planned.term == term) shown.units += unitOf(*student, planned.course);
    shown.conduct = grades::GetDiemRenLuyenHK(*student, term);
    shown.average = grades::TinhDiemTBHocKy(*student, term).value;
  }
  results.conduct = grades::GetDiemRenLuyenHK(*student, 0);
  results.average = grades::TinhDiemTBToanKhoa(*student).value;
  readGraduation(*student, results);
  const auto [mark, rank] = classify(*student, results);
  results.classifyingMark = mark;
  results.classification = grades::TenXepLoaiHocLuc(student->major().academic, rank, true).name;
  if (grades::isOpen(*student, Period::all())) results.classification.clear();
  return results;
}

void HuyKetQua(const QString& student, const QStringList& units) {
  requireRecord(student, Right::Edit | Right::Delete);
  sql::Transaction transaction(db());
  holdStudents({student});
  for (const QString& unit : units) {
    grades::requireDeletableMarks(unit, student);
    DeleteSVChildren(student, unit);
  }
  transaction.commit();
}

}  // namespace records
