#pragma once
#include "rules/common/joining.h"
#include "rules/statistics/search.h"

// Lists that are kept under a title for everybody (`udeBaoCao`): the students of a clipboard, and searches.
// Who stores, renames or deletes one needs the right to edit on the command that stores its kind.

namespace statistics {

enum class ListKind : quint8 { Students = 1, Search = 2 };
/// "clip_luu" or "rep_tke".
QString commandOf(ListKind kind);

struct StoredList {
  qint64 id = 0;
  QString title;
};
/// The oldest first.
QList<StoredList> storedLists(ListKind kind);

/// Both give the new row's id.
qint64 storeStudents(const QString& title, const QStringList& students);
qint64 storeSearch(const QString& title, const Search& search);

/// The students of a stored list that the user may see. Refuses, as `storedSearch` does, a list that is gone.
QStringList storedStudents(qint64 id);
Search storedSearch(qint64 id);

void renameStoredLists(ListKind kind, QList<Edited<StoredList>>& lists);
void deleteStoredList(ListKind kind, qint64 id);

}  // namespace statistics
