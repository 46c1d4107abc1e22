#include "rules/common/lookups/runningyear.h"

#include "rules/common/cachedtable.h"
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
  constexpr int kLatest = 2;  // terms; what begins later still was typed wrongly
  const SchoolClass its = GetThongTinLop(code);
  const QDate soonest = its.begins.addMonths(1);  // nobody sits an exam before
  QDate day;
  for (int later = 0; later <= kLatest && (!day.isValid() || day < soonest); ++later) {
    day = lastDayOfPlan(GetNamHocTuHocKy(term + later, code));
    if (!day.isValid()) day = dayAfterTerm(term + later, code).addDays(-1);
  }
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
