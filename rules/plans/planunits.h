#pragma once
#include <QHash>

#include "rules/common/joining.h"

// The course units that a plan offers each cohort to register for, and the study groups made for them.

namespace plans {

/// The command whose rights hold here.
inline constexpr char kUnitListRights[] = "kh_hocphan";

struct OfferedUnit {
  int cohort = 0;
  QString unit;
  int expected = 0;
  int registered = 0;  ///< for the unit in this plan, of all cohorts
  QString remark;
};

bool planExists(const QString& plan);
/// By cohort and code, without the supplementary ones.
QList<OfferedUnit> offeredUnits(const QString& plan);
/// The numbers of registrations, by unit.
QHash<QString, int> countRegistrations(const QString& plan);

/// Offers each cohort what the curricula and its classes' own plans have for its term, in place of all that
/// the plan offered. A plan that stands keeps its dates and its note.
void offerCurricula(const QString& plan);
/// Stores the numbers and remarks of these units, and adds those that the plan doesn't offer yet.
void saveOfferedUnits(const QString& plan, QList<Edited<OfferedUnit>>& units);
/// From one cohort. With its last cohort go its groups in this plan, but for those that have members or a
/// plan of their own.
void withdrawUnit(const QString& plan, int cohort, const QString& unit);

/// So many new groups for each unit, under the first free serial numbers.
void addGroups(const QString& plan, const QHash<QString, int>& counts);
struct Grouped {
  int students = 0, groups = 0;  ///< a student counts in each of his groups
};
/// For each unit a group for every class within the user's scope whose students registered for it, with these
/// students in it. A class that has its group keeps it.
Grouped groupByClass(const QString& plan, const QStringList& units);

}  // namespace plans
