#pragma once
#include <QStringList>

// Adding to the program clipboard (`gClipSV`, `gClipGV` in session.h); taking out and emptying are done on
// the lists themselves.

/// Adds students, each once, and shows the clipboard. Throws a `Refusal` where none are given, as the next.
void AddClipList(const QStringList& students);
/// The students in it, for whoever works with them. Who was moved or deleted since he came in is dropped, and
/// the user is told.
QStringList clippedStudents();
/// Adds staff, each once.
void AddClipList2(const QStringList& staff);
