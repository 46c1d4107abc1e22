#pragma once
#include <QStringList>

#include "sql/connection.h"

namespace upgrade {

/// A typed birth date in the form that records use, also without a day or month ("5.3.85", "3/85", "1985").
/// Nothing when it reads as no date.
std::optional<QString> mendedBirthDate(const QString& typed);

struct BirthDateRepair {
  int changed = 0;
  QStringList unreadable;  ///< "code - name: text", left as they are
};
/// Writes the birth dates of students in one form; `node` is the beginning of their codes, and of a cohort
/// the classes tell whose they are. One transaction.
BirthDateRepair repairBirthDates(sql::Connection& connection, const QString& node,
                                 const QStringList& classes = {});

}  // namespace upgrade
