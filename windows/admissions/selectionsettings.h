#pragma once
#include <QDialog>

#include "grid/grid.h"
#include "rules/admissions/selection.h"

class QCheckBox;

/// "Tuỳ biến xét tuyển": a condition and a place in the sort order for each column of the selection list.
class ts_Xettrungtuyen : public QDialog {
  Q_OBJECT
 public:
  explicit ts_Xettrungtuyen(grid::Grid& list, QWidget* parent = nullptr);

 signals:
  /// These rows, by their keys, fail a condition.
  void ruledOut(const QSet<QString>& applicants);
  void reset();

 private:
  void addButtons();
  void followEdit(int row, int column);
  admissions::ColumnRules rules() const;
  void ApplySelectionConditions();
  void SortByPriorities();

  grid::Grid& list_;
  grid::Grid* grid_;
  QCheckBox* renumber_;
  admissions::ColumnRules seen_;
};
