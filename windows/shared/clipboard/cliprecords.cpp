#include "windows/shared/clipboard/cliprecords.h"

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"

using grid::Cell;

namespace clipboard {

namespace {

constexpr int kFixedColumns = 3;

Cell cellOf(const QString& kind) {
  if (kind == "11") return Cell::Check;
  if (kind == "135") return Cell::Date;
  return kind == "3" || kind == "4" ? Cell::Number : Cell::Text;
}

}  // namespace

QString recordTable(Records kind) { return kind == Records::Students ? "udehososv" : "udehosogv"; }

QList<grid::Column> recordColumns(Records kind) {
  QList<grid::Column> columns{{"~tt", "TT", 35, Cell::RowNumber, grid::Centred},
                              {"mahs", "Mã", 110, Cell::Text, grid::Tag("202")},
                              {"lop", "Lớp", 120, Cell::Text, grid::Tag("202")}};
  for (const sql::Row field :
       db().query("select TenField, TenGoi, Kieu from udeSysFields where hidden = 0 and "
                  "ViewList = 1 and tab = ? and TenField <> 'mahs' order by stt, ID",
                  {recordTable(kind)})) {
    const QString tag = field.text("Kieu").trimmed().toUpper();
    const bool isName = field.text("TenField").compare(u"hoten", Qt::CaseInsensitive) == 0;
    grid::Column column(field.text("TenField"), field.text("TenGoi"), isName ? 165 : 100, cellOf(tag));
    column.tag = tag;
    columns << column;
  }
  return columns;
}

QList<ClipRecord> loadClipRecords(Records kind, const QStringList& codes,
                                  const QList<grid::Column>& columns) {
  const QString table = recordTable(kind);
  QStringList names{"mahs", "ID"};
  for (const grid::Column& column : columns.mid(kFixedColumns)) names << db().column(table, column.key);

  QHash<QString, ClipRecord> found;
  for (const sql::Row row :
       StudentRows(codes, "select " + names.join(", ") + " from " + table + " where mahs %1")) {
    if (kind == Records::Students && !isWhomWindowShows(row.text(0), row[1].integer())) continue;
    ClipRecord record{row.text(0).trimmed(), GetLopHPInfo(row.text(0).trimmed())};
    for (int i = 2; i < names.size(); ++i) record.values << row.text(i);
    found[record.code.toUpper()] = record;
  }
  QList<ClipRecord> records;
  for (const QString& code : codes)
    if (const auto record = found.constFind(code.trimmed().toUpper()); record != found.cend())
      records << *record;
  return records;
}

}  // namespace clipboard
