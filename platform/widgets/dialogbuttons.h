#pragma once
#include <QDialog>
#include <QDialogButtonBox>

namespace ui {

/// The two buttons that accept and reject a dialog, for the caller to lay out.
inline QDialogButtonBox* closingButtons(QDialog& dialog, const QString& accept, const QString& reject) {
  auto* buttons = new QDialogButtonBox;
  buttons->addButton(accept, QDialogButtonBox::AcceptRole);
  buttons->addButton(reject, QDialogButtonBox::RejectRole);
  QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
  return buttons;
}

}  // namespace ui
