#pragma once
#include <functional>

#include "rules/admissions/intake.h"

// The counts of the admissions statistics. Records are read once and dealt out to groups and measures, so a
// count is nothing but the length of the list behind it, with those whom the user may not see.

namespace admissions {

/// A record as it is counted.
struct Counted {
  QString code, name, number, birthDate, birthplace, address, mobile;
  double fileNumber = 0;
  QString source;  ///< category "NT"
  QString home;    ///< place code of the address
  QString school;
  QString major;  ///< official code
  bool handedIn = false, paidFee = false, paidTuition = false;
  bool isEarlier = false;  ///< of the period that is compared with
  bool isSeen = true;      ///< the user may see the record; others only count
};

struct CountFilter {
  Intake intake;
  std::optional<bool> handedIn, paidFee, paidTuition;
};
/// The records that were entered on the `later` days, of the record kinds that the main window shows, in the
/// whole school: a year before may be another clerk's. With `earlier` days also those of the intake before.
/// One statement for each period.
QList<Counted> readCounted(const CountFilter& filter, const Days& later,
                           const std::optional<Days>& earlier = {});

enum class CountBy : quint8 { Source, Home, SchoolProvince, Major, School };
struct CountGroup {
  QString key;
  QString code, name;  ///< as shown; a major shows its level in place of a code
};
/// By name. Majors are those of the intake, schools those of the province.
QList<CountGroup> countGroups(CountBy by, const Intake& intake = {}, const QString& province = {});

using Measure = std::function<bool(const Counted&)>;
struct CountRow {
  CountGroup group;
  QList<Counted> members;

  QList<Counted> behind(const Measure& measure) const;
  qsizetype count(const Measure& measure) const { return std::ranges::count_if(members, measure); }
};
/// A row for each group, after one with an empty key for all who belong to none of them.
QList<CountRow> dealOut(const QList<Counted>& records, CountBy by, const QList<CountGroup>& groups);

/// In per cent; 100 where there was nobody before, nothing where there is nobody at all.
std::optional<double> growth(qsizetype earlier, qsizetype later);

}  // namespace admissions
