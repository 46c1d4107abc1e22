#include "rules/common/lookups/categories.h"

#include <algorithm>

#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/texts/texts.h"

namespace {

CachedTable<QList<Category>>& dictionary() {
  static CachedTable<QList<Category>> groups(
      "udeTieuthuc", "nhom",
      "select *, left(ma, 2) as nhom from udeTieuthuc where len(ma) > 2 order by stt, ma",
      [](QList<Category>& group, const sql::Row& row) {
        group.append({.code = row.text("ma").trimmed(),
                      .name = row.text("ten"),
                      .nameE = row.text("tenE"),
                      .weight = row.number("trongso"),
                      .isDefault = row.flag("Defa"),
                      .hidden = row.flag("an"),
                      .regulation = row.text("madn")});
      });
  return groups;
}

const Category* find(const QString& group, const auto& fits) {
  const auto& groups = dictionary().all();
  const auto items = groups.constFind(lookupKey(group));
  if (items == groups.cend()) return nullptr;
  const auto found = std::ranges::find_if(*items, fits);
  return found == items->end() ? nullptr : &*found;
}

/// Weights are stored in single precision: 0.1 comes back as 0.100000001.
bool hasWeight(const Category& item, double weight) { return float(item.weight) == float(weight); }

}  // namespace

QList<Category> categories(const QString& group) { return dictionary()[group]; }

const Category* findCategory(const QString& code) {
  return find(code.left(2), [key = code.trimmed()](const Category& item) {
    return item.code.compare(key, Qt::CaseInsensitive) == 0;
  });
}

const Category* findCategory(const QString& group, double weight) {
  return find(group, [weight](const Category& item) { return hasWeight(item, weight); });
}

void reloadCategories() { dictionary().forget(); }

QString GetTieuThuc(const QString& code) {
  const Category* item = findCategory(code);
  return item ? item->name : QString();
}

QString GetTenTieuThucTrongSo(const QString& group, double weight) {
  const Category* item = findCategory(group, weight);
  return item ? item->name : QString();
}

QString FillTieuThucByPrefix(const QString& group, double weight, const QString& within) {
  QString code;
  for (const Category& item : categories(group))
    if (hasWeight(item, weight) && (within.isEmpty() || within.contains(item.code, Qt::CaseInsensitive)))
      code = item.code;
  return code;
}

QString GetTrongSoTieuThuc(const QString& code) {
  const Category* item = findCategory(code);
  return item ? QString::number(item->weight, 'g', 6) : QString();
}

QString GetDefaultTieuThuc(const QString& group) {
  for (const Category& item : categories(group))
    if (item.isDefault) return item.code;
  return {};
}

ui::ComboItems categoryItems(const QString& group) {
  QList<Category> items = categories(group);
  items.removeIf([](const Category& item) { return item.hidden; });
  const bool byWeight = group.compare("CD", Qt::CaseInsensitive) == 0;
  std::stable_sort(items.begin(), items.end(), [&](const Category& a, const Category& b) {
    return byWeight ? a.weight < b.weight : VnSortKey(a.name) < VnSortKey(b.name);
  });
  const bool withRegulation = group.compare("HT", Qt::CaseInsensitive) == 0;
  ui::ComboItems result;
  for (const Category& item : std::as_const(items)) {
    result.append({.text = item.name, .key = item.code, .number = int(item.weight)});
    result.last().more << item.code << QString::number(item.weight, 'g', 6);
    if (withRegulation) result.last().more << item.regulation;
  }
  return result;
}

void UpdateSysFieldValue(const QString& kind, const QString& oldCode, const QString& newCode) {
  changeCodes(placesOfCategories(kind), {{oldCode, newCode}});
}
