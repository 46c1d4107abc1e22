#include "windows/shell/accounts/passworddialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

#include "rules/administration/accounts.h"
#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "sql/connection.h"
#include "widgets/dialogbuttons.h"
#include "widgets/passwordbox.h"

sysPass::sysPass(QWidget* parent)
    : QDialog(parent),
      old_(new ui::PasswordBox),
      fresh_(new ui::PasswordBox),
      repeated_(new ui::PasswordBox) {
  setWindowTitle("Đổi mật khẩu");
  auto* layout = new QFormLayout(this);
  if (administration::mustChangePassword())
    layout->addRow(new QLabel("Mật khẩu này do quản trị cấp: bạn hãy đổi trước khi làm việc."));
  layout->addRow("Mật khẩu cũ", old_);
  layout->addRow("Mật khẩu mới", fresh_);
  layout->addRow("Gõ lại", repeated_);
  old_->setMinimumWidth(260);
  layout->addRow(ui::closingButtons(*this, "&Chấp nhận", "&Hủy"));
}

void sysPass::type(const QString& old, const QString& fresh, const QString& repeated) {
  old_->setText(old);
  fresh_->setText(fresh);
  repeated_->setText(repeated);
}

void sysPass::accept() {
  WriteAudit(windowTitle() + " -> Chấp nhận");
  if (fresh_->text() != repeated_->text()) {
    fresh_->clear();
    repeated_->clear();
    fresh_->setFocus();
    return ShowInfoMsg("Mật khẩu mới gõ bị sai");
  }
  try {
    administration::changeOwnPassword(old_->text(), fresh_->text());
  } catch (const sql::Error& failure) {
    return ShowError(failure, "sysPass");
  } catch (const std::runtime_error& refusal) {
    return ShowInfoMsg(QString::fromUtf8(refusal.what()));
  }
  ShowInfoMsg("Mật khẩu đã được thay đổi");
  QDialog::accept();
}
