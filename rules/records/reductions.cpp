#include "rules/records/reductions.h"

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"
#include "rules/records/access.h"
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

void saveReductions(const QString& command, const QList<Reduction>& reductions) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "reductions");
  requireRight(command, Right::Edit);
  QStringList students;
  for (const Reduction& one : reductions) students += one.student;
  const auto stored = reductionsOf(students);
  QList<sql::Params> old, rows;
  for (const Reduction& one : reductions) {
    requireScope(one.student);
    // A row without a group would be a reduction.
    if (one.group.isEmpty() && !one.note.isEmpty() &&
        one.note != stored.value(one.student).value(one.term).note)
      throw Refusal("Chưa chọn đối tượng miễn giảm, không lưu được ghi chú của: " +
                    GetHoSoSV(one.student).name);
    old += {one.student, one.term};
    if (!one.group.isEmpty()) rows += {one.term, one.group, one.note, one.student};
  }
  holdStudents(students);
  db().execMany("delete from udemiengiam where mahs = ? and HocKy = ?", old);
  db().execMany("insert into udemiengiam (HocKy, Doituong, Ghichu, mahs) values (?, ?, ?, ?)", rows);
  transaction.commit();
}

void carryReductionsOver(const QString& command, const QStringList& students, int term) {
  if (term < 2) return;
  const auto stored = reductionsOf(students);
  QList<Reduction> carried;
  for (const QString& student : students) {
    const QString group = stored.value(student).value(term - 1).group;
    carried.append({student, term, group, group.isEmpty() ? "" : "Tự động chuyển"});
  }
  saveReductions(command, carried);
}

}  // namespace records
