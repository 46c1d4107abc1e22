#include "rules/common/messages.h"

#include "grid/grid.h"
#include "rules/common/foreword.h"
#include "rules/common/session.h"
#include "widgets/dialogs.h"

namespace {

std::function<QString()> gForeword;

QString withForeword(const QString& text) {
  const std::function<QString()> foreword = std::exchange(gForeword, {});
  const QString first = foreword ? foreword() : QString();
  return first.isEmpty() ? text : first + "\n\n" + text;
}

}  // namespace

Foreword::Foreword(std::function<QString()> text) : text_(gForeword, std::move(text)) {}

void ShowErrorMsg(const QString& text) {
  if (!grid::Grid::remark(text)) ui::dialogs().error(gTieuDe, text);
}

void ShowRefusal(const QString& why) {
  if (!grid::Grid::refuse(why)) ui::dialogs().error(gTieuDe, why);
}

void ShowError(const std::exception& failure, const QString& tag) {
  const QString text = QString::fromUtf8(failure.what());
  if (dynamic_cast<const Refusal*>(&failure)) return ShowRefusal(text);
  qWarning("%s: %s", qUtf8Printable(tag), failure.what());
  ShowRefusal(tag.isEmpty() ? text : text + " - " + tag);
}

bool AskYesNo(const QString& question) { return ui::dialogs().question(gTieuDe, withForeword(question)); }

std::optional<bool> AskYesNoOrCancel(const QString& question) {
  return ui::dialogs().decision(gTieuDe, withForeword(question));
}

bool AskLoss(const QString& question) { return ui::dialogs().loss(gTieuDe, withForeword(question)); }

std::optional<bool> AskLossOrCancel(const QString& question) {
  return ui::dialogs().lossOrCancel(gTieuDe, withForeword(question));
}

void ShowInfoMsg(const QString& text) {
  if (!grid::Grid::remark(text)) ui::dialogs().information(gTieuDe, withForeword(text));
}

void ShowNoRightMsg() { ShowInfoMsg("Bạn không có quyền thực hiện chức năng này"); }

bool AskSaveChanges(bool changed, const std::function<bool()>& save, const QString& question) {
  if (!changed) return true;
  const std::optional<bool> saves = ui::dialogs().decision(gTieuDe, question);
  return saves && (!*saves || save());
}
