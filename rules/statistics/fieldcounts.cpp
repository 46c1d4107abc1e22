#include "rules/statistics/fieldcounts.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"

namespace statistics {
namespace {

constexpr QColor kUnitRow(153, 185, 226), kTotalOfUnits(17, 185, 226);

QString nameOf(const RecordField& field, const QString& value) {
  const FieldKind kind = fieldKind(field.kind);
  if (value.isEmpty() && kind != FieldKind::Tick) return "Chưa xác định (Null)";
  return kind == FieldKind::Major ? value + ": " + GetTenNganh(value) : valueCaption(field, value);
}

}  // namespace

QList<RecordField> countableFields(Persons persons) {
  QList<RecordField> fields = searchableFields(tableOf(persons));
  fields.removeIf([](const RecordField& field) {
    return fieldKind(field.kind) != FieldKind::Tick && !isCoded(fieldKind(field.kind));
  });
  return byCaption(fields);
}

ui::ComboItems fieldChoices(const QList<RecordField>& fields) {
  ui::ComboItems items;
  for (const RecordField& field : fields) items.append({.text = field.caption, .key = field.name});
  return items;
}

FieldCount countByField(Persons persons, const Condition& where, const RecordField& field, bool perUnit) {
  const QString table = tableOf(persons), column = db().column(table, field.name);
  const bool isTick = fieldKind(field.kind) == FieldKind::Tick;
  QMap<QString, QMap<QString, int>> units;
  for (const sql::Row row :
       db().query(QString("select left(mahs, 3), %1, count(*) from %2 where %3 group by left(mahs, 3), %1")
                      .arg(column, table, where.sql),
                  where.values)) {
    const QString value = isTick ? QString::number(row.flag(1)) : row.text(1).trimmed().toUpper();
    units[perUnit ? row.text(0) : QString()][value] += row.integer(2);
  }

  FieldCount count{{.columns = {serialColumn("stt", "stt"), textColumn(field.name, field.caption, 200),
                                countColumn("SL", "Số lượng")}}};
  for (const auto [unit, values] : units.asKeyValueRange()) {
    if (perUnit) {
      count.table.rows.append({.texts = {{field.name, GetTenDonViMa(unit)}}, .tint = kUnitRow, .bold = true});
      count.counted.append({unit});
    }
    int serial = 0;
    for (const auto [value, records] : values.asKeyValueRange()) {
      count.table.rows.append(
          {.level = perUnit ? 16 : 0,
           .texts = {{"stt", QString::number(++serial)}, {field.name, nameOf(field, value)}},
           .counts = {{"SL", records}}});
      count.counted.append({unit, ConditionRow{.field = field.name, .value = value}});
    }
  }
  const int total = count.table.sumIntoHeadings().value("SL");
  count.table.addTotal(field.name, {{"SL", total}}, perUnit ? kTotalOfUnits : tint::kSteel);
  count.counted.append(Counted());
  return count;
}

Condition inRunningClasses() {
  return {
      "left(udeHoSoSV.mahs, 10) in (select l.malop from udeLop l "
      "join udeNganh n on n.manganh = left(l.malop, 5) join udeDonvi d on d.madv = left(l.malop, 3) "
      "where isnull(l.ketthuc, 0) = 0 and isnull(n.ketthuc, 0) = 0 and isnull(d.an, 0) = 0)"};
}

}  // namespace statistics
