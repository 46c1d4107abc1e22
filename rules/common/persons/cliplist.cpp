#include "rules/common/persons/cliplist.h"

#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/session.h"

namespace {
constexpr char kNobody[] = "Chưa có hồ sơ nào được chọn.";
}

void AddClipList(const QStringList& students) {
  if (students.isEmpty()) throw Refusal(kNobody);
  gClipSV += students;
  gClipSV.removeDuplicates();
  LoadClip();
}

QStringList clippedStudents() {
  if (!codesOfNobody(gClipSV).isEmpty()) LoadClip();  // which drops and names them
  return gClipSV;
}

void AddClipList2(const QStringList& staff) {
  if (staff.isEmpty()) throw Refusal(kNobody);
  gClipGV += staff;
  gClipGV.removeDuplicates();
}
