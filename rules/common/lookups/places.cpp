#include "rules/common/lookups/places.h"

#include <QSet>

#include "rules/common/codeplaces.h"
#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace lookups {
namespace {

constexpr qsizetype kSchoolCode = 5;
constexpr const char* kStored[] = {"DP", "TR", "DQ"};

const char* storedKind(PlaceKind kind) { return kStored[int(kind)]; }

/// The rows of the kind's own tree. Rows of old versions have no kind: they are localities. Schools lie below
/// the provinces.
QString shownIn(PlaceKind kind) {
  const QString own = QString("isnull(nullif(Loai, ''), 'DP') = '%1'").arg(storedKind(kind));
  return kind == PlaceKind::School
             ? "(" + own + " or (" + shownIn(PlaceKind::Locality) + " and len(madp) = 2))"
             : own;
}

[[noreturn]] void refuse(const char* reason) { throw Refusal(reason); }

bool exists(const QString& code) {
  return db().value("select count(*) from udeDiaPhuong where madp = ?", {code}).integer() > 0;
}

/// A school's code may begin like a district's, and a commune's like a school's, but schools lie below the
/// provinces only, and nothing lies below a school.
Condition below(const QString& code) {
  return {"left(madp, ?) = ? and len(madp) > ? and (? = 2 or (? = 4 and isnull(Loai, '') <> 'TR'))",
          {code.size(), code, code.size(), code.size(), code.size()}};
}

/// By their codes; other items of the group are no schools with a code of their own.
QMap<QString, Category> schoolsOfCategories() {
  QMap<QString, Category> schools;
  for (const Category& item : categories("H9"))
    if (const QString code = item.code.mid(2).toUpper(); code.size() == kSchoolCode)
      schools.insert(code, item);
  return schools;
}

void requireFor(PlaceChange change, int bits) {
  if (change == PlaceChange::InCatalogue) requireRight(kPlacesCommand, bits);
}

}  // namespace

QList<Place> placesBelow(PlaceKind kind, const QString& code) {
  QList<Place> places;
  for (const sql::Row row : db().query("select madp, TenDP from udeDiaPhuong where " + shownIn(kind) +
                                           " and left(madp, ?) = ? and len(madp) > ? order by madp",
                                       {code.size(), code, code.size()})) {
    const QString found = row.text(0).trimmed();
    if (!places.isEmpty() && found.startsWith(places.last().code))
      places.last().hasParts |= found != places.last().code;  // whatever lies below a place follows it
    else
      places.append({found, row.text(1)});
  }
  return places;
}

void addPlace(PlaceKind kind, const QString& code, const QString& name, PlaceChange change) {
  if (code.isEmpty()) refuse("Phải có mã địa phương");
  if (name.isEmpty()) refuse("Phải có tên địa phương");
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "places");
  requireFor(change, Right::Edit);
  if (exists(code)) refuse("Mã địa phương này đã có");
  if (kind == PlaceKind::School) {
    if (code.size() != kSchoolCode) refuse("Mã trường phải 5 ký tự");
  } else if (code.size() != 2 && code.size() != 4 && code.size() != 6) {
    refuse("Mã địa phương phải là 2, 4 hoặc 6 ký tự");
  }
  if (code.size() >= 4 && wayTo(kind, code.left(2)).isEmpty())
    refuse("Không có mã Tỉnh - Thành phố tương ứng");
  if (code.size() == 6 && wayTo(kind, code.left(4)).isEmpty()) refuse("Không có mã Quận - Huyện tương ứng");
  db().exec("insert into udeDiaPhuong (madp, TenDP, Loai) values (?, ?, ?)", {code, name, storedKind(kind)});
  transaction.commit();
}

void renamePlace(const QString& code, const QString& name, PlaceChange change) {
  if (code.isEmpty()) refuse("Phải có mã địa phương");
  if (name.isEmpty()) refuse("Phải có tên địa phương");
  sql::Transaction transaction(db());
  requireFor(change, Right::Edit);
  if (db().exec("update udeDiaPhuong set TenDP = ? where madp = ?", {name, code}) == 0)
    refuse("Mã địa phương này chưa có");
  transaction.commit();
}

