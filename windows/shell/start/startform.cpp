#include "windows/shell/start/startform.h"

#include <QApplication>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/administration/accounts.h"
#include "rules/administration/connectionfile.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "system/clock.h"
#include "system/machine.h"
#include "widgets/dialogs.h"
#include "widgets/passwordbox.h"
#include "windows/shell/accounts/passworddialog.h"
#include "windows/shell/start/connectiondialog.h"
#include "windows/shell/start/login.h"

udeStart::udeStart()
    : account_(new QLineEdit),
      password_(new ui::PasswordBox),
      connection_(new QLabel),
      progress_(new QProgressBar),
      logIn_(new QPushButton("Đăng nhập")) {
  setWindowTitle("Velmoran " + gVersion);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(28, 24, 28, 20);
  layout->setSpacing(10);

  const auto addLine = [&](const QString& text, int pointSize, bool bold) {
    if (text.isEmpty()) return;
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setPointSize(pointSize);
    font.setBold(bold);
    label->setFont(font);
    label->setAlignment(Qt::AlignHCenter);
    layout->addWidget(label);
  };
  if (const QPixmap picture(sys::appFolder() + "nenstart.jpg"); !picture.isNull()) {
    auto* label = new QLabel;
    label->setPixmap(picture.scaledToWidth(420, Qt::SmoothTransformation));
    layout->addWidget(label, 0, Qt::AlignHCenter);
  }
  addLine(gTenPhanMem, 15, true);
  addLine("Phiên bản " + gVersion, 9, false);
  // The names of the last login, since nothing can be read from the database yet.
  addLine(JoinLines(iniFile().read("Options", "DonVi")), 11, true);
  addLine(iniFile().read("Options", "DiaChi"), 9, false);
  if (const QString phone = iniFile().read("Options", "DienThoai"); !phone.isEmpty())
    addLine("Điện thoại: " + phone, 9, false);

  auto* form = new QFormLayout;
  account_->setText(iniFile().read("Options", "user", "ADMIN"));
  form->addRow("Người dùng", account_);
  form->addRow("Mật khẩu", password_);
  layout->addSpacing(8);
  layout->addLayout(form);

  connection_->setWordWrap(true);
  connection_->setEnabled(false);
  layout->addWidget(connection_);

  QSizePolicy keepsItsPlace = progress_->sizePolicy();
  keepsItsPlace.setRetainSizeWhenHidden(true);
  progress_->setSizePolicy(keepsItsPlace);
  progress_->setRange(0, 3);
  progress_->hide();
  layout->addWidget(progress_);

  auto* buttons = new QHBoxLayout;
  auto* connectionButton = new QPushButton("Kết nối...");
  auto* quit = new QPushButton("Thoát");
  logIn_->setDefault(true);
  connectionButton->setAutoDefault(false);
  quit->setAutoDefault(false);
  buttons->addWidget(connectionButton);
  buttons->addStretch();
  buttons->addWidget(logIn_);
  buttons->addWidget(quit);
  layout->addLayout(buttons);
  if (const QString address = iniFile().read("Update", "Page"); !address.isEmpty()) {
    auto* link = new QLabel("<a href='update'>Thông tin cập nhật</a>");
    link->setTextFormat(Qt::RichText);
    link->setAlignment(Qt::AlignHCenter);
    layout->addWidget(link);
    connect(link, &QLabel::linkActivated, this, [this, address] { showUpdatePage(address); });
  }

  connect(connectionButton, &QPushButton::clicked, this, &udeStart::askConnection);
  connect(quit, &QPushButton::clicked, this, &QDialog::reject);
  connect(logIn_, &QPushButton::clicked, this, [this] {
    if (DoLogin()) accept();
  });
  showConnection();
  password_->setFocus();
}

void udeStart::showConnection() { connection_->setText(administration::connectionLine(gSqlLogin)); }

void udeStart::askConnection() {
  udeServer dialog(this);
  ui::dialogs().run(dialog);
  showConnection();  // what was typed counts from now on, even when it didn't connect
  password_->setFocus();
}

void udeStart::showUpdatePage(const QString& address) {
  if (!sys::openExternally(address)) ShowErrorMsg("Không mở được trang " + address);
  try {
    SetConfig("xemupdate", sys::today().toString("dd/MM/yyyy"));
  } catch (const sql::Error& failure) {
    // The page can be read without a database, too.
    qWarning("xemupdate: %s", failure.what());
  }
}

/// Drawn at once, as the next step may keep the program waiting for the server.
void udeStart::showStep(int step, const QString& caption) {
  progress_->setValue(step);
  progress_->setFormat(caption);
  progress_->show();
  progress_->repaint();
}

/// Nobody works with a password that the administrator knows.
bool udeStart::changePassword() {
  sysPass dialog(this);
  return ui::dialogs().run(dialog);
}

bool udeStart::DoLogin() {
  if (gSqlLogin.server.isEmpty() || gSqlLogin.database.isEmpty() ||
      (!gSqlLogin.isEmbedded() && gSqlLogin.user.isEmpty())) {
    ShowErrorMsg("Cần chọn cơ sở dữ liệu");
    askConnection();
    return false;
  }
  logIn_->setEnabled(false);
  QApplication::setOverrideCursor(Qt::WaitCursor);
  QString problem;
  bool mustChange = false;
  try {
    showStep(1, "Kết nối máy chủ dữ liệu");
    db();
    showStep(2, "Kiểm tra tài khoản");
    shell::logIn(account_->text(), password_->text());
    mustChange = administration::mustChangePassword();
  } catch (const sql::Error& failure) {
    problem = "Không mở được Cơ sở dữ liệu\n" + failure.message();
  } catch (const std::exception& failure) {
    problem = QString::fromUtf8(failure.what());
  }
  QApplication::restoreOverrideCursor();
  progress_->hide();
  logIn_->setEnabled(true);
  if (problem.isEmpty()) return !mustChange || changePassword();

  ShowErrorMsg(problem);
  password_->setFocus();
  password_->selectAll();
  return false;
}
