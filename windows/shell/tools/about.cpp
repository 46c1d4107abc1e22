#include "windows/shell/tools/about.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QSysInfo>
#include <QVBoxLayout>

#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/texts/texts.h"
#include "system/machine.h"
#include "windows/base/commands.h"

about::about(QWidget* parent) : QDialog(parent) {
  setWindowTitle("Giới thiệu");
  auto* title = new QLabel(gTenPhanMem);
  QFont font = title->font();
  font.setPointSizeF(font.pointSizeF() * 1.4);
  font.setBold(true);
  title->setFont(font);

  auto* buttons = new QDialogButtonBox;
  buttons->addButton("Đóng", QDialogButtonBox::RejectRole)->setDefault(true);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  // Deletes timetable data, which is the administrator's alone.
  if (gIsAdmin) {
    QPushButton* timetable = buttons->addButton("DataTKB", QDialogButtonBox::ActionRole);
    connect(timetable, &QPushButton::clicked, this, [this] {
      accept();  // a modal window would keep the other one from being used
      runCommand("cc_xoatkb", currentChoice());
    });
  }

  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(28, 24, 28, 16);
  layout->setSpacing(10);
  layout->addWidget(title);
  layout->addWidget(new QLabel("Velmoran " + gVersion + " - " + QSysInfo::prettyProductName()));
  layout->addWidget(new QLabel("Đơn vị sử dụng: " + JoinLines(gDonVi)));
  if (const QString page = iniFile().read("Update", "Page"); !page.isEmpty()) {
    auto* link = new QLabel("<a href='update'>Thông tin cập nhật</a>");
    link->setTextFormat(Qt::RichText);
    connect(link, &QLabel::linkActivated, this, [page] {
      if (!sys::openExternally(page)) ShowErrorMsg("Không mở được trang " + page);
    });
    layout->addWidget(link);
  }
  layout->addSpacing(10);
  layout->addWidget(buttons);
}
