#include "rules/common/persons/cliplist.h"

#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/session.h"

void AddClipList(const QStringList& students) {
  noteClipped(students);
  gClipSV += students;
  gClipSV.removeDuplicates();
  LoadClip();
}

QStringList clippedStudents() {
  const StudentRows records(gClipSV, "select mahs, ID from udeHoSoSV where mahs %1");
  QStringList passedOn;
  {
    const ActingWindow acting(programClipboard());
    for (const sql::Row row : records)
      if (!isWhomWindowShows(row.text(0), row[1].integer())) passedOn += row.text(0).trimmed();
  }
  if (!passedOn.isEmpty()) {
    gClipSV.removeIf([&](const QString& code) { return passedOn.contains(code, Qt::CaseInsensitive); });
    LoadClip();
    throw Refusal(codePassedOn(passedOn.join(", ")));
  }
  for (const sql::Row row : records)  // where the acting window shows somebody else, it still does
    if (isWhomWindowShows(row.text(0), row[1].integer())) noteStudent(row.text(0), row[1].integer());
  return gClipSV;
}

void AddClipList2(const QStringList& staff) {
  gClipGV += staff;
  gClipGV.removeDuplicates();
}
