#include "rules/plans/markcolumns.h"

#include <QMap>

#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/oneof.h"
#include "rules/common/persons/addedtests.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "rules/grades/register/studyplaces.h"

namespace plans {
namespace {

QString place(const QString& classCode, const QString& unit, const QString& column = {}) {
  return QStringList{classCode.trimmed(), unit.trimmed(), column.trimmed()}.join('|').toUpper();
}

/// Who takes a unit apart from his own class, as a table `g`: with another one, to study it again, or in a
/// study group.
const QString kGuests = QString(
                            "(select Malop, mahp, mahs from udeHocLai union select t.malopHP, t.mahp, t.mahs "
                            "from (select malopHP, left(malopHP, 7) as mahp, mahs, hoclai from "
                            "udeLopHocPhanCT where isnull(Huy, 0) = 0) t where t.hoclai > 0 or ") +
                        grades::kStudiedWithClass + ") g";

/// The classes and groups that have any, by the guests' mark tables.
QMap<QString, QStringList> hostsOfGuests(QStringList owners) {
  owners.removeDuplicates();
  QMap<QString, QStringList> hosts;
  for (const sql::InList& some : sql::inLists(owners))
    for (const sql::Row row : db().query(
             "select distinct g.Malop, left(g.mahs, 5) from " + kGuests + " where g.Malop in " + some.sql,
             some.values))
      hosts[markTable(row.text(1))] += row.text(0).trimmed();
  hosts.remove({});
  return hosts;
}

}  // namespace

QHash<qint64, QList<MarkColumn>> markColumnsOf(const QList<PlanRow>& rows) {
  QHash<QString, QList<MarkColumn>> components;
  for (const sql::Row row : db().query("select mact, MaDiem, CongThuc from udeCongThuc order by stt, ID")) {
    const QString name = row.text(1).trimmed();
    components[row.text(0).trimmed().toUpper()].append({name, GetTieuThuc(name), row.text(2).trimmed()});
  }
  QStringList owners, units;
  for (const PlanRow& row : rows) {
    owners += row.classCode;
    units += row.unit;
  }
  units.removeDuplicates();
  const AddedTests tests = AddedTests::ofOwners(owners, units);
  QHash<qint64, QList<MarkColumn>> columns;
  for (const PlanRow& row : rows) {
    QList<MarkColumn>& ofRow = columns[row.id];
    for (const AddedTest& test : tests.ofOwner(row.classCode, row.unit))
      ofRow.append({test.name, test.caption(), {}, true});
    ofRow += components.value(GetHocPhanInfo(row.unit).formula.trimmed().toUpper());
  }
  return columns;
}

ColumnStates::ColumnStates(const QList<PlanRow>& rows) {
  struct Planned {
    QSet<QString> classes, units;
  };
  QMap<QString, Planned> majors;
  QStringList groups;
  for (const PlanRow& row : rows) {
    if (isGroup(row.classCode)) {
      groups += row.classCode.trimmed();
      continue;
    }
    Planned& planned = majors[row.classCode.left(kMajorCode)];
    planned.classes += row.classCode;
    planned.units += row.unit;
  }
  for (const auto& [major, planned] : majors.asKeyValueRange()) {
    const QString table = markTable(major);
    if (table.isEmpty()) continue;
    const Condition theirs = Condition{grades::kStudiedWithClass} && oneOf("mahp", planned.units.values()) &&
                             inClasses("mahs", planned.classes.values());
    read("left(t.mahs, 10)", table + " t", theirs);
  }
  for (const auto& [table, hosts] : hostsOfGuests(groups).asKeyValueRange())
    for (const sql::InList& some : sql::inLists(hosts))
      read("g.Malop", table + " t join " + kGuests + " on g.mahs = t.mahs and g.mahp = t.mahp",
           {"g.Malop in " + some.sql, some.values});
}

/// A group's members may be of several majors.
void ColumnStates::read(const QString& owner, const QString& marks, const Condition& whose) {
  const QString column = owner + ", t.mahp, t.maheso";
  for (const sql::Row row :
       db().query("select " + column +
                      ", max(t.diem), sum(case when t.viewWeb = 1 and t.diem is not null then 1 else 0 end), "
                      "count(t.diem) from " +
                      marks + " where " + whose.sql + " group by " + column,
                  whose.values)) {
    Marks& known = marks_[place(row.text(0), row.text(1), row.text(2))];
    known.highest = std::max(known.highest, row.number(3));
    known.shown += row.integer(4);
    known.hidden += row.integer(5) - row.integer(4);
  }
}

ColumnState ColumnStates::of(const PlanRow& row, const MarkColumn& column) const {
  const Marks known = marks_.value(place(row.classCode, row.unit, column.key()));
  return {known.highest > 0 && known.highest <= 10,
          isGroup(row.classCode) ? known.hidden == 0 : known.shown > known.hidden};
}

void publishColumns(const QList<Publication>& changes) {
  sql::Transaction transaction(db());
  requireRight("ql_view", Right::Edit);
  QMap<QString, QList<sql::Params>> byTable, ofGuests;
  QStringList owners, trail;
  for (const Publication& change : changes) owners += change.classCode.trimmed();
  const QMap<QString, QStringList> hosts = hostsOfGuests(owners);
  for (const auto& [classCode, unit, column, published] : changes) {
    requireScope(classCode);
    if (!isGroup(classCode))
      byTable[markTable(classCode)].append(
          {published, LiteralPattern(classCode.left(kClassCode)) + '%', unit, column});
    for (const auto& [table, some] : hosts.asKeyValueRange())
      if (some.contains(classCode.trimmed()))
        ofGuests[table].append({published, unit, column, classCode, unit});
    trail += QString("Qly viewWeb:: Lop: %1; Mon: %2; MaCot: %3=%4")
                 .arg(classCode, unit, column, published ? "1" : "0");
  }
  byTable.remove({});
  // Who studies the unit again is shown where he does so.
  for (const auto [table, rows] : byTable.asKeyValueRange())
    db().execMany("update t set viewWeb = ? from " + table +
                      " t where mahs like ? and mahp = ? and maheso = ? and " + grades::kStudiedWithClass,
                  rows);
  for (const auto [table, rows] : ofGuests.asKeyValueRange())
    db().execMany("update " + table +
                      " set viewWeb = ? where mahp = ? and maheso = ? and mahs in (select g.mahs from " +
                      kGuests + " where g.Malop = ? and g.mahp = ?)",
                  rows);
  transaction.commit();
  WriteAudit(trail);
}

}  // namespace plans
