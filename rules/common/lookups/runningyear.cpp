#include "rules/common/lookups/runningyear.h"

#include "rules/common/cachedtable.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/settings.h"

namespace {

QDate lastDayOfPlan(const SchoolTerm& term) {
  static CachedTable<QDate> days(
      "udeKehoach", "term",
      "select left(idcode, 5) as term, max(NgayKt) as ends from udeKehoach where isnull(MaHocPhan, '') = '' "
      "and NgayKt is not null group by left(idcode, 5)",
      [](QDate& ends, const sql::Row& row) { ends = row.date("ends"); });
  return days[term.year + QString::number(term.term)];
}

}  // namespace

QDate lastDayOfTerm(int term, const QString& code) {
  const SchoolClass its = GetThongTinLop(code);
  const bool isFirstYear = schoolYearOf(its.begins) == cohortYear(code);  // later it was split from another
  const QDate soonest = isFirstYear ? its.begins.addMonths(1) : QDate();  // nobody sits an exam before
  QDate day;
  do {
    day = lastDayOfPlan(GetNamHocTuHocKy(term, code));
    if (!day.isValid()) day = dayAfterTerm(term, code).addDays(-1);
    ++term;
  } while (day < soonest);
  return its.ends > its.begins ? std::min(day, its.ends) : day;
}

int runningTermOf(const QString& code) {
  return std::max(1, std::min(GetHocKyLop(runningTerm(), code), GetSoHocKyNganh(code)));
}

QString chosenThisTerm(const QString& key, const QString& preset) {
  QString chosenIn = runningTerm();  // what a paper has from the screen has no time
  const QString value = GetConfig(key, preset, Scope::User, &chosenIn);
  return chosenIn == runningTerm() ? value : preset;
}

void chooseThisTerm(const QString& key, const QString& value) {
  SetConfig(key, value, runningTerm(), Scope::User);
}
