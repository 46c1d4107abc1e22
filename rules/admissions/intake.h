#pragma once
#include <QDate>
#include <optional>

#include "rules/common/condition.h"
#include "widgets/comboitem.h"

// Which records the statistics of the admissions are about. Those who were placed in a class since count too.

namespace admissions {

/// Both days included; an invalid one leaves that end open.
struct Days {
  QDate from, to;
};
Condition within(const QString& column, const Days& days);

/// What is 0, empty or missing doesn't narrow.
struct Intake {
  int year = 0;
  std::optional<QString> cohort;  ///< an empty one: records without a cohort
  QList<int> levels;
  QStringList majors;  ///< official codes
  QString node;        ///< what the codes begin with

  /// On `udeHoSoSV`.
  Condition condition() const;
};

/// The years in the codes of all records; the number is the year.
ui::ComboItems intakeYears();

/// What the list of an intake's records can be narrowed by.
struct RecordSearch {
  Intake intake;
  QString creator;
  qint64 package = 0;
  Days handedIn, created;
  std::optional<double> fileNumber;  ///< in place of all but the year and the package

  Condition condition() const;
};

}  // namespace admissions
