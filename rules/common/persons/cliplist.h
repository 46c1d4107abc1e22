#pragma once
#include <QStringList>

// Adding to the program clipboard (`gClipSV`, `gClipGV` in session.h); taking out and emptying are done on
// the lists themselves.

/// Students, each once, and shows the clipboard.
void AddClipList(const QStringList& students);
/// Staff, each once.
void AddClipList2(const QStringList& staff);
