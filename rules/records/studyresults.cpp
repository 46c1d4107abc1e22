#include "rules/records/studyresults.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/session.h"
#include "rules/grades/entry/markdeletion.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/graduation.h"
#include "rules/records/access.h"

namespace records {
namespace {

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

/// In the order that the major gave them.
QList<StudyResults::Component> componentsOf(const grades::StudentMarks& student) {
  QList<StudyResults::Component> components;
  for (const sql::Row row : db().query(
           "select MaDiem, tendiem, VietTat, heso from udeNganhdiem where manganh = ? order by stt, ID",
           {student.code.left(kMajorCode)})) {
    const grades::GraduationMark mark = grades::GetDiemThiTN(student, row.text("MaDiem"));
    components.append({row.text("MaDiem"), row.text("tendiem"), row.text("VietTat"), row.number("heso"),
                       mark.value, mark.retaken});
  }
  return components;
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
    shown.average = grades::averageWhenOver(*student, grades::Period::term(term));
  }
  results.conduct = grades::GetDiemRenLuyenHK(*student, 0);
  results.average = grades::averageWhenOver(*student, grades::Period::all());
  results.components = componentsOf(*student);
  results.graduation = grades::graduationOf(*student);
  return results;
}

void HuyKetQua(const QString& student, const QStringList& units) {
  sql::Transaction transaction(db());
  requireRecord(student, Right::Edit | Right::Delete);
  holdStudents({student});
  for (const QString& unit : units) {
    grades::requireDeletableMarks(unit, student);
    DeleteSVChildren(student, unit);
  }
  transaction.commit();
}

}  // namespace records
