#pragma once
#include <QHash>

#include "rules/plans/planrows.h"

// The mark columns of a class and course unit, which teachers are given and the web portal shows.

namespace plans {

struct MarkColumn {
  static constexpr int kKey = 5;
  /// As shares name it: a component of the formula, or an added column's caption and key.
  QString name;
  QString caption;
  QString formula;  ///< of a computed component
  bool isAdded = false;

  /// As marks and locks name it.
  QString key() const { return isAdded ? name.right(kKey) : name; }
};

/// For each of the plan rows, by its ID: the test columns that the class added, then the components of the
/// unit's formula. One statement, and one for each major.
QHash<qint64, QList<MarkColumn>> markColumnsOf(const QList<PlanRow>& rows);

/// What one column holds for a class, or study group, and unit.
struct ColumnState {
  bool marked = false;  ///< its highest mark is above 0 and at most 10
  /// As `kShownOnWeb` has it. Of a group all marks are shown: its members' own classes may show some already.
  bool published = false;
};
/// The states of the columns of the rows' classes and units. One statement for each major, and one for each
/// that has members in their groups.
class ColumnStates {
 public:
  explicit ColumnStates(const QList<PlanRow>& rows);
  ColumnState of(const PlanRow& row, const MarkColumn& column) const;

 private:
  struct Marks {
    double highest = 0;
    int shown = 0, hidden = 0;
  };
  void read(const QString& owner, const QString& marks, const Condition& whose);

  QHash<QString, Marks> marks_;
};

struct Publication {
  QString classCode;  ///< or a study group
  QString unit;
  QString column;  ///< its key
  bool published = false;
};
/// Lets the web portal show the marks of these columns, or no longer, with a row in the audit trail for each.
/// They are those of everybody who takes the unit there, wherever he comes from.
void publishColumns(const QList<Publication>& changes);

}  // namespace plans
