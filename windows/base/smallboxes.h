#pragma once
#include <QCheckBox>

#include "rules/common/messages.h"
#include "widgets/combolist.h"
#include "widgets/datebox.h"

/// A tick box. Its last choice can be kept under `name` (boxsettings.h).
inline QCheckBox* tickBox(const char* name, const QString& caption, bool ticked = true) {
  auto* box = new QCheckBox(caption);
  box->setObjectName(name);
  box->setChecked(ticked);
  return box;
}

/// Refuses what is no date: a list between two days would show all that its other boxes let through.
inline void requireDates(std::initializer_list<const ui::DateBox*> boxes) {
  for (const ui::DateBox* box : boxes)
    if (!box->isSound()) throw Refusal('"' + box->text() + "\" không phải là ngày/tháng/năm");
}

/// Whether a list of ticks that filters rows lets a number pass; without any tick it lets all. The keys are
/// numbers.
inline bool isTickedIn(const ui::ComboList& list, int number) {
  const QStringList ticked = list.tickedKeys();
  return ticked.isEmpty() || ticked.contains(QString::number(number));
}
