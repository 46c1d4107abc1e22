#pragma once
#include <QString>
#include <stdexcept>

// The program's three boxes, all with its title, and the prompts built on them.

void ShowErrorMsg(const QString& text);
/// What a rule throws when the user has to mend or decide something first. It is shown as it stands.
class Refusal : public std::runtime_error {
 public:
  explicit Refusal(const QString& text) : std::runtime_error(text.toStdString()) {}
};

/// A failure that a command ended with: its message and, unless it is a refusal, the command's tag.
void ShowError(const std::exception& failure, const QString& tag);
bool AskYesNo(const QString& question);
void ShowInfoMsg(const QString& text);
void ShowNoRightMsg();
/// Asks whether to save when `changed` is set, and clears it; false without a box when it is not.
bool AskSaveChanges(bool& changed);
