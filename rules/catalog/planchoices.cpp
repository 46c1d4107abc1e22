#include "rules/catalog/planchoices.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/choices.h"

ui::ComboItems LoadCboGVKeHoach(const QString& plan) {
  ui::ComboItems items = staffItems();
  if (plan.isEmpty()) return items;
  QSet<QString> teaching;
  for (const sql::Row row :
       db().query("select distinct MaGV from udeTKB where idcode like ? and "
                  "(BoSung = 0 or BoSung is null) and (hoanthanh = 0 or hoanthanh is null)",
                  {plan.left(kYearAndTerm) + '%'}))
    teaching.insert(row.text(0));
  items.removeIf([&](const ui::ComboItem& item) { return !teaching.contains(item.key); });
  return items;
}

ui::ComboItems LoadCboPhongXepLich(const QString& site, const QString& kind) {
  QString sql = "select maPhong, sochohoc from udePhongHoc where XepLich = 1";
  sql::Params params;
  if (site.size() > 1) {
    sql += " and ViTri = ?";
    params << site;
  }
  if (kind.size() > 1) {
    sql += " and loaiPhong = ?";
    params << kind;
  }
  ui::ComboItems items;
  for (const sql::Row row : db().query(sql + " order by stt, ID", params))
    items.append({.text = row.text(0), .key = row.text(0), .number = row.integer(1), .more = {row.text(1)}});
  return items;
}
