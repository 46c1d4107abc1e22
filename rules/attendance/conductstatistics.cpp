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

}  // namespace

QMap<QString, QList<ConductCount>> countConduct(const ClassChoice& choice, const grades::Period& period) {
  QStringList students = codesOf(listStudents("1", ofLevelAndMode(choice) && ofCohorts(choice)));
  QMap<QString, ConductCount> classes;
  for (const QString& student : std::as_const(students)) ++classes[student.left(kClassCode)].students;
  for (const grades::StudentMarks& student : loadConductBook(students)) {
    const std::optional<int> mark = grades::GetDiemRenLuyen(student, period);
    const int discipline = grades::GetKyLuat(student, period, true).level;
    const QString rank = grades::XepLoaiRenLuyen(student, mark, discipline).item;
    if (!rank.isEmpty()) ++classes[student.code.left(kClassCode)].ranks[rank];
  }
  QMap<QString, QList<ConductCount>> cohorts;
  for (auto [code, count] : classes.asKeyValueRange()) {
    count.classCode = code;
    count.name = GetLopHPInfo(code);
    cohorts[cohortOf(code)] += count;
  }
  return cohorts;
}

}  // namespace attendance
