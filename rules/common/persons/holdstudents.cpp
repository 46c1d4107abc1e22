#include "rules/common/persons/holdstudents.h"

#include "rules/common/cachedtable.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/studentrows.h"

void holdStudents(const QStringList& students) {
  if (students.isEmpty()) return;
  lockMarks(students);  // which moves and deletions take, too
  const QStringList gone = codesOfNobody(students);
  if (gone.isEmpty()) return;
  Remarks notMeant;
  for (const QString& code : gone) notMeant.insert(code, kCodeGivenUp);
  throw NotMeant(notMeant, codeGivenUp(gone.join(", ")));
}

QStringList codesOfNobody(const QStringList& students) {
  QSet<QString> stored;
  for (const sql::Row row : StudentRows(students, "select mahs from udeHoSoSV where mahs %1"))
    stored += lookupKey(row.text(0));
  QStringList codes = students;
  codes.removeIf([&](const QString& code) { return stored.contains(lookupKey(code)); });
  return codes;
}

QString codeGivenUp(const QString& code) {
  return "Học viên có mã " + code + ' ' + kCodeGivenUp + ". Hãy đọc lại danh sách rồi làm tiếp.";
}
