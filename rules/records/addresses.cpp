#include "rules/records/addresses.h"

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/places.h"
#include "rules/common/messages.h"
#include "rules/common/texts/names.h"
#include "sql/lock.h"

namespace records {
namespace {

const QString kNumber = "Số:";

QString placeNamed(const QString& parent, const QString& name) {
  static CachedTable<QHash<QString, QString>> places(
      "udeDiaPhuong", "parent",
      "select left(madp, len(madp) - 2) as parent, madp, TenDP from udeDiaPhuong "
      "where isnull(nullif(Loai, ''), 'DP') = 'DP' and len(madp) in (2, 4, 6)",
      [](QHash<QString, QString>& codes, const sql::Row& row) {
        codes.insert(lookupKey(row.text("TenDP")), row.text("madp").trimmed());
      });
  return places[parent].value(lookupKey(name));
}

}  // namespace

Address TachDiaChi(const QString& text) {
  QStringList parts = text.split(',');
  for (QString& part : parts) part = part.simplified();
  Address address;
  for (QString* name : {&address.province, &address.district, &address.commune}) {
    const QString code = parts.isEmpty() ? QString() : placeNamed(address.place, parts.last());
    if (code.isEmpty()) break;
    address.place = code;
    *name = parts.takeLast();
  }
  if (parts.value(0).startsWith(kNumber)) address.number = parts.takeFirst().mid(kNumber.size()).trimmed();
  parts.removeAll(QString());
  address.street = parts.join(" - ");
  return address;
}

QString GhepDiaChi(const Address& address) {
  const QString number = address.number.trimmed().replace(',', " - ");
  const QString text =
      ProperCase(QStringList{address.street, address.commune, address.district, address.province}
                     .join(", ")
                     .simplified());
  return number.isEmpty() ? ' ' + text : kNumber + ' ' + ProperCase(number.simplified()) + ", " + text;
}

QString addPlaceBelow(const QString& parent, const QString& name) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "places");
  if (!placeNamed(parent, name).isEmpty()) throw Refusal("Đã có địa phương này: " + name);
  QSet<QString> taken;
  for (const sql::Row row : db().query("select madp from udeDiaPhuong where madp like ?", {parent + "__"}))
    taken += row.text(0).trimmed();
  for (int number = 10; number < 100; ++number)
    if (const QString code = parent + QString::number(number); !taken.contains(code)) {
      lookups::addPlace(lookups::PlaceKind::Locality, code, name.simplified(),
                        lookups::PlaceChange::InAddress);
      transaction.commit();
      return code;
    }
  throw Refusal("Không còn mã trống cho địa phương mới.");
}

QString placeColumnOf(const QString& table, const QString& field) {
  for (const sql::ColumnInfo& column : db().columns(table))
    if (const QString name = lookupKey(column.name);
        name == lookupKey(field + "ma") || name == lookupKey("ma" + field))
      return column.name;
  return {};
}

}  // namespace records
