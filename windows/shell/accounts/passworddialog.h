#pragma once
#include <QDialog>

namespace ui {
class PasswordBox;
}

/// "Đổi mật khẩu": the current user's own password. Accepted only after it was changed.
class sysPass : public QDialog {
  Q_OBJECT
 public:
  explicit sysPass(QWidget* parent = nullptr);
  void accept() override;
  void type(const QString& old, const QString& fresh, const QString& repeated);

 private:
  ui::PasswordBox* old_;
  ui::PasswordBox* fresh_;
  ui::PasswordBox* repeated_;
};
