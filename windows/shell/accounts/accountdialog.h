#pragma once
#include <QDialog>

#include "rules/administration/accounts.h"

class QCheckBox;
class QLineEdit;

/// "Tài khoản và quyền truy cập": one person's account and a new password, as the staff list opens it. Scope
/// and rights are given in the accounts window.
class udeUserRight : public QDialog {
  Q_OBJECT
 public:
  explicit udeUserRight(const QString& staff, QWidget* parent = nullptr);
  void accept() override;
  QLineEdit& account() { return *account_; }

 private:
  administration::Account person_;
  QLineEdit* account_;
  QCheckBox* newPassword_;
};
