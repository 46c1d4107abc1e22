#pragma once
#include <QWidget>

#include "grid/grid.h"
#include "rules/online/moodle/accounts.h"

class QLineEdit;

/// Lets the tick of a heading go to the rows under it, and to all where another heading follows at once. What
/// a search hides stays as it is.
void spreadTicks(grid::Grid& grid);
/// Those that no search hides, without headings.
QList<int> tickedRows(const grid::Grid& grid);

/// Students or their accounts by classes, to be searched and ticked.
class AccountList : public QWidget {
 public:
  static QList<grid::Column> columns(const QString& loginCaption = "Account");
  /// Takes over a grid with such columns.
  explicit AccountList(grid::Grid* grid);

  /// `subject` stands behind the list's title.
  void fill(const QList<moodle::Account>& accounts, const QString& subject);
  void clear() { fill({}, {}); }
  // Of the rows that no search hides; they refuse when none is ticked.
  QStringList tickedStudents() const;
  QList<qint64> tickedAccounts() const;
  QString tickedNames() const;  ///< a line for each, for the question before they go

 private:
  void search();
  QList<int> picked() const;

  grid::Grid* grid_;
  QLineEdit* search_;
  const QString title_;
};
