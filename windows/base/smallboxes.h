#pragma once
#include <QCheckBox>

#include "widgets/combolist.h"

/// A tick box. Its last choice can be kept under `name` (boxsettings.h).
inline QCheckBox* tickBox(const char* name, const QString& caption, bool ticked = true) {
  auto* box = new QCheckBox(caption);
  box->setObjectName(name);
  box->setChecked(ticked);
  return box;
}

/// Whether a list of ticks that filters rows lets a number pass; without any tick it lets all. The keys are
/// numbers.
inline bool isTickedIn(const ui::ComboList& list, int number) {
  const QStringList ticked = list.tickedKeys();
  return ticked.isEmpty() || ticked.contains(QString::number(number));
}
