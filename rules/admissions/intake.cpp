#include "rules/admissions/intake.h"

#include "rules/admissions/applicants.h"
#include "rules/admissions/packages.h"
#include "rules/common/database.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/closedrecords.h"

namespace admissions {

Condition within(const QString& column, const Days& days) {
  Condition all;
  if (days.from.isValid()) all = {column + " >= ?", {days.from}};
  if (days.to.isValid()) all = all && Condition{column + " < ?", {days.to.addDays(1)}};
  return all;
}

namespace {

/// Whoever has changed his major within a year has another record there, in which he counts. Graduates have
/// studied twice.
Condition isCounted() {
  if (!db().tableExists("udeMaCu")) return {};
  QList<Condition> counted{
      {"isnull(udeHoSoSV.luu, 0) = 0"},
      {"not exists (select 1 from udeMaCu r join udeHoSoSV o on o.ID = r.IDHoSo where r.Ma = udeHoSoSV.mahs "
       "and r.Ma like '1%' and o.ID > udeHoSoSV.ID and left(o.mahs, 5) <> left(udeHoSoSV.mahs, 5) and "
       "substring(o.mahs, 6, 2) = substring(udeHoSoSV.mahs, 6, 2))"}};
  if (const QStringList reasons = graduationReasons(); !reasons.isEmpty())
    counted += oneOf("udeHoSoSV.lydoluu", reasons);
  return anyOf(counted);
}

}  // namespace

Condition Intake::condition() const {
  Condition all = isCounted();
  if (year > 0)
    all = all && Condition{"substring(udeHoSoSV.mahs, 6, 2) = ?", {QString::number(year).right(2)}};
  if (cohort) all = all && Condition{"isnull(udeHoSoSV.khoa, '') = ?", {*cohort}};
  if (!node.isEmpty()) all = all && under(node);
  QList<Condition> ofLevels;
  for (const int level : levels)
    ofLevels += Condition{"substring(udeHoSoSV.mahs, 9, 1) = ?", {QString::number(level)}};
  if (!levels.isEmpty()) all = all && anyOf(ofLevels);
  if (!majors.isEmpty())
    all = all &&
          Condition{"left(udeHoSoSV.mahs, 5) in (select n.manganh from udeNganh n where n.MaNganhDT in (" +
                        sql::placeholders(majors.size()) + "))",
                    sql::Params(majors.begin(), majors.end())};
  return all;
}

ui::ComboItems intakeYears() {
  ui::ComboItems years;
  for (const sql::Row row : db().query(
           "select distinct substring(mahs, 6, 2) as nam from udeHoSoSV where len(mahs) > 6 order by nam"))
    years.append({.text = QString::number(2000 + row.integer(0)), .number = 2000 + row.integer(0)});
  return years;
}

Condition RecordSearch::condition() const {
  const Condition packaged = package > 0 ? inPackage(package) : Condition();
  if (fileNumber)
    return Intake{.year = intake.year}.condition() && packaged && Condition{"sohs = ?", {*fileNumber}};
  return intake.condition() && packaged && within("ngaynopHS", handedIn) && within("Ngaytao", created) &&
         (creator.isEmpty() ? Condition() : Condition{"NGUOITAO = ?", {creator}});
}

}  // namespace admissions
