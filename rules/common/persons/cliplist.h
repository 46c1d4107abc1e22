#pragma once
#include <QStringList>

// Adding to the program clipboard (`gClipSV`, `gClipGV` in session.h); taking out and emptying are done on
// the lists themselves.

/// Adds students, each once, and shows the clipboard.
void AddClipList(const QStringList& students);
/// The students in it, for whoever works with them. Refuses when codes have passed on to others since they
/// came in, and drops those. Whoever writes for them does so as `programClipboard()` (holdstudents.h).
QStringList clippedStudents();
/// Adds staff, each once.
void AddClipList2(const QStringList& staff);
