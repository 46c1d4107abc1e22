#include "program/shell/frmdnload.h"

#include <QApplication>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include "program/common/audit.h"
#include "program/common/messages.h"
#include "program/shell/updateinstaller.h"
#include "system/machine.h"

frmDnLoad::frmDnLoad(const QString& address, QWidget* owner)
    : QDialog(owner), address_(new QLabel(address)), bar_(new QProgressBar) {
  setWindowTitle("Tải bản nâng cấp");
  setModal(true);
  auto* cancel = new QPushButton("&Hủy");
  connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(address_);
  layout->addWidget(bar_);
  layout->addWidget(cancel, 0, Qt::AlignRight);
  setMinimumWidth(420);
}

bool frmDnLoad::showProgress(qint64 done, qint64 total) {
  bar_->setRange(0, total > 0 ? 1000 : 0);
  if (total > 0) bar_->setValue(int(done * 1000 / total));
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
    installer = shell::fetchInstaller(
        address, folder.path(), [&](qint64 done, qint64 total) { return window.showProgress(done, total); });
  } catch (const std::runtime_error& failure) {
    ShowErrorMsg("Không download thành công, kiểm tra lại đường dẫn.\n" + QString::fromUtf8(failure.what()));
    return false;
  }
  if (installer.isEmpty()) return false;
  if (!AskYesNo("Tiến trình sẽ tự động tắt phần mềm và cài đặt file nâng cấp. \nBạn chắc chắn nâng cấp?"))
    return true;
  WriteAudit("Nâng cấp phần mềm -> " + address);
  folder.setAutoRemove(false);
  if (!sys::openExternally(installer)) {
    ShowErrorMsg("Không mở được file nâng cấp: " + installer);
    return false;
  }
  QApplication::closeAllWindows();
  return true;
}
