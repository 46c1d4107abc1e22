#include "windows/base/boxsettings.h"

#include <QCheckBox>
#include <QLineEdit>

#include "rules/common/session.h"
#include "widgets/combolist.h"

namespace {

/// Choices of boxes keep the staff code at the end, so that they never fall back to the school's.
QString boxKey(const QString& name, const QWidget& box, Scope scope) {
  return name + box.objectName() + (scope == Scope::User ? gMaHs : QString());
}

}  // namespace

void SaveTextSetting(const QString& name, const QLineEdit& box, Scope scope) {
  SetConfig(boxKey(name, box, scope), box.text());
}

void LoadTextSetting(const QString& name, QLineEdit& box, Scope scope) {
  box.setText(GetConfig(boxKey(name, box, scope)));
}

void SaveCheckSetting(const QString& name, const QCheckBox& box, Scope scope) {
  SetConfig(boxKey(name, box, scope), box.isChecked() ? "1" : "0");
}

void LoadCheckSetting(const QString& name, QCheckBox& box, Scope scope) {
  box.setChecked(GetConfig(boxKey(name, box, scope)).toInt() > 0);
}

void SaveComboSetting(const QString& name, const ui::ComboList& box, Scope scope) {
  const ui::ComboItem item = box.current();
  SetConfig(boxKey(name, box, scope), item.key,
            item.key.isEmpty() ? QString::number(item.number) : QString());
}

QString LoadComboSetting(const QString& name, ui::ComboList& box, Scope scope) {
  QString number;
  const QString key = GetConfig(boxKey(name, box, scope), {}, Scope::School, &number);
  if (number.toInt() > 0) return box.selectNumber(number.toInt()) ? number : QString();
  return !key.isEmpty() && box.selectKey(key) ? key : QString();
}
