#include "program/common/messages.h"

#include <QApplication>

#include "program/common/session.h"
#include "widgets/dialogs.h"

namespace {

/// A window may have set the hourglass; a box wants the arrow, and it stays.
void resetPointer() {
  while (QApplication::overrideCursor()) QApplication::restoreOverrideCursor();
}

}  // namespace

void ShowErrorMsg(const QString& text) {
  resetPointer();
  ui::dialogs().error(gTieuDe, text);
}

void ShowError(const std::exception& failure, const QString& tag) {
  const QString text = QString::fromUtf8(failure.what());
  ShowErrorMsg(dynamic_cast<const Refusal*>(&failure) ? text : text + " - " + tag);
}

bool AskYesNo(const QString& question) {
  resetPointer();
  return ui::dialogs().question(gTieuDe, question);
}

void ShowInfoMsg(const QString& text) {
  resetPointer();
  ui::dialogs().information(gTieuDe, text);
}

void ShowNoRightMsg() { ShowInfoMsg("Bạn không có quyền thực hiện chức năng này"); }

bool AskSaveChanges(bool& changed) {
  const bool ask = std::exchange(changed, false);
  if (!ask) return false;
  resetPointer();
  return ui::dialogs().decision(gTieuDe, "Dữ liệu có thay đổi. Có lưu lại hay không ?");
}
