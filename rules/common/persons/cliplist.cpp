#include "rules/common/persons/cliplist.h"

#include "rules/common/mainwindow.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/session.h"

void AddClipList(const QStringList& students) {
  gClipSV += students;
  gClipSV.removeDuplicates();
  LoadClip();
}

QStringList clippedStudents() {
  if (!codesOfNobody(gClipSV).isEmpty()) LoadClip();  // which drops and names them
  return gClipSV;
}

void AddClipList2(const QStringList& staff) {
  gClipGV += staff;
  gClipGV.removeDuplicates();
}
