#include "rules/common/visibility.h"

#include <QDeadlineTimer>
#include <QSet>

#include "rules/common/accountscope.h"
#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/currentuser.h"
#include "rules/common/oneof.h"
#include "rules/common/session.h"
#include "rules/common/teaching.h"
#include "rules/common/texts/texts.h"
#include "sql/columntexts.h"

namespace {

bool seesApplicants(const AccountScope& scope) {
  return !scope.units().isEmpty() || !scope.cohorts().isEmpty();
}

bool seesOwnTeaching(const AccountScope& scope) {
  return scope.isOwnTeaching() || scope.isNone() || seesApplicants(scope);
}

// Both take the teacher's code; the first twice.
const QString kTaughtClasses = QString("select taught.Malop from ") + kTaught +
                               " where taught.MaGV = ? union select Malop from udeLop where MaGV = ? and "
                               "isnull(ketthuc, 0) = 0";
const QString kStudentsOfTaughtGroups = QString(
                                            "select mahs from udeLopHocPhanCT where malopHP in (select "
                                            "taught.Malop from ") +
                                        kTaught + " where taught.MaGV = ?)";

/// Classes, groups and single students that the current user teaches, in small letters.
struct Teaching {
  QSet<QString> classes, students;
};

const Teaching& teaching() {
  static Teaching kept;
  static QString keptFor;
  static QDeadlineTimer age;
  static JudgedMemory judged;
  QString state = gMaHs + ' ' + QString::number(gLookupReadings);
  for (const char* table : {"udeTKB", "udeTKB_GV", "udeLop", "udeLopHocPhan", "udeLopHocPhanCT"})
    state += ' ' + QString::number(db().lastWrite(table));
  if (!judged.mustReadAnew() && state == keptFor && !age.hasExpired()) return kept;
  Teaching read;
  for (const sql::Row row : db().query(kTaughtClasses, {gMaHs, gMaHs}))
    read.classes += lookupKey(row.text(0));
  for (const sql::Row row : db().query(kStudentsOfTaughtGroups, {gMaHs}))
    read.students += lookupKey(row.text(0));
  kept = read;
  keptFor = state;
  age.setRemainingTime(std::chrono::minutes(5));
  return kept;
}

bool teaches(const QString& code) {
  const QString key = lookupKey(code);
  if (isGroup(code)) return teaching().classes.contains(key);
  if (key.size() >= kClassCode)
    return teaching().classes.contains(key.left(kClassCode)) || teaching().students.contains(key);
  return std::ranges::any_of(teaching().classes, [&](const QString& owner) {
    return owner.startsWith(key) && (key.size() < kMajorCode || !isGroup(owner));
  });
}

/// The classes of a study group's members.
QStringList classesIn(const QString& group) {
  static CachedTable<QStringList> classes(
      "udeLopHocPhanCT", "malopHP", "select distinct malopHP, left(mahs, 10) from udeLopHocPhanCT",
      [](QStringList& known, const sql::Row& row) { known += row.text(1); });
  return classes.judged(group);
}

bool recordsLocked(const QString& classCode) {
  static CachedTable<bool> locked("udeLop", "Malop", "select Malop from udeLop where KhoaHoso = 1",
                                  [](bool& isLocked, const sql::Row&) { isLocked = true; });
  return locked.judged(classCode);
}

/// Who may edit a field.
struct FieldEditors {
  bool everyone = false;
  QStringList staff;
};

/// Of units and cohorts; a study group has no cohort.
QList<Condition> keptBy(const AccountScope& scope, const QString& column) {
  QList<Condition> kept;
  for (const QString& unit : scope.units())
    kept += Condition{column + " like ?", {LiteralPattern(unit) + '%'}};
  if (!scope.cohorts().isEmpty())
    kept +=
        Condition{"len(" + column + ") <> 11"} && oneOf("substring(" + column + ", 6, 2)", scope.cohorts());
  if (seesApplicants(scope)) kept += Condition{column + " like '2%'"};
  return kept;
}

}  // namespace

