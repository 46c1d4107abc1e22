#pragma once
#include <QCheckBox>

#include "widgets/combolist.h"

/// Its last choice can be kept under `name`.
inline QCheckBox* tickBox(const char* name, const QString& caption, bool ticked = true) {
  auto* box = new QCheckBox(caption);
  box->setObjectName(name);
  box->setChecked(ticked);
  return box;
}

/// In a list of ticks that filters rows, where no tick lets all pass. The keys are numbers.
inline bool isTickedIn(const ui::ComboList& list, int number) {
  const QStringList ticked = list.tickedKeys();
  return ticked.isEmpty() || ticked.contains(QString::number(number));
}