QString nameOfPlace(const QString& code) {
  return db().value("select TenDP from udeDiaPhuong where madp = ? and madp <> ''", {code}).text().trimmed();
}

QString namedIn(const QStringList& places) {
  QList<CodePlace> fields{{"udeHoSoSV", "DiaChiMa"}, {"udeHoSoSV", "LienLacMa"}};
  for (const char* kind : {"MDP", "MTR", "MDQ"}) fields += fieldsOfKind(kind);
  QSet<QString> records;
  for (const CodePlace& field : std::as_const(fields))
    for (const sql::InList& some : sql::inLists(places))
      for (const sql::Row row :
           db().query(QString("select mahs from %1 where %2 in ").arg(field.table, field.column) + some.sql,
                      some.values))
        records += row.text(0);
  return records.isEmpty() ? QString() : QString("\nĐang có trong %1 hồ sơ").arg(records.size());
}

bool askBeforeRenaming(const QString& code, const QString& name, bool always) {
  const QString now = nameOfPlace(code);
  if (name.isEmpty() || now.isEmpty() || now == name) return true;
  const Condition parts = below(code);
  const QString records =
      namedIn(sql::codesIn(db().query("select madp from udeDiaPhuong where madp = ? or (" + parts.sql + ')',
                                      sql::Params{code} + parts.values)));
  return (records.isEmpty() && !always) ||
         AskLoss(QString("Mã %1 là của \"%2\".\nChắc chắn đổi tên thành \"%3\"?").arg(code, now, name) +
                 records);
}

void checkDeletable(const QString& code) {
  if (code.isEmpty()) refuse("Cần xác định dữ liệu muốn xóa !");
  const Condition parts = below(code);
  if (db().value("select count(*) from udeDiaPhuong where " + parts.sql, parts.values).integer() > 0)
    refuse("Cần xóa các dữ liệu cấp dưới trước!");
}

void deletePlace(const QString& code) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "places");
  requireRight(kPlacesCommand, Right::Delete);
  checkDeletable(code);
  db().exec("delete from udeDiaPhuong where madp = ?", {code});
  transaction.commit();
}

QStringList wayTo(PlaceKind kind, const QString& code) {
  const QStringList way = sql::codesIn(
      db().query("select madp from udeDiaPhuong where " + shownIn(kind) +
                     " and madp <> '' and left(?, len(madp)) = madp group by madp order by len(madp)",
                 {code}));
  return way.isEmpty() || way.last().size() < code.size() ? QStringList() : way;
}

QStringList schoolsOutsideCategories() {
  const QMap<QString, Category> schools = schoolsOfCategories();
  QStringList others;
  if (schools.isEmpty()) return others;
  for (const sql::Row row : db().query("select madp from udeDiaPhuong where Loai = 'TR'"))
    if (const QString code = row.text(0).trimmed(); !schools.contains(code.toUpper())) others += code;
  return others;
}

int takeSchoolsFromCategories(bool replace) {
  const QMap<QString, Category> schools = schoolsOfCategories();
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "places");
  requireRight(kPlacesCommand, Right::Edit | Right::Delete);
  sql::Recordset stored = db().query("select * from udeDiaPhuong where Loai = 'TR'");
  QHash<QString, int> rowOf;
  for (const sql::Row row : stored) rowOf.insert(row.text("madp").trimmed().toUpper(), row.index());
  for (const auto& [code, school] : schools.asKeyValueRange()) {
    const auto known = rowOf.constFind(code);
    const int row = known == rowOf.constEnd() ? stored.addRow() : *known;
    stored.set(row, "madp", code);
    stored.set(row, "TenDP", school.name);
    stored.set(row, "maHuyen", QString::number(int(school.weight)).rightJustified(2, '0').right(2));
    stored.set(row, "Loai", "TR");
  }
  stored.update();
  if (replace)
    for (const sql::InList& some : sql::inLists(schoolsOutsideCategories()))
      db().exec("delete from udeDiaPhuong where Loai = 'TR' and madp in " + some.sql, some.values);
  transaction.commit();
  return int(schools.size());
}

}  // namespace lookups
