#include "rules/attendance/conductstatistics.h"

#include "rules/attendance/conductmarks.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/grades/entry/markentry.h"
#include "system/clock.h"

namespace attendance {
namespace {

/// The last two digits of the classes' codes, as a pattern.
QString levelAndMode(const ClassChoice& choice) {
  const auto digit = [](int number) { return number ? QString::number(number) : QString('_'); };
  return digit(choice.level) + digit(choice.mode);
}

Condition ofLevelAndMode(const ClassChoice& choice) {
  return {"udeHoSoSV.mahs like ?", {"1_______" + levelAndMode(choice) + '%'}};
}

Condition ofCohorts(const ClassChoice& choice) {
  const QString cohort = "substring(udeHoSoSV.mahs, 6, 2)";
  if (!choice.cohort.isEmpty()) return {cohort + " = ?", {choice.cohort}};
  const QString first = grades::GetKhoaDauDangHoc(levelAndMode(choice));
  return {cohort + " between ? and ?", {first, sys::today().toString("yy")}};
}

std::optional<double> markOf(const grades::StudentMarks& student, const grades::Period& period) {
  if (period.isWholeCourse()) return grades::GetDiemRenLuyenKhoa(student);
  if (!period.isYear()) return termScore(student, period.number());
  if (!yearScore(student, period.number())) return {};
  return grades::GetDiemRenLuyenNam(student, period.number());
}

}  // namespace

QMap<QString, QList<ConductCount>> countConduct(const ClassChoice& choice, const grades::Period& period) {
  QStringList students = codesOf(listStudents("1", ofLevelAndMode(choice) && ofCohorts(choice)));
  QMap<QString, ConductCount> classes;
  for (const QString& student : std::as_const(students)) ++classes[student.left(kClassCode)].students;
  for (const grades::StudentMarks& student : loadConductBook(students)) {
    const grades::Scale& ranks =
        student.regulation().isNew ? student.major().conductNew : student.major().conduct;
    if (const std::optional<double> mark = markOf(student, period))
      if (const Category* rank = grades::itemAt(ranks, *mark))
        ++classes[student.code.left(kClassCode)].ranks[rank->code];
  }
  QMap<QString, QList<ConductCount>> cohorts;
  for (auto [code, count] : classes.asKeyValueRange()) {
    count.classCode = code;
    count.name = GetLopHPInfo(code);
    cohorts[code.mid(kMajorCode, 2)] += count;
  }
  return cohorts;
}

}  // namespace attendance
