#include "rules/common/persons/recordfilters.h"

#include "rules/common/accountscope.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/chosencohorts.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/visibility.h"

namespace {

const QString kStudying = "Đang theo học", kArchived = "Hồ sơ lưu trữ";

Condition recordKinds(const ListChoice& choice, const QString& table, const QString& reasonColumn) {
  const QString archived = table + ".luu = 1";
  QList<Condition> kinds;
  for (const QString& kind : kindsThatCount(choice)) {
    if (kind == "LT")
      kinds += Condition{archived};
    else if (kind == "HT")
      kinds += Condition{"isnull(" + table + ".luu, 0) = 0"};
    else
      kinds += Condition{'(' + archived + " and " + table + '.' + reasonColumn + " = ?)", {kind}};
  }
  return kinds.isEmpty() ? Condition() : anyOf(kinds);
}

}  // namespace

QStringList kindsThatCount(const ListChoice& choice) {
  QStringList kinds;
  for (const QString& kind : choice.recordKinds) {
    if (kind == "TC") break;
    if (kind == "LT") return {kind};
    kinds += kind;
  }
  return kinds;
}

ui::ComboItems recordKindItems() {
  ui::ComboItems items{
      {.text = "Tất cả", .key = "TC"}, {.text = kStudying, .key = "HT"}, {.text = kArchived, .key = "LT"}};
  for (const ui::ComboItem& reason : categoryItems("LD"))
    items.append({.text = reason.text, .key = reason.key, .more = {reason.key}});
  return items;
}

QString withRecordKinds(const QString& title) {
  return withListChoice(title, {.recordKinds = gListChoice.recordKinds});
}

QString withListChoice(const QString& title) { return withListChoice(title, gListChoice); }

QString withListChoice(const QString& title, const ListChoice& choice) {
  QStringList names;
  for (const QString& kind : kindsThatCount(choice))
    names += kind == "HT" ? kStudying : kind == "LT" ? kArchived : GetTieuThuc(kind);
  const QString kinds = names.isEmpty() ? QString() : "Loại hồ sơ: " + names.join(", ");
  return joinFilled({title, kinds, cohortTitles(choice.cohorts)}, " - ");
}

QString withCountedKinds(const QString& title) { return withCountedKinds(title, gListChoice); }

QString withCountedKinds(const QString& title, const ListChoice& choice) {
  const bool all = kindsThatCount(choice).isEmpty();
  return withListChoice(joinFilled({title, all ? kWithArchived : ""}, " - "), choice);
}

QString withScope(const QString& title, const Condition& listed, bool ofStaff) {
  const QString table = ofStaff ? "udeHosoGV" : "udeHoSoSV", code = table + ".mahs",
                seen = (ofStaff ? visibleStaff(code) : visibleCodes(code)).sql;
  QString others = listed.sql;
  others.replace(seen, "case when " + seen + " then 0 else 1 end = 1");
  if (userScope().isWholeSchool() || others == listed.sql) return title;
  // No list has the record that stands for "nobody".
  others = "select top 1 1 from " + table + " where mahs <> '0000000' and " + others;
  const bool isWhole = db().query(others, listed.values).isEmpty();
  return withScope(title, isWhole);
}

QString withScope(const QString& title, bool isWhole) {
  return isWhole ? title : joinFilled({title, kNotEverybody}, "\n");
}

Condition BuildHoSoFilter(const QString& node) { return BuildHoSoFilter(node, gListChoice); }

QStringList cohortUnder(const QString& node, const ListChoice& choice) {
  const bool isItsMajor = !node.isEmpty() && choice.classes.value(0).left(kMajorCode) == node;
  return isItsMajor ? choice.classes : QStringList();
}

Condition BuildHoSoFilter(const QString& node, const ListChoice& choice) {
  const QStringList cohort = cohortUnder(node, choice);
  return recordKinds(choice, "udeHoSoSV", "lydoluu") &&
         (isGroup(node) ? Condition() : inCohorts(choice.cohorts, "udeHoSoSV", "mahs")) &&
         (cohort.isEmpty() ? Condition() : inClasses("udeHoSoSV.mahs", cohort)) &&
         visibleCodes("udeHoSoSV.mahs");
}

Condition ofRecordKinds() { return recordKinds(gListChoice, "udeHoSoSV", "lydoluu"); }

Condition BuildHoSoGVFilter() { return recordKinds(gListChoice, "udeHosoGV", "lydo"); }

Condition GetKeHoachFilter(const QString& table, QDate begins, QDate ends) {
  return {QString("((%1.NgayKT is null or %1.NgayKT >= ?) and %1.NgayBD <= ?)").arg(table), {begins, ends}};
}

Condition GetKeHoachFilter(const QString& table, const QString& planPrefix) {
  return {QString("left(%1.IDcode, %2) = ?").arg(table).arg(planPrefix.size()), {planPrefix}};
}
