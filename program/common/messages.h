#pragma once
#include <QString>
#include <exception>

// The program's three boxes, all with its title, and the prompts built on them.

void ShowErrorMsg(const QString& text);
/// A failure that a command ended with: its message and the command's tag.
void ShowError(const std::exception& failure, const QString& tag);
bool AskYesNo(const QString& question);
void ShowInfoMsg(const QString& text);
void ShowNoRightMsg();
/// Asks whether to save when `changed` is set, and clears it; false without a box when it is not.
bool AskSaveChanges(bool& changed);
