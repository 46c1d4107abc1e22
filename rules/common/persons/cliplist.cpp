#include "program/common/persons/cliplist.h"

#include "program/common/mainwindow.h"
#include "program/common/session.h"

void AddClipList(const QStringList& students) {
  gClipSV += students;
  gClipSV.removeDuplicates();
  LoadClip();
}

void AddClipList2(const QStringList& staff) {
  gClipGV += staff;
  gClipGV.removeDuplicates();
}
