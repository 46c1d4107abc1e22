#include "windows/printcentre/userreports/conditiondialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "rules/common/messages.h"
#include "widgets/dialogbuttons.h"
#include "windows/shared/conditions/conditioneditor.h"

ConditionDialog::ConditionDialog(printcentre::ReportColumn& column, const RecordField& field, QWidget* owner)
    : QDialog(owner),
      column_(column),
      name_(new QLineEdit(column.conditionName)),
      editor_(new ConditionEditor) {
  setWindowTitle("Xác lập điều kiện lọc dữ liệu");
  name_->setObjectName("txtTen");
  editor_->setFields(column.table, {field});
  editor_->setRows(column.condition);

  auto* caption = new QLabel(column.caption);
  auto* buttons = ui::closingButtons(*this, "Cập nhật", "Xong");
  auto* form = new QFormLayout(this);
  form->addRow("Xác lập điều kiện cho thông tin:", caption);
  form->addRow("Tên điều kiện:", name_);
  form->addRow(editor_);
  form->addRow(buttons);
  resize(560, 440);
}

/// Enter in the editor's boxes adds a row, and no more.
void ConditionDialog::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) QDialog::keyPressEvent(event);
}

void ConditionDialog::accept() {
  try {
    const statistics::ConditionRows rows = editor_->rows();
    const QString name = name_->text().trimmed();
    if (!rows.isEmpty() && name.isEmpty()) throw Refusal("Phải xác định tên gọi điều kiện");
    statistics::conditionOf(column_.table, rows);
    column_.condition = rows;
    column_.conditionName = rows.isEmpty() ? QString() : name;
    QDialog::accept();
  } catch (const std::exception& failure) {
    ShowError(failure, "SelectDieuKien");
  }
}
