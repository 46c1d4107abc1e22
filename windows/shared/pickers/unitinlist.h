#pragma once
#include "rules/catalog/unitlist.h"
#include "widgets/combolist.h"

/// Chooses a course unit in a list whose keys begin with the units' codes; false when it has none such.
inline bool selectUnitIn(ui::ComboList& list, const QString& unit) {
  for (const ui::ComboItem& item : list.items())
    if (unitInKey(item.key) == unit) return list.selectKey(item.key);
  return false;
}
