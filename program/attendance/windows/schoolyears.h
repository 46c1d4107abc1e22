#pragma once
#include "widgets/comboitem.h"

/// "2025 - 2026" under the key "2025", for each year that one begins in.
inline ui::ComboItems schoolYears(int first, int last) {
  ui::ComboItems items;
  for (int year = first; year <= last; ++year)
    items.append({.text = QString("%1 - %2").arg(year).arg(year + 1), .key = QString::number(year)});
  return items;
}
