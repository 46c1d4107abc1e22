#pragma once
#include <QDate>
#include <optional>

#include "system/numberformat.h"

// Values as cells and printed lines show them; what is missing gives an empty text.

/// As in "05/03/1985".
inline QString dateText(QDate date) { return date.toString("dd/MM/yyyy"); }

/// In a format such as "0.0" (system/numberformat.h).
inline QString numberText(std::optional<double> number, const QString& format = {}) {
  return number ? sys::formatNumber(*number, format) : QString();
}