bool mayKeep(const QString& code) {
  const AccountScope scope = userScope();
  if (scope.isWholeSchool()) return true;
  if (!seesApplicants(scope)) return false;
  if (isApplicant(code)) return true;
  if (std::ranges::any_of(scope.units(), [&](const QString& unit) { return code.startsWith(unit); }))
    return true;
  if (isGroup(code)) {
    const QStringList classes = classesIn(code);
    // An empty one goes by its course unit, and a cohort's clerk shares all of those.
    return classes.isEmpty() ? !scope.cohorts().isEmpty() : std::ranges::all_of(classes, mayKeep);
  }
  const QString cohort = cohortOf(code);  // units and majors have none
  return !scope.cohorts().isEmpty() && (cohort.isEmpty() || scope.cohorts().contains(cohort));
}

bool maySee(const QString& code) { return mayKeep(code) || (seesOwnTeaching(userScope()) && teaches(code)); }

Condition visibleCodes(const QString& column) {
  const AccountScope scope = userScope();
  if (scope.isWholeSchool()) return {};
  QList<Condition> seen = keptBy(scope, column);
  if (seesApplicants(scope)) {
    const Condition members = anyOf(keptBy(scope, "kept.mahs"));
    const Condition groups{"len(" + column + ") = 11 and not exists (select 1 from udeLopHocPhanCT kept " +
                               "where kept.malopHP = " + column + " and not " + members.sql + ')',
                           members.values};
    const Condition filled{column + " in (select malopHP from udeLopHocPhanCT)"};
    seen += scope.cohorts().isEmpty() ? groups && filled : groups;
  }
  if (seesOwnTeaching(scope)) {
    const QString owner = QString("case when len(%1) = 11 then %1 else left(%1, 10) end").arg(column);
    seen += Condition{owner + " in (" + kTaughtClasses + ')', {gMaHs, gMaHs}};
    seen += Condition{column + " in (" + kStudentsOfTaughtGroups + ')', {gMaHs}};
  }
  return anyOf(seen);
}

bool maySeeStaff(const QString& code) {
  const AccountScope scope = userScope();
  return scope.isWholeSchool() || code == gMaHs || scope.units().contains(code.left(kUnitCode));
}

Condition visibleStaff(const QString& column) {
  const AccountScope scope = userScope();
  const Condition somebody{column + " <> '0000000'"};
  if (scope.isWholeSchool()) return somebody;
  QList<Condition> seen{{column + " = ?", {gMaHs}}};
  for (const QString& unit : scope.units())
    seen += Condition{column + " like ?", {LiteralPattern(unit) + '%'}};
  return somebody && anyOf(seen);
}

bool mayChange(const QString& student) {
  return isAdministrator() || (maySee(student) && !recordsLocked(student.left(kClassCode)));
}

bool IsFieldVisible(const QString& field, const QString& table, const QString& record, bool inAdmissions) {
  if (isAdministrator() || field.isEmpty()) return true;
  static CachedTable<FieldEditors> fields(
      "udeSysFields", "field", "select tab + '.' + TenField as field, trich, listacc from udeSysFields",
      [](FieldEditors& editors, const sql::Row& row) {
        editors.everyone |= row.flag("trich");
        editors.staff += row.text("listacc").split(',', Qt::SkipEmptyParts);
      });
  const FieldEditors editors = fields.judged(table + '.' + field);
  const bool editable = inAdmissions ? editors.staff.contains(gMaHs + "TS", Qt::CaseInsensitive)
                                     : editors.everyone || editors.staff.contains(gMaHs, Qt::CaseInsensitive);
  const bool isStudent = lookupKey(table) == "udehososv" && kindOf(record) == CodeKind::Student;
  return editable && !(isStudent && recordsLocked(record.left(kClassCode)));
}

QStringList GetLopGVDay(const QString& classCode, QDate day) {
  QString sql = QString("select distinct taught.mahp from ") + kTaught +
                " where taught.MaGV = ? and left(taught.Malop, 10) = ?";
  sql::Params params{gMaHs, classCode};
  if (day.isValid()) {
    sql +=
        " and exists (select 1 from udeKehoach p where p.idcode = taught.idcode and p.NgayBD <= ? and "
        "p.NgayKt >= ?)";
    params << day << day;
  }
  return sql::textsIn(db().query(sql, params));
}

QStringList GetLopGVDayAll() { return sql::codesIn(db().query(kTaughtClasses, {gMaHs, gMaHs})); }

bool IsGVChuNhiem(const QString& classCode) {
  return !gMaHs.isEmpty() &&
         !db().query("select 1 from udeLop where Malop = ? and MaGV = ?", {classCode, gMaHs}).isEmpty();
}
