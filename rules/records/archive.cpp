#include "rules/records/archive.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/persons/studentmoves.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/session.h"
#include "rules/records/access.h"

namespace records {
namespace {

/// The history's own remark has room for this beside the name of who signs it.
constexpr int kLongestNote = 350;

struct Found {
  QStringList students, unknown;
  QHash<QString, QString> groups;  ///< why somebody is archived, by `lookupKey`

  /// Who isn't in the group yet; studying is the empty one.
  QStringList comingTo(const QString& group) const {
    QStringList coming = students;
    coming.removeIf([&](const QString& student) { return groups.value(lookupKey(student)) == group; });
    return coming;
  }
};

Found find(const QStringList& codes, const QString& command) {
  requireRight(command, Right::Edit);
  lockMarks(codes);  // nobody moves meanwhile
  Found found{.students = codes, .unknown = codesOfNobody(codes)};
  found.students.removeDuplicates();
  found.students.removeIf([&](const QString& code) { return found.unknown.contains(code); });
  requireStudents(found.students);
  for (const sql::Row row :
       StudentRows(found.students, "select mahs, lydoluu from udeHoSoSV where luu = 1 and mahs %1"))
    found.groups.insert(lookupKey(row.text(0)), row.text(1).trimmed());
  return found;
}

void noteMove(const QStringList& students, const QString& group, const QString& note) {
  const QString signedNote = (note.isEmpty() ? "" : note + "; ") + "Người chuyển: " + GetHoTenGV(gMaHs);
  QList<HistoryLine> lines;
  for (const QString& student : students)
    lines.append({student, "Chuyển hồ sơ vào nhóm: " + group, signedNote});
  AddQTHT(lines);
}

void tellWhenStored(const QStringList& students) {
  db().afterCommit([students] { emit recordNews().studentsChanged(students); });
}

void requireShort(const QString& note) {
  if (note.size() > kLongestNote) throw Refusal(QString("Ghi chú dài quá %1 ký tự.").arg(kLongestNote));
}

sql::Value yearOf(const QString& student, const Archiving& archiving) {
  if (archiving.studyYear)
    return QString::number(2000 + (cohortOf(student).toInt() + *archiving.studyYear) % 100);
  return archiving.schoolYear.isEmpty() ? sql::Value() : archiving.schoolYear;
}

}  // namespace

Remarks notForArchiving(const QStringList& students, const QString& reason) {
  Remarks notMeant = isGraduation(reason) ? notMeantFor(Purpose::Diploma, students) : Remarks();
  QStringList others;
  for (const sql::Row row : StudentRows(
           students, "select mahs, lydoluu from udeHoSoSV where luu = 1 and lydoluu <> '' and mahs %1"))
    if (row.text(1).trimmed() != reason) others += row.text(0).trimmed();
  notMeant.insert(notMeantFor(Purpose::Study, others));
  return notMeant;
}

Archived archiveStudents(const QStringList& students, const Archiving& archiving) {
  if (!archiving.reason.startsWith("LD") || !findCategory(archiving.reason))
    throw Refusal("Chọn lý do lưu trữ");
  if (!archiving.day.isValid()) throw Refusal("Ngày lưu không hợp lệ.");
  const QString note = archiving.note.trimmed();
  requireShort(note);
  sql::Transaction transaction(db());
  Found found = find(students, archiving.command);
  Remarks staying = notForArchiving(found.students, archiving.reason);
  const Remarks formerCodes = codesOfFormerMajors(staying.keys());
  staying.removeIf([&](const auto& one) {
    return archiving.anyway.contains(one.key()) && !formerCodes.contains(one.key());
  });
  storeWithout(staying, found.students);
  // Who has studied here has no other code, even if he once had. Only somebody who came back by mistake has
  // one: his record is again that of a former major.
  QStringList studying = found.students;
  studying.removeIf([&](const QString& student) { return found.groups.contains(lookupKey(student)); });
  if (archiving.reason != kOtherMajor) forgetRest(studying);
  QList<sql::Params> states, notes;
  for (const QString& student : found.students) {
    states += {archiving.reason, archiving.day, yearOf(student, archiving), student};
    if (!note.isEmpty()) notes += {note, student, note};
  }
  db().execMany(
      "update udeHoSoSV set luu = 1, lydoluu = ?, ngayluu = ?, namLB = coalesce(?, namLB) where mahs = ?",
      states);
  db().execMany(
      "update udeHoSoSV set GhiChuluu = isnull(nullif(GhiChuluu, '') + '; ', '') + ? "
      "where mahs = ? and charindex('; ' + ? + ';', '; ' + isnull(GhiChuluu, '') + ';') = 0",
      notes);
  const QStringList coming = found.comingTo(archiving.reason);
  if (archiving.history.isEmpty())
    noteMove(coming, GetTieuThuc(archiving.reason), note);
  else
    AddQTHT2(coming, archiving.history, archiving.day);
  tellWhenStored(found.students);
  transaction.commit();
  return {found.students, found.unknown};
}

QString archiveReason(const QString& student) {
  return LookupValue("lydoluu", "udeHoSoSV", "mahs = ?", {student});
}

QStringList returnStudents(const QStringList& students, const QString& note, const QString& command) {
  requireShort(note);
  sql::Transaction transaction(db());
  Found found = find(students, command);
  if (found.students.size() > 1) storeWithout(codesOfFormerMajors(found.students), found.students);
  for (const sql::InList& some : sql::inLists(found.students))
    db().exec(
        "update udeHoSoSV set luu = 0, lydoluu = '', ngayluu = null, namLB = '0' where mahs in " + some.sql,
        some.values);
  noteMove(found.comingTo({}), "Đang theo học", note.trimmed());
  tellWhenStored(found.students);
  transaction.commit();
  return found.unknown;
}

}  // namespace records
