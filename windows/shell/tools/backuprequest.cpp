#include "windows/shell/tools/backuprequest.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>
#include <chrono>

#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"

namespace {

// Rows of the settings table that the service at the server shares with this window.
const QString kAccepts = "NhanYeuCauBackup", kRequest = "YeucauBackup", kLast = "backupGanNhat";
constexpr int kFailed = 0, kRequested = 1, kDone = 2, kWorking = 3;

constexpr int kPatience = 50;  ///< polls
const QColor kBad(Qt::red), kGood(Qt::blue);

}  // namespace

udeBackup::udeBackup() : status_(new QLabel), last_(new QLabel), request_(new QPushButton("Gửi yêu cầu")) {
  setWindowTitle("Yêu cầu SERVER tạo Backup dữ liệu");
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(status_);
  layout->addWidget(last_);
  layout->addWidget(request_, 0, Qt::AlignRight);
  setMinimumWidth(380);
  timer_.setInterval(std::chrono::seconds(5));
  const auto slotFor = [this](void (udeBackup::*action)()) {
    return [this, action] {
      try {
        (this->*action)();
      } catch (const std::exception& failure) {
        timer_.stop();
        ShowError(failure, "udeBackup");
      }
    };
  };
  connect(&timer_, &QTimer::timeout, this, slotFor(&udeBackup::poll));
  connect(request_, &QPushButton::clicked, this, slotFor(&udeBackup::request));

  showLastBackup();
  const bool accepts = GetConfig(kAccepts, "0") == "1";
  const bool working = accepts && GetConfig(kRequest, "0").toInt() == kWorking;
  request_->setEnabled(accepts && !working);
  if (!accepts) {
    showStatus("SERVER không nhận yêu cầu.", kBad);
  } else if (working) {
    showStatus("SERVER đang backup, không nhận yêu cầu.", kBad);
    timer_.start();
  } else {
    showStatus("SERVER đang sẵn sàng tạo Backup.", kGood);
  }
}

QString udeBackup::status() const { return status_->text(); }
bool udeBackup::mayRequest() const { return request_->isEnabled(); }

void udeBackup::showStatus(const QString& text, const QColor& colour) {
  status_->setText(text);
  status_->setStyleSheet("color: " + colour.name());
}

void udeBackup::showLastBackup() { last_->setText("Backup gần nhất: " + GetConfig(kLast, "Chưa xác định")); }

void udeBackup::request() {
  WriteAudit(windowTitle() + " -> Gửi yêu cầu");
  if (GetConfig(kAccepts, "0") != "1") {
    timer_.stop();
    return ShowErrorMsg("Server không tiếp nhận yêu cầu của bạn.");
  }
  SetConfig(kRequest, QString::number(kRequested), gNhanVien);
  request_->setEnabled(false);
  showStatus("SERVER đang Backup ...", kGood);
  timer_.start();
}

void udeBackup::finish(const QString& text, const QColor& colour) {
  timer_.stop();
  showStatus(text, colour);
  showLastBackup();
}

void udeBackup::poll() {
  const QString answer = GetConfig(kRequest);
  if (answer == QString::number(kDone)) return finish("Đã Backup thành công tại SERVER.", kGood);
  const bool late = ++polls_ == kPatience;
  if (late || answer == QString::number(kFailed)) {
    finish("Quá trình tạo Backup không thành công.", kBad);
    if (late) ShowErrorMsg("Server phản hồi quá chậm. Ngắt kết nối");
    return;
  }
  showStatus("SERVER đang Backup ...", kGood);
}
