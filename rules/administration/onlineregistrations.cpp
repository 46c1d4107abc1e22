#include "rules/administration/onlineregistrations.h"

#include "rules/common/condition.h"
#include "rules/common/database.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "sql/lock.h"

namespace administration {

sql::Recordset readRegistrations(const RegistrationFilter& filter) {
  Condition where;
  if (filter.waiting != filter.taken)
    where = where && Condition{filter.taken ? "len(mahs) > 0" : "isnull(mahs, '') = ''"};
  if (!filter.major.isEmpty()) where = where && Condition{"MajorCode = ?", {filter.major}};
  if (!filter.opening.isEmpty()) where = where && Condition{"Openning = ?", {filter.opening}};
  if (!filter.text.isEmpty())
    where = where && Condition{
                         "isnull(firstname, '') + ' ' + isnull(LastName, '') + ',' + isnull(Email, '') + "
                         "',' + isnull(Phone, '') like ?",
                         {HoldsPattern(filter.text)}};
  if (filter.from.isValid()) where = where && Condition{"CreatedDate >= ?", {filter.from}};
  if (filter.to.isValid()) where = where && Condition{"CreatedDate < ?", {filter.to.addDays(1)}};
  return dbTuyenSinh().query("select * from rozedor_Registration where " + where.sql + " order by ID",
                             where.values);
}

ui::ComboItems registeredMajors() {
  ui::ComboItems majors;
  for (const sql::Row row :
       dbTuyenSinh().query("select MajorCode, Major from rozedor_Registration where MajorCode <> '' "
                           "group by MajorCode, Major order by Major collate Vietnamese_CI_AS, MajorCode"))
    majors.append({.text = row.text(1), .key = row.text(0), .more = {row.text(0)}});
  return withAll(majors);
}

ui::ComboItems registeredOpenings() {
  ui::ComboItems openings;
  for (const sql::Row row :
       dbTuyenSinh().query("select Openning from rozedor_Registration where Openning <> '' "
                           "group by Openning order by Openning collate Vietnamese_CI_AS"))
    openings.append({.text = row.text(0), .key = row.text(0)});
  return withAll(openings);
}

void saveRegistrations(QList<RegistrationEdit>& edits) {
  sql::Transaction transaction(dbTuyenSinh());
  const sql::Lock lock(dbTuyenSinh(), "registrations");
  requireRight(kOnlineCommand, Right::Edit);
  sql::Params ids;
  for (const RegistrationEdit& edit : std::as_const(edits)) ids += edit.id;
  QSet<qint64> found;
  Joining joining;
  for (const sql::InList& some : sql::inLists(ids)) {
    sql::Recordset rows =
        dbTuyenSinh().query("select * from rozedor_Registration where ID in " + some.sql, some.values);
    for (RegistrationEdit& edit : edits)
      if (const int row = rows.find("ID", edit.id); row >= 0) {
        found += edit.id;
        const QString stored = rows.row(row).text(edit.field);
        if (edit.field.startsWith("Lienhe"))
          joining.layNote(edit.seen, edit.now, stored, edit.caption);
        else
          joining.layTyped(edit.seen, edit.now, stored, edit.caption);
        if (edit.now.size() > kLongestNote) edit.now = stored;
        rows.set(row, edit.field, edit.now);
      }
    rows.update();
  }
  for (RegistrationEdit& edit : edits)
    if (!found.contains(edit.id)) {
      joining.loseRow(edit.caption);
      edit.now = edit.seen;
    }
  transaction.commit();
  joining.finish();
}

void deleteRegistrations(const QList<qint64>& ids) {
  QList<sql::Params> rows;
  for (const qint64 id : ids) rows.append(sql::Params{id});
  sql::Transaction transaction(dbTuyenSinh());
  requireRight(kOnlineCommand, Right::Delete);
  dbTuyenSinh().execMany("delete from rozedor_Registration where ID = ?", rows);
  transaction.commit();
}

}  // namespace administration
