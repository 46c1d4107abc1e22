#include "rules/common/visibility.h"

#include <QDeadlineTimer>
#include <QSet>

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/oneof.h"
#include "rules/common/session.h"
#include "sql/columntexts.h"

namespace {

/// What the account's scope says.
struct Reach {
  bool everything = false;
  bool ownTeaching = false;
  QStringList units;    ///< "101"
  QStringList cohorts;  ///< years of intake, "25"

  bool applicants() const { return !units.isEmpty() || !cohorts.isEmpty(); }
};

Reach reach() {
  Reach reach;
  QStringList codes = gAccountRight.split(',', Qt::SkipEmptyParts);
  for (QString& code : codes) code = code.trimmed();
  const auto isCohort = [](const QString& code) { return code.size() == 4 && code.startsWith("20"); };
  reach.everything = gIsAdmin || codes.contains("9999");
  for (const QString& code : codes) {
    if (code.size() == 3) reach.units += code;
    if (isCohort(code)) reach.cohorts += code.right(2);
  }
  reach.ownTeaching = reach.applicants() || codes.contains("8888") || codes.contains("0");
  return reach;
}

// Both take the teacher's code; the first twice.
constexpr auto kTaughtClasses =
    "select udeTKB.Malop from udeTKB join udeTKB_GV on udeTKB_GV.makh = udeTKB.ID where udeTKB_GV.MaGV = ? "
    "union select Malop from udeLop where MaGV = ? and isnull(ketthuc, 0) = 0";
constexpr auto kStudentsOfTaughtGroups =
    "select udeLopHocPhanCT.mahs from udeLopHocPhanCT join udeTKB on udeTKB.Malop = udeLopHocPhanCT.MaLopHP "
    "join udeTKB_GV on udeTKB_GV.makh = udeTKB.ID where udeTKB_GV.MaGV = ?";

/// Classes, groups and single students that the current user teaches, in small letters.
struct Teaching {
  QSet<QString> classes, students;
};

const Teaching& teaching() {
  static Teaching kept;
  static QString keptFor;
  static QDeadlineTimer age;
  QString state = gMaHs;
  for (const char* table : {"udeTKB", "udeTKB_GV", "udeLop", "udeLopHocPhanCT"})
    state += ' ' + QString::number(db().lastWrite(table));
  if (state == keptFor && !age.hasExpired()) return kept;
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
  return std::ranges::any_of(teaching().classes,
                             [&](const QString& classCode) { return classCode.startsWith(key); });
}

bool recordsLocked(const QString& classCode) {
  static CachedTable<bool> locked("udeLop", "Malop", "select Malop from udeLop where KhoaHoso = 1",
                                  [](bool& isLocked, const sql::Row&) { isLocked = true; });
  return locked[classCode];
}

/// Who may edit a field.
struct FieldEditors {
  bool everyone = false, inLists = false, inAdmissions = false;
  QStringList staff;
};

}  // namespace

bool mayKeep(const QString& code) {
  const Reach reach = ::reach();
  if (reach.everything) return true;
  if (isApplicant(code) && reach.applicants()) return true;
  if (std::ranges::any_of(reach.units, [&](const QString& unit) { return code.startsWith(unit); }))
    return true;
  return !reach.cohorts.isEmpty() && (code.size() < 7 || reach.cohorts.contains(code.mid(5, 2)));
}

bool maySee(const QString& code) { return mayKeep(code) || (reach().ownTeaching && teaches(code)); }

Condition visibleCodes(const QString& column) {
  const Reach reach = ::reach();
  if (reach.everything) return {};
  QList<Condition> seen;
  for (const QString& unit : reach.units) seen += Condition{column + " like ?", {unit + '%'}};
  if (!reach.cohorts.isEmpty()) seen += oneOf("substring(" + column + ", 6, 2)", reach.cohorts);
  if (reach.applicants()) seen += Condition{column + " like '2%'"};
  if (reach.ownTeaching) {
    seen += Condition{"left(" + column + ", 10) in (" + kTaughtClasses + ')', {gMaHs, gMaHs}};
    seen += Condition{column + " in (" + kStudentsOfTaughtGroups + ')', {gMaHs}};
  }
  return anyOf(seen);
}

bool maySeeStaff(const QString& code) {
  const Reach reach = ::reach();
  return reach.everything || code == gMaHs || reach.units.contains(code.left(kUnitCode));
}

Condition visibleStaff(const QString& column) {
  const Reach reach = ::reach();
  const Condition somebody{column + " <> '0000000'"};
  if (reach.everything) return somebody;
  QList<Condition> seen{{column + " = ?", {gMaHs}}};
  for (const QString& unit : reach.units) seen += Condition{column + " like ?", {unit + '%'}};
  return somebody && anyOf(seen);
}

bool mayChange(const QString& student) {
  return gIsAdmin || (maySee(student) && !recordsLocked(student.left(10)));
}

bool IsFieldVisible(const QString& field, const QString& table, const QString& record, bool inAdmissions) {
  if (gIsAdmin || field.isEmpty()) return true;
  static CachedTable<FieldEditors> fields(
      "udeSysFields", "field",
      "select tab + '.' + TenField as field, trich, ViewList, Tuyensinh, listacc from udeSysFields",
      [](FieldEditors& editors, const sql::Row& row) {
        editors.everyone |= row.flag("trich");
        editors.inLists |= row.flag("ViewList");
        editors.inAdmissions |= row.flag("Tuyensinh");
        editors.staff += row.text("listacc").split(',', Qt::SkipEmptyParts);
      });
  const FieldEditors editors = fields[table + '.' + field];
  const bool editable =
      inAdmissions
          ? editors.inAdmissions && editors.staff.contains(gMaHs + "TS", Qt::CaseInsensitive)
          : editors.everyone || (editors.inLists && editors.staff.contains(gMaHs, Qt::CaseInsensitive));
  const bool isStudent = lookupKey(table) == "udehososv" && kindOf(record) == CodeKind::Student;
  return editable && !(isStudent && recordsLocked(record.left(10)));
}

QStringList GetLopGVDay(const QString& classCode) {
  return sql::textsIn(
      db().query("select distinct udeTKB.mahp from udeTKB join udeTKB_GV on udeTKB_GV.makh = udeTKB.ID "
                 "where udeTKB_GV.MaGV = ? and left(udeTKB.Malop, 10) = ?",
                 {gMaHs, classCode}));
}

QStringList GetLopGVDayAll() { return sql::textsIn(db().query(kTaughtClasses, {gMaHs, gMaHs})); }

bool IsGVChuNhiem(const QString& classCode) {
  return !gMaHs.isEmpty() && lookupKey(GetThongTinLop(classCode).teacher) == lookupKey(gMaHs);
}
