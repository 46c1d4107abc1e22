#pragma once
#include <QString>
#include <functional>
#include <optional>
#include <stdexcept>

// The program's three boxes, all with its title, and the prompts built on them. Who has just given a cell its
// value is told beside it, so that no box takes what he types next.

void ShowErrorMsg(const QString& text);
/// Why something isn't taken: then the cell has its old value again.
void ShowRefusal(const QString& why);
/// What a rule throws when the user has to mend or decide something first. It is shown as it stands.
class Refusal : public std::runtime_error {
 public:
  explicit Refusal(const QString& text) : std::runtime_error(text.toStdString()) {}
};

/// A failure that a command ended with: its message and, unless it is a refusal, the command's tag. What was
/// entered isn't taken.
void ShowError(const std::exception& failure, const QString& tag);
bool AskYesNo(const QString& question);
/// The same where "no" loses something. Nothing when the user cancelled.
std::optional<bool> AskYesNoOrCancel(const QString& question);
/// Asks before something given is deleted or replaced; Return says no.
bool AskLoss(const QString& question);
/// The same where "no" goes on as well, without something. Nothing when the user cancelled.
std::optional<bool> AskLossOrCancel(const QString& question);
void ShowInfoMsg(const QString& text);
void ShowNoRightMsg();

inline constexpr char kSaveQuestion[] = "Dữ liệu có thay đổi. Có lưu lại hay không ?";
/// Before something takes the place of what was `changed`: asks whether to save it, and does. False when it
/// has to stay, since the user cancelled or `save` wants something mended first.
bool AskSaveChanges(bool changed, const std::function<bool()>& save, const QString& question = kSaveQuestion);
