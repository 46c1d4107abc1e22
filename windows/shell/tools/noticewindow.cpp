#include "windows/shell/tools/noticewindow.h"

#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "widgets/limitlength.h"
#include "windows/base/closingquestion.h"
#include "windows/base/guarded.h"
#include "windows/shell/tools/updatedownload.h"

QString frmthongbao::gThongBaoDaXem;

frmthongbao::frmthongbao()
    : text_(new QPlainTextEdit), txtPath_(new QLineEdit), notice_(administration::readNotice()) {
  setWindowTitle("Thông báo");
  text_->setPlainText(notice_.text);
  text_->setReadOnly(!gIsAdmin);
  text_->setPlaceholderText("Chưa có thông báo nào.");
  // It comes up by itself, perhaps while somebody types marks.
  setAttribute(Qt::WA_ShowWithoutActivating, !gIsAdmin);
  ui::limitLength(*text_, kLongestSetting);
  txtPath_->setText(notice_.update);
  txtPath_->setMaxLength(kLongestSetting);
  txtPath_->setReadOnly(!gIsAdmin);
  txtPath_->setPlaceholderText("Đường dẫn hoặc địa chỉ web của bộ cài nâng cấp");

  auto* buttons = new QHBoxLayout;
  const auto addButton = [&](const QString& caption, void (frmthongbao::*run)()) {
    auto* button = new QPushButton(caption);
    buttons->addWidget(button);
    connect(button, &QPushButton::clicked, this,
            [this, run] { guarded("frmthongbao", [&] { (this->*run)(); }); });
  };
  const bool canUpdate = !notice_.update.isEmpty();
  if (canUpdate && !gIsAdmin) addButton("Nâng cấp", &frmthongbao::update);
  buttons->addStretch();
  if (gIsAdmin) {
    addButton("Gửi thông báo", &frmthongbao::send);
    askBeforeClosing(*this, {.isChanged = [this] { return isChanged(); },
                             .save = [this] { store(); },
                             .question = "Thông báo chưa gửi. Có gửi không?"});
  } else {
    addButton("Đã xem", &frmthongbao::acknowledge);
    addButton("Để sau", &frmthongbao::postpone);
  }

  auto* layout = new QVBoxLayout(this);
  layout->addWidget(text_, 1);
  if (gIsAdmin) layout->addWidget(new QLabel("Bộ cài nâng cấp kèm theo"));
  layout->addWidget(txtPath_);
  txtPath_->setVisible(gIsAdmin || canUpdate);
  layout->addLayout(buttons);
  resize(fontMetrics().averageCharWidth() * 75, fontMetrics().height() * 20);
}

bool frmthongbao::isChanged() const { return text_->document()->isModified() || txtPath_->isModified(); }

void frmthongbao::store() {
  administration::sendNotice(text_->toPlainText().trimmed(), txtPath_->text().trimmed());
  text_->document()->setModified(false);
  txtPath_->setModified(false);
  WriteAudit(windowTitle() + " -> Gửi thông báo");
}

void frmthongbao::send() {
  store();
  close();
}

void frmthongbao::acknowledge() {
  administration::acknowledge(notice_);
  finish("Đã xem");
}

void frmthongbao::postpone() {
  gThongBaoDaXem = notice_.sent;
  finish("Để sau");
}

void frmthongbao::update() {
  WriteAudit(windowTitle() + " -> Nâng cấp");
  frmDnLoad::ShowDownLoad(txtPath_->text(), this);
}

void frmthongbao::finish(const QString& button) {
  WriteAudit(windowTitle() + " -> " + button);
  close();
}
