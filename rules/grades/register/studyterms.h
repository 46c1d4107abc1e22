#pragma once
#include "rules/common/codes.h"
#include "rules/common/lookups/runningyear.h"

// When a course unit is studied with a class or in a study group: school year and term, "20251". Whoever
// comes to a place of a later term studies it there anew.

namespace grades {

/// By the training plan that the group was made for; of one that was made by hand the year alone.
inline QString termOfGroup(const QString& group, const QString& plan) {
  return plan.size() >= kYearAndTerm ? plan.left(kYearAndTerm) : "20" + group.mid(kCourseUnitCode, 2);
}

/// By the unit's term in the class's study plan; empty for none.
inline QString termOfClass(const QString& classCode, int term) {
  if (term <= 0) return {};
  const SchoolTerm when = GetNamHocTuHocKy(term, classCode);
  return when.year + QString::number(when.term);
}

/// As far as both tell it.
inline bool isBefore(const QString& term, const QString& other) {
  const qsizetype known = std::min(term.size(), other.size());
  return term.left(known) < other.left(known);
}

/// For statements that call the members of study groups "m": in which term his class takes the unit, and the
/// first day on which he was absent in the group.
inline constexpr char kClassTermAndFirstMissed[] =
    "(select max(lanhb) from udeHocBong p where p.Malop = left(m.mahs, 10) and p.mahp = left(m.malopHP, 7)), "
    "(select min(ngay) from udeDiemdanh d where d.mahs = m.mahs and d.mahp = m.malopHP and SoTietVang > 0)";
/// Made by hand from January on, a group has the number of the next school year's. That day tells whether it
/// is of his class's term all the same.
inline bool isOfClassTerm(const QString& student, const QString& group, const QString& plan, int term,
                          QDate firstMissed) {
  return plan.size() < kYearAndTerm && firstMissed.isValid() && firstMissed < dayAfterTerm(term, student) &&
         isBefore(termOfClass(student, term), termOfGroup(group, plan));
}

}  // namespace grades
