#include "rules/common/persons/recorddeletion.h"

#include "rules/common/audit.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/photofiles.h"
#include "rules/common/persons/staffsettings.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"

namespace {

/// Whoever gets their codes must not get their faces too. The others have only got another number.
void setPhotosAside(const QStringList& people, const QStringList& renumbered = {}) {
  QHash<QString, QString> same;
  for (const QString& one : renumbered) same.insert(one, one);
  db().afterCommit([gone = PhotoFiles(people), left = PhotoFiles(renumbered), same] {
    const QStringList stayed = left.follow(same) + gone.setAside(same.keys());
    if (!stayed.isEmpty()) ShowInfoMsg(stayed.join('\n'));
  });
}

/// Those who have fee lines.
QSet<QString> payersAmong(const QStringList& students) {
  QSet<QString> payers;
  for (const sql::Row row : StudentRows(students, "select distinct mahs from udeChiTietHP where mahs %1"))
    payers += row.text(0).trimmed().toLower();
  return payers;
}

}  // namespace

void lockRecords(const QStringList& students) {
  lockMarks(students + recordsLeftBehind(students).keys());  // as whoever writes for them does
}

void requireDeletable(const QStringList& students) {
  if (std::ranges::any_of(students, isApplicant)) requireRight("xt_hs", Right::Delete);
  if (!std::ranges::all_of(students, isApplicant)) requireRight("ql_sv", Right::Delete);
  requireStudents(students);
}

QStringList DeleteHoSoSV(const QStringList& students) {
  sql::Transaction transaction(db());
  lockRecords(students);
  requireDeletable(students);
  QStringList refused, going, audit;
  const QMap<QString, QString> heirs = heirsOf(students);
  const QSet<QString> payers = payersAmong(students);
  QHash<QString, QString> names;
  for (const sql::Row row : StudentRows(students, "select mahs, Hoten from udeHoSoSV where mahs %1"))
    names.insert(row.text(0).trimmed().toLower(), row.text(1));
  for (const QString& student : students) {
    const QString name = names.value(student.trimmed().toLower());
    if (payers.contains(student.trimmed().toLower()) && !heirs.contains(student.trimmed())) {
      refused += "Đã thu học phí cho hồ sơ: " + name + ". Nên không thể xoá được";
      continue;
    }
    going += student;
    audit += "Xóa hồ sơ học viên: " + student + " - " + name;
    audit += "Xoa Mahs: " + student;
  }
  if (going.isEmpty()) {
    transaction.commit();  // given up, it would take the caller's work with it
    return refused;
  }

  const QHash<QString, QString> leftBehind = recordsLeftBehind(going);
  setPhotosAside(going, leftBehind.keys());
  takeBack(leftBehind);
  deleteCodes(CodeOf::Student, going);
  db().afterCommit([going] { gClipSV.removeIf([&](const QString& code) { return going.contains(code); }); });
  transaction.commit();
  WriteAudit(audit);
  return refused;
}

QStringList resultsOf(const QStringList& students) {
  QMap<QString, QStringList> ofTables{{"udeVanBang", students}};
  for (const auto& [major, ofMajor] : byMajor(students))
    if (const QString marks = markTable(major); !marks.isEmpty()) ofTables[marks] += ofMajor;
  qint64 marks = 0, diplomas = 0;
  for (const auto& [table, having] : ofTables.asKeyValueRange())
    for (const sql::Row row :
         StudentRows(having, "select mahs, count(*) as n from " + table + " where mahs %1 group by mahs"))
      (table == "udeVanBang" ? diplomas : marks) += row["n"].integer();
  QStringList results;
  if (marks) results += QString("điểm (%1)").arg(marks);
  if (diplomas) results += QString("văn bằng (%1)").arg(diplomas);
  return results;
}

QMap<QString, QString> heirsOf(const QStringList& students) {
  QMap<QString, QString> heirs;
  for (const auto& [old, now] : handedOver(recordsLeftBehind(students)).asKeyValueRange())
    if (!students.contains(old, Qt::CaseInsensitive)) heirs.insert(now, old);
  return heirs;
}

void DeleteSVChildren(const QString& student, const QString& courseUnit) {
  if (kindOf(student) != CodeKind::Student || courseUnit.trimmed().size() != kCourseUnitCode) return;
  sql::Transaction transaction(db());
  for (const char* table : {"udeDiemdanh", "udeHocLai", "udeMienThi"})  // also under its study groups' codes
    db().exec(QString("delete from %1 where mahs = ? and left(mahp, 7) = ?").arg(table),
              {student, courseUnit});
  if (const QString marks = markTable(student); !marks.isEmpty()) {
    const Condition theirs = Condition{"mahs = ?", {student}} && marksOfUnit(courseUnit);
    db().exec("delete from " + marks + " where " + theirs.sql, theirs.values);
  }
  db().exec("delete from udeLopHocPhanCT where mahs = ? and left(MaLopHP, 7) = ?", {student, courseUnit});
  transaction.commit();
  WriteAudit("Huy ket qua hoc tap: MaHS:" + student + " -> Ma Mon: " + courseUnit);
}

QStringList teachingLeftBy(const QStringList& staff) {
  constexpr std::pair<const char*, const char*> kPlaces[] = {
      {"phân công giảng dạy (%1)", "udeTKB_GV where MaGV"},
      {"buổi dạy (%1)",
       "udeTKBCT l join udeTKB w on w.ID = l.TkbID where isnull(nullif(l.MaGV, ''), w.MaGV)"},
      {"lớp chủ nhiệm (%1)", "udeLop where MaGV"},
  };
  QStringList teaching;
  for (const auto& [words, rows] : kPlaces) {
    qint64 count = 0;
    for (const sql::InList& some : sql::inLists(staff))
      count += db().value(QString("select count(*) from %1 in ").arg(rows) + some.sql, some.values).integer();
    if (count) teaching += QString(words).arg(count);
  }
  return teaching;
}

void DeleteHoSoGV(const QStringList& staff) {
  if (staff.isEmpty()) return;
  sql::Transaction transaction(db());
  requireRight("ql_canbo", Right::Delete);
  requireStaff(staff);
  if (staff.contains(GetMaHsByAccount("ADMIN"))) throw Refusal("Không xóa được người dùng ADMIN");
  setPhotosAside(staff);
  deleteCodes(CodeOf::Staff, staff);
  db().afterCommit([staff] { gClipGV.removeIf([&](const QString& code) { return staff.contains(code); }); });
  deleteStaffSettings(staff);
  transaction.commit();
}
