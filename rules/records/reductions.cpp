#include "rules/records/reductions.h"

#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/lookups/terms.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/requireright.h"
#include "sql/lock.h"

namespace records {

QHash<QString, QMap<int, Reduction>> reductionsOf(const QStringList& students) {
  QHash<QString, QMap<int, Reduction>> found;
  for (const sql::Row row : StudentRows(
           students, "select mahs, HocKy, Doituong, Ghichu from udemiengiam where mahs %1 order by ID")) {
    const Reduction one{row.text(0).trimmed(), row.integer(1), row.text(2).trimmed(), row.text(3)};
    found[one.student][one.term] = one;
  }
  return found;
}

/// Gives those who have left the school no reduction any more, and names them. Whoever has changed his major
/// has his under the new code.
void passOverWhoLeft(QList<Edited<Reduction>>& edits) {
  QStringList students, getting;
  for (const auto& [seen, now] : std::as_const(edits)) {
    students += now.student;
    if (!now.group.isEmpty() && now.group != seen.group) getting += now.student;
  }
  Remarks leftOut = notMeantFor(Purpose::Results, getting);
  leftOut.insert(notMeantFor(Purpose::Person, students));
  storeWithout(leftOut, students);
  for (auto& [seen, now] : edits)
    if (leftOut.contains(now.student)) std::tie(now.group, now.note) = std::tie(seen.group, seen.note);
}

void saveReductions(const QString& command, QList<Edited<Reduction>>& edits) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "reductions");
  requireRight(command, Right::Edit);
  QStringList students;
  for (const Edited<Reduction>& edit : std::as_const(edits)) students += edit.now.student;
  for (const QString& student : std::as_const(students)) requireScope(student);
  holdStudents(students);
  passOverWhoLeft(edits);
  const auto stored = reductionsOf(students);
  Joining joining;
  for (Edited<Reduction>& edit : edits) {
    const auto& [student, term, group, note] = edit.now;
    joining.lay(edit, stored.value(student).value(term),
                QString("%1, học kỳ %2").arg(GetHoSoSV(student).name).arg(term),
                Part{"Miễn giảm", &Reduction::group, GetTieuThuc}, Part{"Ghi chú", &Reduction::note});
  }
  joining.finish();
  QList<sql::Params> old, rows;
  for (const auto& [is, now] : std::as_const(edits)) {
    if (std::tie(is.group, is.note) == std::tie(now.group, now.note)) continue;
    // A row without a group would be a reduction.
    if (now.group.isEmpty() && !now.note.isEmpty() && now.note != is.note)
      throw Refusal("Chưa chọn đối tượng miễn giảm, không lưu được ghi chú của: " +
                    GetHoSoSV(now.student).name);
    old += {now.student, now.term};
    if (!now.group.isEmpty()) rows += {now.term, now.group, now.note, now.student};
  }
  db().execMany("delete from udemiengiam where mahs = ? and HocKy = ?", old);
  db().execMany("insert into udemiengiam (HocKy, Doituong, Ghichu, mahs) values (?, ?, ?, ?)", rows);
  transaction.commit();
}

/// Whether the student's next term has begun.
bool isOver(int term, const QString& student) { return sys::today() >= dayAfterTerm(term, student); }

QList<Edited<Reduction>> reductionsToCarryOver(const QStringList& students, int term) {
  // Of several cohorts those who are further on keep what was decided then.
  QStringList meant = students;
  meant.removeIf([term](const QString& student) { return isOver(term, student); });
  if (meant.isEmpty()) meant = students;
  const auto stored = reductionsOf(meant);
  QList<Edited<Reduction>> carried;
  for (const QString& student : std::as_const(meant)) {
    const QMap<int, Reduction> terms = stored.value(student);
    const Reduction now = terms.value(term);
    if (const QString group = terms.value(term - 1).group; now.group.isEmpty() && !group.isEmpty())
      carried.append({now, {student, term, group, "Tự động chuyển"}});
  }
  return carried;
}

}  // namespace records
