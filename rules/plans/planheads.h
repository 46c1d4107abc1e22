#pragma once
#include <QDate>
#include <QList>

#include "rules/common/codes.h"

// The school's training plans, one for a term. A plan's code is the first year of the school year, the term,
// the training form and the kind of class: "2025111".

namespace plans {

inline constexpr int kPlanCode = 7;

/// The command whose rights hold for plans, their rows and their teachers.
inline constexpr char kPlanRights[] = "ql_gd";

struct PlanHead {
  QString code;
  QDate begins, ends;
  QString note;

  int year() const { return planYear(code).toInt(); }
  QString term() const { return planTerm(code); }
  /// "2025-2026"
  QString schoolYear() const { return QString("%1-%2").arg(year()).arg(year() + 1); }
  friend bool operator==(const PlanHead&, const PlanHead&) = default;
};

/// By code, each once; also those whose code is too short to be offered anywhere.
QList<PlanHead> planHeads();
/// The plan that runs on a day; between two terms the one that began last. Where nobody has typed a term's
/// first day, a first or second one begins as on papers, once the one before it is over. The code is empty
/// when none began.
PlanHead planAt(QDate day);

}  // namespace plans
