#include "rules/common/persons/cliplist.h"

#include "rules/common/mainwindow.h"
#include "rules/common/session.h"

void AddClipList(const QStringList& students) {
  gClipSV += students;
  gClipSV.removeDuplicates();
  LoadClip();
}

void AddClipList2(const QStringList& staff) {
  gClipGV += staff;
  gClipGV.removeDuplicates();
}
