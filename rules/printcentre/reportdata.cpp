#include "rules/printcentre/reportdata.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/dates.h"
#include "rules/common/visibility.h"
#include "rules/statistics/search.h"

namespace printcentre {
namespace {

QString baseTable(bool ofStudents) {
  return tableOf(ofStudents ? statistics::Persons::Students : statistics::Persons::Staff);
}

bool same(const QString& one, const QString& other) { return one.compare(other, Qt::CaseInsensitive) == 0; }

/// As an ORDER BY takes it, with names in the order of the alphabet and dates in that of the calendar, those
/// that can't be read last.
QString sorted(const QString& table, const QString& field, bool descending) {
  const QString column = db().table(table) + '.' + db().column(table, field),
                way = descending ? " desc" : " asc";
  for (const sql::ColumnInfo& known : db().columns(table)) {
    if (!same(known.name, field)) continue;
    if (holdsDatesAsTexts(field, known.type))
      return "isnull(" + birthDaySql(column) + (descending ? ", '')" : ", '99999999')") + way;
    if (known.type.endsWith("text")) return "cast(" + column + " as nvarchar(4000))" + way;
    if (known.type.endsWith("char")) return column + " collate Vietnamese_CI_AS" + way;
  }
  return column + way;
}

/// Code and name, then the report's columns.
sql::Recordset read(const UserReport& report, const QString& node) {
  const QString base = baseTable(report.ofStudents), code = base + ".mahs";
  Condition where = report.ofStudents ? BuildHoSoFilter() : BuildHoSoGVFilter() && visibleStaff(code);
  where = where && statistics::codesUnder(code, node);
  QStringList selected{code + " as hoso_masogoc", base + ".Hoten as hoso_hoten"}, joins, order;
  for (const ReportColumn& column : report.columns) {
    const QString table = db().table(column.table);
    selected +=
        QString("%1.%2 as c%3").arg(table, db().column(column.table, column.field)).arg(selected.size());
    if (!same(column.table, base)) joins += QString(" left join %1 on %1.mahs = %2").arg(table, code);
    where = where && statistics::conditionOf(column.table, column.condition);
    if (column.sort != Sort::None)
      order += sorted(column.table, column.field, column.sort == Sort::Descending);
  }
  joins.removeDuplicates();
  if (report.grouped)
    order.prepend(QString("left(%1, %2)").arg(code).arg(report.ofStudents ? kClassCode : kUnitCode));
  order += code;
  return db().query("select " + selected.join(", ") + " from " + base + joins.join(QString()) + " where " +
                        where.sql + " order by " + order.join(", "),
                    where.values);
}

}  // namespace

QList<FieldGroup> reportFields(bool ofStudents) {
  QList<FieldGroup> groups{{baseTable(ofStudents), "Sơ yếu lý lịch"}};
  for (const sql::Row page :
       db().query("select tabname, TenGoi from udeSysTabs where Loai = ? order by stt, tabname",
                  {ofStudents ? 0 : 1}))
    if (db().tableExists(page.text(0).trimmed())) groups.append({page.text(0).trimmed(), page.text(1)});
  for (FieldGroup& group : groups) {
    group.fields = statistics::searchableFields(group.table);
    group.fields.removeIf([isRecord = &group == &groups.first()](const RecordField& field) {
      return fieldKind(field.kind) == FieldKind::Memo || (isRecord && isField(field.name, {"mahs", "Hoten"}));
    });
  }
  return groups;
}

RecordField fieldOf(const ReportColumn& column, const QList<FieldGroup>& groups) {
  for (const FieldGroup& group : groups)
    for (const RecordField& field : group.fields)
      if (same(group.table, column.table) && same(field.name, column.field)) return field;
  throw Refusal("Cột \"" + column.caption + "\" không có trong các thông tin của hồ sơ.");
}

QList<ReportRow> RunReport(const UserReport& report, const QString& node) {
  requireRight(kUserReports, Right::Print);
  const QList<FieldGroup> groups = reportFields(report.ofStudents);
  QList<RecordField> fields;
  for (const ReportColumn& column : report.columns) fields += fieldOf(column, groups);

  QList<ReportRow> rows;
  for (const sql::Row record : read(report, node)) {
    ReportRow row{.code = record.text(0).trimmed(), .name = record.text(1)};
    row.group = row.code.left(report.ofStudents ? kClassCode : kUnitCode);
    row.further = !rows.isEmpty() && rows.last().code == row.code;
    for (int i = 0; i < fields.size(); ++i) {
      const bool isRepeated = row.further && same(report.columns[i].table, groups.first().table);
      row.cells += isRepeated ? QString() : fieldText(fields[i].name, fields[i].kind, record[i + 2]);
    }
    rows += row;
  }
  return rows;
}

}  // namespace printcentre
