#pragma once
#include <QDate>
#include <QStringList>
#include <optional>

#include "system/numberformat.h"

// Values as cells and printed lines show them; what is missing gives an empty text.

/// As in "05/03/1985".
inline QString dateText(QDate date) { return date.toString("dd/MM/yyyy"); }

/// With the separator only between texts that aren't empty.
inline QString joinFilled(QStringList texts, const QString& separator) {
  texts.removeAll(QString());
  return texts.join(separator);
}

/// "Từ ngày 05/09/2025 đến ngày 20/12/2025", or the part that is known.
inline QString daysText(QDate begins, QDate ends) {
  return joinFilled({begins.isValid() ? "Từ ngày " + dateText(begins) : QString(),
                     ends.isValid() ? "đến ngày " + dateText(ends) : QString()},
                    " ");
}

/// In a format such as "0.0" (system/numberformat.h).
inline QString numberText(std::optional<double> number, const QString& format = {}) {
  return number ? sys::formatNumber(*number, format) : QString();
}
