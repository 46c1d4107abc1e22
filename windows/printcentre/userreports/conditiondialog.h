#pragma once
#include <QDialog>

#include "rules/printcentre/userreport.h"

class ConditionEditor;
class QLineEdit;

/// "Xác lập điều kiện lọc dữ liệu": what the values of one report column must meet. Accepting it writes name
/// and rows into the column; a condition that cannot be run is refused, and the window stays open.
class ConditionDialog : public QDialog {
  Q_OBJECT
 public:
  ConditionDialog(printcentre::ReportColumn& column, const RecordField& field, QWidget* owner);
  void accept() override;

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  printcentre::ReportColumn& column_;
  QLineEdit* name_;
  ConditionEditor* editor_;
};
