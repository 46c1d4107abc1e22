#include "windows/shell/accounts/newpasswords.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "grid/grid.h"
#include "report/preview.h"
#include "reportlib/core/clsreport.h"
#include "rules/common/messages.h"
#include "widgets/dialogs.h"

namespace shell {
namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",      "TT",            30,  grid::Cell::RowNumber, grid::Centred},
    {"mahs",     "Mã",            80},
    {"Hoten",    "Họ và tên",     190},
    {"account",  "Tài khoản",     120},
    {"password", "Mật khẩu mới",  130},
};
// clang-format on

void preview(const grid::Grid& list) {
  try {
    const Printout pages = gReport().GetTemplateReport("matkhaumoi", list, {.TenBaoCao = "MẬT KHẨU MỚI"});
    QDialog dialog;
    dialog.setWindowTitle("In mật khẩu mới");
    dialog.resize(900, 660);
    auto* view = new report::Preview;
    view->setDocument(pages.document);
    auto* layout = new QVBoxLayout(&dialog);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(view);
    ui::dialogs().run(dialog);
  } catch (const std::exception& failure) {
    ShowError(failure, "matkhaumoi");
  }
}

}  // namespace

void showNewPasswords(const QList<administration::NewPassword>& passwords) {
  if (passwords.isEmpty()) return;
  QDialog dialog;
  dialog.setWindowTitle("Mật khẩu mới");
  dialog.resize(700, 420);
  auto* hint = new QLabel(
      "Danh sách này chỉ hiện một lần: hãy in hoặc ghi lại trước khi đóng.\n"
      "Mật khẩu phần mềm phải được đổi ở lần đăng nhập kế tiếp.");
  auto* list = new grid::Grid;
  list->setColumns(kColumns);
  list->setEditable(false);
  list->setCopyAllowed(true);
  for (const administration::NewPassword& made : passwords) {
    const int row = list->addRow(made.staff);
    list->setText(row, "mahs", made.staff);
    list->setText(row, "Hoten", made.name);
    list->setText(row, "account", made.account);
    list->setText(row, "password", made.password);
  }
  list->numberRows();

  auto* buttons = new QDialogButtonBox;
  QPushButton* print = buttons->addButton("In danh sách", QDialogButtonBox::ActionRole);
  buttons->addButton("Đóng", QDialogButtonBox::RejectRole);
  print->setDefault(true);  // a quick Enter must not throw the only list away
  QObject::connect(print, &QPushButton::clicked, list, [list] { preview(*list); });
  QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::accept);

  auto* layout = new QVBoxLayout(&dialog);
  layout->addWidget(hint);
  layout->addWidget(list, 1);
  layout->addWidget(buttons);
  ui::dialogs().run(dialog);
}

}  // namespace shell
