#include "rules/common/persons/listedstudents.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/recordfilters.h"
#include "sql/columntexts.h"

namespace {

Condition beginningWith(const QString& code) { return {"udeHoSoSV.mahs like ?", {code + '%'}}; }

QList<ListedStudent> read(const Condition& where) {
  QList<ListedStudent> students;
  for (const sql::Row row :
       db().query("select mahs, masv, Hoten, ngaySinh, noiSinh, btvh, luu, lydoluu from udeHoSoSV where " +
                      where.sql + " order by left(mahs, 10), stt, mahs",
                  where.values)) {
    students.append({row.text("mahs").trimmed(), row.text("Hoten"), GetMaSVFromRs(row), row.text("ngaySinh"),
                     row.text("noiSinh"), row.flag("btvh"), row.flag("luu"), row.text("lydoluu")});
  }
  return students;
}

}  // namespace

QList<ListedStudent> listStudents(const QString& code, const Condition& narrowed) {
  return read(listedIn(code, narrowed));
}

Condition listedIn(const QString& code, const Condition& narrowed, bool withCancelled) {
  if (!isGroup(code)) return BuildHoSoFilter(code) && beginningWith(code.trimmed()) && narrowed;
  const QString members = withCancelled ? "malopHP = ?" : "malopHP = ? and isnull(Huy, 0) = 0";
  return BuildHoSoFilter(code) && narrowed &&
         Condition{"udeHoSoSV.mahs in (select mahs from udeLopHocPhanCT where " + members + ')',
                   {code.trimmed()}};
}

QScopedValueRollback<QStringList> keepCohort(const QStringList& classes) {
  const QStringList& chosen = gListChoice.classes;
  const bool isSame = std::ranges::any_of(classes, [&](const QString& one) { return chosen.contains(one); });
  return QScopedValueRollback(gListChoice.classes, isSame ? chosen : classes);
}

QList<ListedStudent> listStudentsOfClasses(const QStringList& classes, const Condition& narrowed) {
  QList<Condition> inClass;
  for (const QString& code : classes) inClass += beginningWith(code.trimmed());
  ListChoice lists = gListChoice;
  if (std::ranges::none_of(classes, [](const QString& code) { return kindOf(code) == CodeKind::Major; }))
    lists.cohorts.clear();
  return read(BuildHoSoFilter({}, lists) && anyOf(inClass) && narrowed);
}

QSet<QString> whoCancelled(const QString& group) {
  // Old databases may have somebody twice in a group.
  const QStringList students =
      sql::codesIn(db().query("select mahs from udeLopHocPhanCT where malopHP = ? group by mahs "
                              "having sum(case when Huy = 1 then 0 else 1 end) = 0",
                              {group}));
  return {students.begin(), students.end()};
}

QStringList codesOf(const QList<ListedStudent>& students) {
  QStringList codes;
  for (const ListedStudent& student : students)
    if (!student.code.isEmpty()) codes += student.code;
  return codes;
}
