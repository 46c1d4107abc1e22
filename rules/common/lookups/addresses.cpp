#include "rules/common/lookups/addresses.h"

#include <QRegularExpression>

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/places.h"
#include "rules/common/messages.h"
#include "rules/common/texts/names.h"
#include "sql/lock.h"
#include "system/search.h"

namespace lookups {
namespace {

const QString kNumber = "Số:";
const QStringList kKinds{"thành phố ", "tỉnh ", "thị xã ", "thị trấn ", "quận ", "huyện ", "phường ", "xã "};

/// Without its kind; the same name when it has none.
QString bareName(const QString& whole) {
  for (const QString& kind : kKinds)
    if (whole.startsWith(kind)) return whole.mid(kind.size());
  return whole;
}

/// In one spelling, without signs, and with its kind in full: "tp.vinh" is "thành phố vinh", "P1" "phường 1".
QString wholeName(const QString& typed) {
  static const QRegularExpression signs(R"([^\p{L}\p{N}]+)"), shortKind(R"(^(tp|tx|tt|q|h|p|x)(?: |(?=\d)))");
  static const QHash<QString, QString> kinds{{"tp", kKinds[0]}, {"tx", kKinds[2]}, {"tt", kKinds[3]},
                                             {"q", kKinds[4]},  {"h", kKinds[5]},  {"p", kKinds[6]},
                                             {"x", kKinds[7]}};
  QString name = sys::inOneSpelling(typed).replace(signs, " ").trimmed();
  if (const QRegularExpressionMatch found = shortKind.match(name); found.hasMatch())
    name.replace(0, found.capturedLength(), kinds[found.captured(1)]);
  // The one place that everybody calls by its letters.
  return name == "tphcm" || bareName(name) == "hcm" ? "thành phố hồ chí minh" : name;
}

/// Codes of the places below one, by their names. A town and the district around it share the bare name,
/// which then means neither.
struct Named {
  QHash<QString, QString> whole, bare;

  void add(const QString& name, const QString& code) {
    whole.insert(name, code);
    if (const QString shared = bareName(name); shared != name)
      bare.insert(shared, bare.contains(shared) ? QString() : code);
  }
  /// The kind may be missing on either side.
  QString find(const QString& name) const {
    if (whole.contains(name)) return whole[name];
    const QString shared = bareName(name);
    return shared == name ? bare.value(name) : whole.value(shared);
  }
};

QString placeNamed(const QString& parent, const QString& name) {
  static CachedTable<Named> places(
      "udeDiaPhuong", "parent",
      "select left(madp, len(madp) - 2) as parent, madp, TenDP from udeDiaPhuong "
      "where isnull(nullif(Loai, ''), 'DP') = 'DP' and len(madp) in (2, 4, 6)",
      [](Named& below, const sql::Row& row) {
        below.add(wholeName(row.text("TenDP")), row.text("madp").trimmed());
      });
  return places[parent].find(wholeName(name));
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
      addPlace(PlaceKind::Locality, code, name.simplified(), PlaceChange::InAddress);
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

}  // namespace lookups
