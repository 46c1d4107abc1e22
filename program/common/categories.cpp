#include "program/common/categories.h"

#include "program/common/database.h"

namespace {

QHash<QString, QList<Category>>& dictionary() {
  static QHash<QString, QList<Category>> groups;
  return groups;
}

const QHash<QString, QList<Category>>& loaded() {
  auto& groups = dictionary();
  if (!groups.isEmpty()) return groups;
  for (const sql::Row row : db().query("select * from udeTieuthuc where len(ma) > 2 order by stt, ma")) {
    const QString code = row.text("ma").trimmed();
    groups[code.left(2).toUpper()].append({.code = code,
                                           .name = row.text("ten"),
                                           .nameE = row.text("tenE"),
                                           .weight = row.number("trongso"),
                                           .isDefault = row.flag("Defa"),
                                           .hidden = row.flag("an"),
                                           .regulation = row.text("madn")});
  }
  return groups;
}

}  // namespace

const QList<Category>& categories(const QString& group) {
  static const QList<Category> none;
  const auto found = loaded().constFind(group.toUpper());
  return found == loaded().constEnd() ? none : *found;
}

const Category* findCategory(const QString& code) {
  const QList<Category>& group = categories(code.left(2));
  const auto found = std::find_if(group.begin(), group.end(), [&](const Category& item) {
    return item.code.compare(code.trimmed(), Qt::CaseInsensitive) == 0;
  });
  return found == group.end() ? nullptr : &*found;
}

void reloadCategories() { dictionary().clear(); }

QString GetTieuThuc(const QString& code) {
  const Category* item = findCategory(code);
  return item ? item->name : QString();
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
    return byWeight ? a.weight < b.weight : a.name.localeAwareCompare(b.name) < 0;
  });
  ui::ComboItems result;
  for (const Category& item : items)
    result.append({.text = item.name, .key = item.code, .number = int(item.weight), .more = {item.code}});
  return result;
}
