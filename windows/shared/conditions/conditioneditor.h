#pragma once
#include <QWidget>

#include "grid/grid.h"
#include "rules/statistics/conditions.h"

class QButtonGroup;
class QLineEdit;

/// Puts conditions together: boxes for field, operator and value, and the list of those that were added, in
/// which brackets and joints can be changed. It shows its refusals itself.
class ConditionEditor : public QWidget {
  Q_OBJECT
 public:
  explicit ConditionEditor(QWidget* parent = nullptr);

  /// Offers these of a table's `searchableFields`, and keeps the rows unless the table is another. A single
  /// field is chosen at once.
  void setFields(const QString& table, QList<RecordField> fields);
  /// As they stand; `statistics::conditionOf` tests their brackets.
  statistics::ConditionRows rows() const;
  void setRows(const statistics::ConditionRows& rows);
  grid::Grid& list() { return *list_; }

 signals:
  void cleared();  ///< by the user

 private:
  const RecordField* chosenField() const;
  void offerForField();
  void add();
  void remove();
  void takeEdit(int row, int column);
  void showRows();

  QString table_;
  QList<RecordField> offered_;
  statistics::ConditionRows rows_;
  ui::ComboList *field_, *comparison_, *chosenValue_;
  QLineEdit* typedValue_;
  QButtonGroup* joint_;
  grid::Grid* list_;
};
