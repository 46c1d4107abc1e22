#include "windows/shared/clipboard/cliprecords.h"

#include "rules/common/lookups/fieldkinds.h"

using grid::Cell;

namespace clipboard {

namespace {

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
  for (const RecordField& field : recordFields(recordTable(kind), {"ViewList = 1"})) {
    if (isField(field.name, {"mahs"})) continue;
    grid::Column column(field.name, field.caption, isField(field.name, {"hoten"}) ? 165 : 100,
                        cellOf(field.kind));
    column.tag = field.kind;
    columns << column;
  }
  return columns;
}

}  // namespace clipboard
