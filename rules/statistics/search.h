#pragma once
#include "rules/common/mainwindow.h"
#include "rules/statistics/conditions.h"
#include "sql/recordset.h"

// Searches among the records of students and staff. Whoever wrote a search, it finds only what the current
// user may see.

namespace statistics {

inline constexpr char kSearchCommand[] = "rep_tke";

enum class Persons : quint8 { Students, Applicants, Staff };
QString tableOf(Persons persons);

/// Everything that says which records are meant, so that it means the same at another time.
struct Search {
  Persons persons = Persons::Students;
  QString node;  ///< what the codes begin with; of staff the unit or section

  // Of students and applicants only.
  int level = 0, mode = 0;  ///< weights in the categories "CD" and "HT"; 0 for all
  ListChoice lists;

  ConditionRows rows;
};

/// Whether a search is made in the place of another one or within it. Of two cohorts one is the other as soon
/// as they share a class: one may have got a class since.
bool isWithin(const Search& one, const Search& other);

/// Codes that begin so; all for the empty code.
Condition codesUnder(const QString& column, const QString& node);
/// The same under a node that is chosen in the tree: of a cohort, whose code is its major's, only its
/// classes. The column holds codes of classes or students.
Condition underChosen(const QString& column, const QString& node);
/// On the table of the search's persons, within the user's scope.
Condition conditionOf(const Search& search);

/// The column `mahs` and these fields of the records that pass, by class or unit and in the order of its
/// list.
sql::Recordset findRecords(Persons persons, const Condition& where, const QList<RecordField>& fields);

QString storedForm(const Search& search);
/// Refuses what `storedForm` didn't write, such as the statements that earlier versions stored.
Search searchFromStored(const QString& stored);

}  // namespace statistics
