#include "windows/shell/tools/backupdialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "rules/common/audit.h"
#include "rules/common/backup/backup.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "widgets/dialogs.h"
#include "widgets/progress.h"
#include "windows/base/guarded.h"

namespace {

bool mayBackUp() { return allows(GetRight("dbzip"), Right::Edit); }

}  // namespace

udeBkup::udeBkup(QWidget* parent)
    : QDialog(parent),
      folder_(new QLineEdit(iniFile().read("Option", "pathbackup"))),
      automatic_(new QCheckBox("Tự động sao lưu")),
      zip_(new QCheckBox("Zip sau khi backup")) {
  setWindowTitle("Sao lưu dữ liệu");
  automatic_->setChecked(iniFile().read("Option", "pathbackupAuto", "0") == "1");
  folder_->setMinimumWidth(340);
  auto* choose = new QPushButton("Chọn...");
  connect(choose, &QPushButton::clicked, this, [this] {
    const QString chosen = ui::dialogs().chooseFolder("Chọn thư mục", folder_->text());
    if (!chosen.isEmpty()) folder_->setText(chosen);
  });
  for (QWidget* choice : QList<QWidget*>{folder_, choose, automatic_}) choice->setEnabled(mayBackUp());
  auto* buttons = new QDialogButtonBox;
  QPushButton* start = buttons->addButton("Backup", QDialogButtonBox::ActionRole);
  connect(start, &QPushButton::clicked, this, &udeBkup::backUp);
  connect(buttons->addButton("&Xong", QDialogButtonBox::RejectRole), &QPushButton::clicked, this,
          &udeBkup::accept);

  auto* layout = new QGridLayout(this);
  layout->addWidget(new QLabel("Thư mục sao lưu"), 0, 0);
  layout->addWidget(folder_, 0, 1);
  layout->addWidget(choose, 0, 2);
  layout->addWidget(automatic_, 1, 1, 1, 2);
  layout->addWidget(zip_, 2, 1, 1, 2);
  auto* missing = new QLabel("Bản sao không chứa ảnh hồ sơ, báo cáo và mẫu in riêng, tệp machine.key.");
  missing->setWordWrap(true);
  layout->addWidget(missing, 3, 0, 1, 3);
  layout->addWidget(buttons, 4, 0, 1, 3);
  choose->setAutoDefault(false);
  start->setDefault(true);
}

void udeBkup::keepChoices() {
  if (!mayBackUp()) return;
  iniFile().write("Option", "pathbackup", folder_->text().trimmed());
  iniFile().write("Option", "pathbackupAuto", automatic_->isChecked() ? "1" : "0");
}

void udeBkup::accept() {
  guarded("udeBkup", [&] {
    keepChoices();
    QDialog::accept();
  });
}

void udeBkup::backUp() {
  if (!mayBackUp()) return ShowNoRightMsg();
  const QString folder = folder_->text().trimmed();
  if (folder.isEmpty()) return ShowErrorMsg("Phải chọn đường dẫn lưu trữ CSDL trong Tuỳ chọn hệ thống");
  WriteAudit(windowTitle() + " -> Backup");
  ui::showWaiting();
  try {
    keepChoices();
    const Backup backup = BackupDatabase(db(), folder, zip_->isChecked());
    QString text = backup.told();
    if (zip_->isChecked()) text += backup.zipped ? "\nZiped " : "\nNot Zip";
    ShowInfoMsg(text);
  } catch (const std::exception& failure) {
    ShowErrorMsg("Không sao lưu được CSDL\n" + QString::fromUtf8(failure.what()));
  }
}
