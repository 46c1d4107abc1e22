#include "rules/common/persons/chosencohorts.h"

#include "rules/common/codes.h"
#include "rules/common/texts/classtexts.h"

namespace {

/// Without "all", and the classes without a cohort.
ui::ComboItems narrowing(ui::ComboItems ticked) {
  ticked.removeIf([](const ui::ComboItem& cohort) { return cohort.number == 0; });
  return ticked;
}

QString yearOf(const ui::ComboItem& cohort) { return QString::number(cohort.number).right(2); }

}  // namespace

Condition inCohorts(const ui::ComboItems& ticked, const QString& table, const QString& code) {
  QList<Condition> chosen;
  for (const ui::ComboItem& cohort : narrowing(ticked))
    chosen += Condition{QString("substring(%1.%2, 6, 2) = ?").arg(table, code), {yearOf(cohort)}} &&
              (cohort.key.isEmpty() ? Condition() : Condition{table + ".khoa = ?", {cohort.key}});
  return chosen.isEmpty() ? Condition() : anyOf(chosen);
}

bool isInCohorts(const ui::ComboItems& ticked, const QString& classCode, const QString& cohortName) {
  const ui::ComboItems chosen = narrowing(ticked);
  return chosen.isEmpty() || std::ranges::any_of(chosen, [&](const ui::ComboItem& cohort) {
           return yearOf(cohort) == cohortOf(classCode) && (cohort.key.isEmpty() || cohort.key == cohortName);
         });
}

QString cohortTitles(const ui::ComboItems& ticked) {
  QStringList titles;
  int year = 0;  // which stands before its cohorts, and for them
  for (const ui::ComboItem& cohort : narrowing(ticked))
    if (cohort.key.isEmpty())
      titles += "Khóa " + QString::number(year = cohort.number);
    else if (cohort.number != year)
      titles += cohortTitle(cohort.key);
  titles.removeDuplicates();
  return titles.join(", ");
}
