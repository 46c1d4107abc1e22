#pragma once
#include <QDialog>

#include "grid/grid.h"
#include "rules/admissions/selection.h"

class QCheckBox;

/// The rows of the selection list, by their keys, that fail a condition on one of its shown columns.
QSet<QString> failing(const grid::Grid& list, const admissions::ColumnRules& conditions);

/// "Tuỳ biến xét tuyển": a condition and a place in the sort order for each column of the selection list.
class ts_Xettrungtuyen : public QDialog {
  Q_OBJECT
 public:
  explicit ts_Xettrungtuyen(grid::Grid& list, QWidget* parent = nullptr);

 signals:
  void conditionsChosen(const admissions::ColumnRules& conditions);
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
