#include "windows/shell/accounts/accountdialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "widgets/dialogbuttons.h"
#include "windows/shell/accounts/newpasswords.h"

udeUserRight::udeUserRight(const QString& staff, QWidget* parent)
    : QDialog(parent), account_(new QLineEdit), newPassword_(new QCheckBox("Cấp mật khẩu mới khi lưu")) {
  const QList<administration::Account> found = administration::loadAccounts(staff);
  if (staff.isEmpty() || found.size() != 1) throw Refusal("Chọn một cán bộ trước.");
  person_ = found.first();

  setWindowTitle("Tài khoản và quyền truy cập");
  account_->setText(person_.account);
  account_->setMaxLength(50);
  account_->setMinimumWidth(260);
  newPassword_->setChecked(!person_.hasPassword);
  newPassword_->setEnabled(person_.hasPassword);
  const QString scope = administration::scopeName(person_.scope);

  auto* layout = new QFormLayout(this);
  layout->addRow("Cán bộ", new QLabel(person_.staff + " - " + person_.name));
  layout->addRow("Phạm vi", new QLabel(scope.isEmpty() ? "Không phân quyền" : scope));
  layout->addRow("Tài khoản", account_);
  layout->addRow("Mật khẩu", newPassword_);
  layout->addRow(ui::closingButtons(*this, "&Lưu", "X&ong"));
}

void udeUserRight::accept() {
  WriteAudit(windowTitle() + " -> " + person_.name + " -> Lưu");
  if (account_->text().trimmed().isEmpty()) return ShowErrorMsg("Phải có tài khoản truy cập");
  QList<administration::Account> accounts{person_};
  administration::Account& changed = accounts.first();
  changed.account = account_->text();
  changed.hasPassword = !newPassword_->isChecked();
  changed.hasWebPassword = true;  // one that was made meanwhile stays
  changed.timetable = changed.entersMarks = {};
  try {
    const QList<administration::NewPassword> made = administration::saveAccounts(accounts);
    QDialog::accept();
    shell::showNewPasswords(made);
  } catch (const administration::AccountTaken&) {
    ShowErrorMsg("Tài khoản truy cập này đã có");
  } catch (const Overtaken& newer) {
    person_.seenAccount = changed.seenAccount;
    account_->setText(changed.account);
    ShowErrorMsg(newer.what());
  } catch (const std::exception& failure) {
    ShowError(failure, "udeUserRight");
  }
}
