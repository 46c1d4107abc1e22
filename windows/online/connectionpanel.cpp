#include "windows/online/connectionpanel.h"

#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/common/lostsecret.h"
#include "rules/common/session.h"
#include "widgets/icons.h"
#include "widgets/passwordbox.h"
#include "widgets/scrolled.h"

ConnectionPanel::ConnectionPanel(online::Site site, const QString& heading,
                                 std::function<void(const sql::Login&)> connectWith)
    : QGroupBox(heading) {
  const sql::Login login = online::readLogin(site);
  auto* form = new QFormLayout(this);
  const auto add = [&](const char* name, const QString& caption, QLineEdit* box, const QString& text) {
    box->setObjectName(name);
    box->setText(text);
    box->setEnabled(gIsAdmin);
    form->addRow(caption, box);
    return box;
  };
  QLineEdit* server = add("server", "Máy &chủ:", new QLineEdit, login.server);
  QLineEdit* database = add("database", "CS&DL:", new QLineEdit, login.database);
  QLineEdit* user = add("user", "&Người dùng:", new QLineEdit, login.user);
  QLineEdit* password =
      add("password", "&Mật khẩu:", new ui::PasswordBox, gIsAdmin ? login.password : QString());

  auto* lost = new QLabel(lostSecretText("Mật khẩu kết nối"));
  lost->setWordWrap(true);
  lost->setStyleSheet("color: #c62828");
  form->addRow(QString(), lost);
  lost->setVisible(online::isPasswordLost(site));
  if (!gIsAdmin) {
    form->addRow(QString(), new QLabel("Chỉ người quản trị (ADMIN) mới đổi được kết nối."));
    return;
  }
  if (!lost->isHidden()) password->setFocus();

  auto* button = new QPushButton(ui::icon("database"), "Kết nối");
  button->setObjectName("connect");
  button->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  form->addRow(QString(), button);
  connect(password, &QLineEdit::returnPressed, button, &QPushButton::click);
  connect(button, &QPushButton::clicked, this, [=] {
    connectWith(
        {server->text().trimmed(), database->text().trimmed(), user->text().trimmed(), password->text()});
    lost->setVisible(!lost->isHidden() && online::isPasswordLost(site));
  });
}

QWidget* stackPanels(std::initializer_list<QWidget*> panels) {
  auto* tab = new QWidget;
  auto* column = new QVBoxLayout(tab);
  for (QWidget* panel : panels) {
    panel->setMaximumWidth(panel->fontMetrics().averageCharWidth() * 95);
    column->addWidget(panel);
  }
  column->addStretch();
  return ui::scrolled(tab);
}
