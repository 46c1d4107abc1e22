#include "rules/common/persons/holdstudents.h"

#include "rules/common/cachedtable.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/studentrows.h"

void holdStudents(const QStringList& students) {
  if (students.isEmpty()) return;
  lockMarks(students);  // which moves and deletions take, too
  if (const QStringList gone = codesOfNobody(students); !gone.isEmpty())
    throw Refusal(codeGivenUp(gone.join(", ")));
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
  return "Học viên có mã " + code +
         " vừa được chuyển lớp hoặc bị xóa ở máy khác. Hãy đọc lại danh sách rồi làm tiếp.";
}
