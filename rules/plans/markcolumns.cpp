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

/// By class, the mark tables of those who study a unit again with it.
QHash<QString, QStringList> tablesOfGuests(const QList<Publication>& changes) {
  QStringList classes;
  for (const Publication& change : changes) classes += change.classCode;
  classes.removeDuplicates();
  QHash<QString, QStringList> tables;
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row : db().query(
             "select distinct Malop, left(mahs, 5) from udeHocLai where Malop in " + some.sql, some.values))
      tables[row.text(0).trimmed()] += markTable(row.text(1));
  return tables;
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
  for (const PlanRow& row : rows) {
    Planned& planned = majors[row.classCode.left(kMajorCode)];
    planned.classes += row.classCode;
    planned.units += row.unit;
  }
  for (const auto& [major, planned] : majors.asKeyValueRange()) {
    const QString table = markTable(major);
    if (table.isEmpty()) continue;
    const Condition theirs = Condition{grades::kStudiedWithClass} && oneOf("mahp", planned.units.values()) &&
                             inClasses("mahs", planned.classes.values());
    for (const sql::Row row :
         db().query(QString("select left(mahs, 10), mahp, maheso, max(diem), case when ") + kShownOnWeb +
                        " then 1 else 0 end from " + table + " t where " + theirs.sql +
                        " group by left(mahs, 10), mahp, maheso",
                    theirs.values))
      states_.insert(place(row.text(0), row.text(1), row.text(2)),
                     {row.number(3) > 0 && row.number(3) <= 10, row.flag(4)});
  }
}

ColumnState ColumnStates::of(const PlanRow& row, const MarkColumn& column) const {
  return states_.value(place(row.classCode, row.unit, column.key()));
}

void publishColumns(const QList<Publication>& changes) {
  sql::Transaction transaction(db());
  requireRight("ql_view", Right::Edit);
  QMap<QString, QList<sql::Params>> byTable, ofGuests;
  const QHash<QString, QStringList> guestTables = tablesOfGuests(changes);
  QStringList trail;
  for (const auto& [classCode, unit, column, published] : changes) {
    requireScope(classCode);
    byTable[markTable(classCode)].append(
        {published, LiteralPattern(classCode.left(kClassCode)) + '%', unit, column});
    for (const QString& table : guestTables.value(classCode.trimmed()))
      ofGuests[table].append({published, unit, column, classCode, unit});
    trail += QString("Qly viewWeb:: Lop: %1; Mon: %2; MaCot: %3=%4")
                 .arg(classCode, unit, column, published ? "1" : "0");
  }
  for (auto* tables : {&byTable, &ofGuests}) tables->remove({});
  // Who studies the unit again is shown where he does so.
  for (const auto [table, rows] : byTable.asKeyValueRange())
    db().execMany("update t set viewWeb = ? from " + table +
                      " t where mahs like ? and mahp = ? and maheso = ? and " + grades::kStudiedWithClass,
                  rows);
  for (const auto [table, rows] : ofGuests.asKeyValueRange())
    db().execMany(
        "update " + table +
            " set viewWeb = ? where mahp = ? and maheso = ? and mahs in (select mahs from udeHocLai "
            "where Malop = ? and mahp = ?)",
        rows);
  transaction.commit();
  WriteAudit(trail);
}

}  // namespace plans
