#include "rules/common/lookups/fieldkinds.h"

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/settings.h"

namespace {

constexpr std::pair<const char*, FieldKind> kKinds[] = {
    {"11", FieldKind::Tick},      {"135", FieldKind::Date},         {"203", FieldKind::Memo},
    {"MNG", FieldKind::Major},    {"MDP", FieldKind::Place},        {"MTR", FieldKind::School},
    {"MBL", FieldKind::PayScale}, {"MDQ", FieldKind::MilitaryUnit}, {"MPC", FieldKind::PayScale},
    {"COD", FieldKind::State},
};

/// With their whole names, since many communes are called alike.
ui::ComboItems named(ui::ComboItems places) {
  for (ui::ComboItem& place : places) {
    place.text = GetTenDiaPhuong(place.key);
    place.more = {place.key};
  }
  return places;
}

ui::ComboItems schools() {
  ui::ComboItems items = named(FillDiaPhuong(Places::Schools));
  for (ui::ComboItem& item : items) item.heading = item.level == 0;
  return items;
}

ui::ComboItems payScales() {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select mabl from bangluong order by mabl"))
    items.append({.text = GetTenBangLuong(row.text(0)), .key = row.text(0)});
  return items;
}

/// Who goes on studying is stored as 1.
ui::ComboItems states() {
  ui::ComboItems items = FillTinhTrangHoSo();
  for (ui::ComboItem& item : items)
    if (item.key.isEmpty()) item.key = "1";
  return items;
}

QString stateName(const QString& code) {
  for (const ui::ComboItem& state : states())
    if (state.key == code) return state.text;
  return {};
}

}  // namespace

FieldKind fieldKind(const QString& kind) {
  for (const auto& [name, meaning] : kKinds)
    if (kind.compare(QLatin1String(name), Qt::CaseInsensitive) == 0) return meaning;
  bool isType = false;
  const int type = kind.toInt(&isType);
  if (!isType && !kind.isEmpty()) return FieldKind::Category;
  return type >= 2 && type <= 7 ? FieldKind::Number : FieldKind::Text;
}

QList<RecordField> recordFields(const QString& table, const Condition& which) {
  QSet<QString> columns;
  for (const sql::ColumnInfo& column : db().columns(table)) columns += lookupKey(column.name);
  QList<RecordField> fields;
  for (const sql::Row row : db().query("select TenField, TenGoi, Kieu, Kichthuoc, KiemTra from udeSysFields "
                                       "where isnull(hidden, 0) = 0 and tab = ? and " +
                                           which.sql + " order by stt, ID",
                                       sql::Params{table} + which.values))
    if (columns.remove(lookupKey(row.text("TenField"))))
      fields.append({row.text("TenField").trimmed(), row.text("TenGoi"), row.text("Kieu").trimmed().toUpper(),
                     row.integer("Kichthuoc"), row.flag("KiemTra")});
  return fields;
}

bool isField(const QString& field, std::initializer_list<const char*> names) {
  return std::ranges::any_of(
      names, [&](const char* name) { return field.compare(QLatin1String(name), Qt::CaseInsensitive) == 0; });
}

bool isStampField(const QString& field) {
  return isField(field, {"NGUOITAO", "NGUOISUA", "NGAYTAO", "NGAYSUA"});
}

bool isSecretField(const QString& field) { return isField(field, {"matkhau", "Pass"}); }

bool isMoneyField(const QString& field) { return isField(field, {"SoTien", "TienVay"}); }

bool isAddressField(const QString& field) {
  return isField(field, {"LIENLAC"}) ||
         (field.startsWith("DIACHI", Qt::CaseInsensitive) && !isField(field, {"DiaChiMa"}));
}

bool picksAddresses() { return GetConfig("nhapdiachicodinh", "0") == "1"; }

QString fieldText(const QString& field, const QString& kind, const sql::Value& value) {
  const QString text = value.text().trimmed();
  switch (fieldKind(kind)) {
    case FieldKind::Tick:
      return FormatFieldValue(kind, text);
    case FieldKind::Number:
      return value.number() == 0 ? QString() : text;
    case FieldKind::Date:
    case FieldKind::Text:
    case FieldKind::Memo:
      if (isSecretField(field)) return text.isEmpty() ? QString() : kSecretShown;
      if (isField(field, {"NGUOITAO", "NGUOISUA"})) return GetHoTenGV(text);
      return value.type() == sql::Value::Type::DateTime ? value.date().toString("dd/MM/yyyy") : text;
    case FieldKind::Major:
      return GetTenNganh(text);
    case FieldKind::PayScale:
      return GetTenBangLuong(text);
    case FieldKind::State:
      return stateName(text);
    default:
      return FormatFieldValue(kind, text);
  }
}

ui::ComboItems fieldItems(const QString& kind, const QString& faculty) {
  switch (fieldKind(kind)) {
    case FieldKind::Major:
      return FillNganh(faculty);
    case FieldKind::Place:
      return named(picksAddresses() ? FillDiaPhuongCon() : FillDiaPhuong(Places::Communes));
    case FieldKind::School:
      return schools();
    case FieldKind::MilitaryUnit:
      return named(FillDiaPhuong(Places::MilitaryUnits));
    case FieldKind::PayScale:
      return payScales();
    case FieldKind::State:
      return states();
    case FieldKind::Category:
      return categoryItems(kind);
    default:
      return {};
  }
}
