#include "windows/shell/tools/updatedownload.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include "rules/administration/updateinstaller.h"
#include "rules/common/audit.h"
#include "rules/common/messages.h"
#include "system/machine.h"

namespace {

constexpr int kWidth = 420;

/// Puts a checked installer where its user finds it when he wants to update.
void keepForLater(const QString& installer) {
  const QDir folder(QStandardPaths::writableLocation(QStandardPaths::DownloadLocation));
  const QString kept = folder.filePath(QFileInfo(installer).fileName());
  folder.mkpath(".");
  QFile::remove(kept);
  if (!QFile::rename(installer, kept)) return ShowErrorMsg("Không lưu được file nâng cấp: " + kept);
  ShowInfoMsg("File nâng cấp để cài đặt sau nằm tại: " + kept);
}

}  // namespace

frmDnLoad::frmDnLoad(const QString& address, QWidget* owner)
    : QDialog(owner), amount_(new QLabel("Downloading... Please Wait...")), bar_(new QProgressBar) {
  setWindowTitle("Tải bản nâng cấp");
  setModal(true);
  auto* from = new QLabel(fontMetrics().elidedText(address, Qt::ElideMiddle, kWidth));
  from->setToolTip(address);
  auto* cancel = new QPushButton("&Hủy");
  connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(from);
  layout->addWidget(bar_);
  auto* below = new QHBoxLayout;
  layout->addLayout(below);
  below->addWidget(amount_, 1);
  below->addWidget(cancel);
  setMinimumWidth(kWidth);
}

bool frmDnLoad::showProgress(qint64 done, qint64 total) {
  bar_->setRange(0, total > 0 ? 1000 : 0);
  if (total > 0) {
    bar_->setValue(int(done * 1000 / total));
    const auto size = [this](qint64 bytes) {
      return locale().formattedDataSize(bytes, 1, QLocale::DataSizeTraditionalFormat);
    };
    amount_->setText(size(done) + " / " + size(total));
  }
  QApplication::processEvents();  // the window is modal: only its own button can be pressed
  return isVisible();
}

bool frmDnLoad::ShowDownLoad(const QString& address, QWidget* owner) {
  // A folder of its own, which nobody else can write: what was checked is what runs.
  QTemporaryDir folder;
  QString installer;
  try {
    if (!folder.isValid()) throw std::runtime_error(folder.errorString().toStdString());
    frmDnLoad window(address, owner);
    window.show();
    installer = administration::fetchInstaller(
        address, folder.path(), [&](qint64 done, qint64 total) { return window.showProgress(done, total); });
  } catch (const Refusal& refusal) {
    ShowErrorMsg(QString::fromUtf8(refusal.what()));
    return false;
  } catch (const std::runtime_error& failure) {
    ShowErrorMsg("Không download thành công, kiểm tra lại đường dẫn.\n" + QString::fromUtf8(failure.what()));
    return false;
  }
  if (installer.isEmpty()) return false;
  if (!AskYesNo("Tiến trình sẽ tự động tắt phần mềm và cài đặt file nâng cấp. \nBạn chắc chắn nâng cấp?")) {
    keepForLater(installer);
    return true;
  }
  WriteAudit("Nâng cấp phần mềm -> " + address);
  folder.setAutoRemove(false);
  if (!sys::openExternally(installer)) {
    ShowErrorMsg("Không mở được file nâng cấp: " + installer);
    return false;
  }
  QApplication::closeAllWindows();
  return true;
}
