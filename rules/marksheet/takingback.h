#pragma once
#include "rules/grades/entry/markstore.h"

// What is entered in the mark sheet is stored at once, also a block that was pasted over the wrong class. So
// an action can be taken back afterwards: its students' rows are written again as they were.

namespace marksheet {

/// An action as the user entered it, and what its students had before and after it.
struct StoredEntry {
  struct State {
    QHash<QString, QList<sql::Params>> marks;  ///< rows by student
    QHash<QString, QString> notes;
    bool isSame(const State& other, const QString& student) const;
  };

  grades::MarkEntry entry;
  QList<grades::MarkEdit> edits;
  QStringList noted;  ///< whose note was typed
  State before, after;
  NameOf nameOf;  ///< as the user saw them; see `grades::StoreOptions`

  QStringList students() const;
};

/// Grows when an action is stored or taken back, and where that may be: its line broke in the commit.
inline int gEntriesStored = 0;

/// Runs what stores the action, in one transaction with the reading of the rows. Those whom it left as they
/// were are left out of it then.
void storeAsEntry(StoredEntry& action, const std::function<void()>& store);
/// Writes the old rows again: marks, means and results, and notes. What the web shows was decided apart, and
/// stays. Refuses without the right to enter them, when a column was locked since, and when somebody's rows
/// were changed since. Of several students those who have left meanwhile, or the sheet, are left out and
/// named: `shown` are those who still stand on it.
void takeBack(StoredEntry action, const QStringList& shown);

}  // namespace marksheet
