#include "windows/shell/start/connectiondialog.h"

#include <QAction>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "rules/administration/connectionfile.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"

udeServer::udeServer(QWidget* parent) : QDialog(parent) {
  setWindowTitle("Kết nối cơ sở dữ liệu");
  auto* layout = new QGridLayout(this);
  const char* captions[] = {"Máy chủ", "Cơ sở dữ liệu", "Người dùng", "Mật khẩu"};
  const QString values[] = {gSqlLogin.server, gSqlLogin.database, gSqlLogin.user, gSqlLogin.password};
  for (int i = 0; i < 4; ++i) {
    boxes_[i] = new QLineEdit(values[i]);
    boxes_[i]->setMinimumWidth(300);
    marks_[i] = new QLabel;
    layout->addWidget(new QLabel(captions[i]), i, 0);
    layout->addWidget(boxes_[i], i, 1);
    layout->addWidget(marks_[i], i, 2);
  }
  boxes_[0]->setPlaceholderText("máy chủ\\instance, hoặc \"embedded\"");
  boxes_[1]->setPlaceholderText("tên CSDL, hoặc đường dẫn tệp");
  boxes_[3]->setEchoMode(QLineEdit::Password);
  QAction* chooseFile = boxes_[1]->addAction(ui::icon("folder"), QLineEdit::TrailingPosition);
  chooseFile->setToolTip("Chọn tệp dữ liệu");
  connect(chooseFile, &QAction::triggered, this, [this] {
    const QString path = ui::dialogs().openFile("Chọn tệp dữ liệu", "Dữ liệu (*.db)", boxes_[1]->text());
    if (!path.isEmpty()) boxes_[1]->setText(path);
  });
  const auto showFileChoice = [this, chooseFile] {
    chooseFile->setVisible(sql::Login{.server = boxes_[0]->text().trimmed()}.isEmbedded());
  };
  connect(boxes_[0], &QLineEdit::textChanged, this, showFileChoice);
  // The stored password is for its own server only: anybody at the machine can open this window.
  connect(boxes_[0], &QLineEdit::textEdited, this, [this] {
    if (boxes_[3]->text().isEmpty() || boxes_[3]->text() != gSqlLogin.password) return;
    boxes_[3]->clear();
    boxes_[3]->setPlaceholderText("nhập lại cho máy chủ mới");
  });
  showFileChoice();

  auto* buttons = new QHBoxLayout;
  auto* save = new QPushButton("Lưu và kết nối");
  auto* compare = new QPushButton("Kiểm tra giá trị mặc định");
  auto* close = new QPushButton("Đóng");
  save->setDefault(true);
  for (QPushButton* button : {compare, save, close}) buttons->addWidget(button);
  layout->setRowMinimumHeight(4, 8);
  layout->addLayout(buttons, 5, 0, 1, 3);
  connect(save, &QPushButton::clicked, this, &udeServer::saveAndConnect);
  connect(compare, &QPushButton::clicked, this, &udeServer::compareWithReference);
  connect(close, &QPushButton::clicked, this, &QDialog::reject);
}

void udeServer::takeBoxes() {
  gSqlLogin = {boxes_[0]->text().trimmed(), boxes_[1]->text().trimmed(), boxes_[2]->text().trimmed(),
               boxes_[3]->text()};
  closeConnections();
}

void udeServer::saveAndConnect() {
  takeBoxes();
  try {
    // Written before the connection is tried: a server that is down now will be up tomorrow.
    administration::writeLogin(iniFile(), gSqlLogin);
  } catch (const std::exception& failure) {
    ShowErrorMsg(QString::fromUtf8(failure.what()));  // what was typed holds for today all the same
  }
  try {
    db();
    accept();
  } catch (const std::exception& failure) {
    ShowErrorMsg("Không mở được Cơ sở dữ liệu\n" + QString::fromUtf8(failure.what()));
  }
}

void udeServer::compareWithReference() {
  takeBoxes();
  if (gSqlLogin.server.isEmpty()) return ShowErrorMsg("Nhập tên máy chủ để kiểm tra giá trị mặc định.");
  const QString path = administration::referenceFile(gSqlLogin.server);
  if (!QFileInfo::exists(path))
    return ShowErrorMsg(
        "Không xác định được dữ liệu mặc định.\nLiên hệ người quản trị Admin để được hỗ trợ.");

  // The reference carries no password: what everybody in the network may read holds no secret.
  const sql::Login reference = administration::readLogin(sys::SettingsFile(path));
  const QString expected[] = {reference.server, reference.database, reference.user};
  bool allEqual = true;
  for (int i = 0; i < 3; ++i) {
    const bool equal = boxes_[i]->text() == expected[i];
    allEqual = allEqual && equal;
    marks_[i]->setText(equal ? "OK" : "!OK");
    marks_[i]->setStyleSheet(equal ? "color: blue" : "color: red");
  }
  if (allEqual ||
      !AskYesNo(
          "Thông tin kết nối không khớp với dữ liệu mặc định.\nBạn có muốn cập nhật giá trị mặc định không?"))
    return;
  for (int i = 0; i < 3; ++i) {
    boxes_[i]->setText(expected[i]);
    marks_[i]->setText("OK");
    marks_[i]->setStyleSheet("color: blue");
  }
}
