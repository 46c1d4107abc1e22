#include "rules/records/archivelists.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"
#include "rules/records/archive.h"
#include "rules/records/students.h"

namespace records {
namespace {

/// Most windows archive without naming a school year; the day tells it then.
Condition archivedUnder(const QString& schoolYear) {
  const QDate ends(schoolYear.right(4).toInt(), 9, 1);
  return {"luu = 1 and (namLB = ? or (isnull(namLB, '') not like '%-%' and ngayluu >= ? and ngayluu < ?))",
          {schoolYear, ends.addYears(-1), ends}};
}

QList<ArchiveClass> classesWith(const QString& major, const Condition& which,
                                const Condition& open = {"isnull(ketthuc, 0) = 0"}) {
  const Condition where = which && Condition{"mahs like ?", {major + '%'}} && visibleCodes("mahs");
  QHash<QString, QList<ArchiveEntry>> ofClass;
  for (const sql::Row row : db().query("select mahs, Hoten, ngaySinh, NoiSinh, lydoluu, ngayluu, GhiChuluu "
                                       "from udeHoSoSV where " +
                                           where.sql + " order by stt, mahs",
                                       where.values)) {
    ofClass[row.text(0).left(kClassCode)].append({row.text(0).trimmed(), row.text(1), row.text(2),
                                                  row.text(3), row.text(4), row.date(5), row.text(6)});
  }
  const Condition listed = open && Condition{"Malop like ?", {major + '%'}};
  QList<ArchiveClass> classes;
  for (const sql::Row row : db().query("select Malop, tenLop from udeLop where " + listed.sql +
                                           " order by tenLop collate Vietnamese_CI_AS, Malop",
                                       listed.values))
    if (maySee(row.text(0))) classes.append({row.text(0), row.text(1), ofClass.value(row.text(0))});
  return classes;
}

Condition begunBy(const QString& schoolYear) { return {"substring(mahs, 6, 2) <= ?", {schoolYear.right(2)}}; }

}  // namespace

QList<ArchiveClass> studyingOf(const QString& major, const QString& schoolYear) {
  return classesWith(major, Condition{"isnull(luu, 0) = 0"} && begunBy(schoolYear));
}

QList<ArchiveClass> archivedOf(const QString& major, const QString& schoolYear) {
  return classesWith(major, archivedUnder(schoolYear) && begunBy(schoolYear));
}

QList<ArchiveClass> archivedIn(const QString& schoolYear) {
  QList<ArchiveClass> classes = classesWith({}, archivedUnder(schoolYear), {});
  for (ArchiveClass& one : classes)
    one.students.removeIf([](const ArchiveEntry& student) { return isGraduation(student.reason); });
  classes.removeIf([](const ArchiveClass& one) { return one.students.isEmpty(); });
  return classes;
}

void saveArchiveEntries(QList<Edited<ArchiveEntry>>& entries) {
  QStringList students;
  for (const auto& [seen, now] : std::as_const(entries)) students += now.code;
  sql::Transaction transaction(db());
  requireRight(kArchiveList, Right::Edit);
  requireStudents(students);
  holdStudents(students);
  QHash<QString, ArchiveEntry> stored;
  for (const sql::Row row : StudentRows(
           students, "select mahs, lydoluu, ngayluu, GhiChuluu from udeHoSoSV where luu = 1 and mahs %1"))
    stored.insert(row.text(0).trimmed(), {.reason = row.text(1), .day = row.date(2), .note = row.text(3)});
  Joining joining;
  QList<sql::Params> rows;
  for (Edited<ArchiveEntry>& edit : entries) {
    const auto entry = stored.constFind(edit.now.code);
    if (entry == stored.cend()) throw Refusal(edit.now.name + " vừa được đưa ra khỏi lưu trữ ở máy khác.");
    joining.lay(edit, *entry, edit.now.name, Part{"Lý do", &ArchiveEntry::reason, GetTieuThuc},
                Part{"Ngày lưu", &ArchiveEntry::day}, Part{"Ghi chú", &ArchiveEntry::note});
    rows += {edit.now.reason, edit.now.day, edit.now.note, edit.now.code};
  }
  joining.finish();
  db().execMany("update udeHoSoSV set lydoluu = ?, ngayluu = ?, GhiChuluu = ? where mahs = ?", rows);
  transaction.commit();
}

MoveResult XepLop(const QStringList& students, const QString& classCode) {
  const MoveResult result =
      moveStudents(students, classCode, kArchiveList, {}, {}, {students.begin(), students.end()});
  QStringList back = result.newCodes.values();
  for (const QString& student : students)
    if (student.startsWith(classCode)) back += student;
  returnStudents(back, {}, kArchiveList);
  return result;
}

}  // namespace records
