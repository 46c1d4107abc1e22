#pragma once
#include "rules/common/settings.h"

class QCheckBox;
class QLineEdit;
namespace ui {
class ComboList;
}

// How a window's boxes were left, kept under the window's name and the box's object name: for those that only
// change how something looks or is printed. No window has a text that is kept so.
void SaveTextSetting(const QString& name, const QLineEdit& box, Scope scope = Scope::User);
void LoadTextSetting(const QString& name, QLineEdit& box, Scope scope = Scope::User);
void SaveCheckSetting(const QString& name, const QCheckBox& box, Scope scope = Scope::User);
void LoadCheckSetting(const QString& name, QCheckBox& box, Scope scope = Scope::User);
void SaveComboSetting(const QString& name, const ui::ComboList& box, Scope scope = Scope::User);
/// The key or number that was chosen again; empty when none.
QString LoadComboSetting(const QString& name, ui::ComboList& box, Scope scope = Scope::User);
