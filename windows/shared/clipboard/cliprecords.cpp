#include "windows/shared/clipboard/cliprecords.h"

#include "rules/common/lookups/fieldkinds.h"
#include "windows/base/fieldgrid.h"

using grid::Cell;

namespace clipboard {

QString recordTable(Records kind) { return kind == Records::Students ? "udehososv" : "udehosogv"; }

QList<grid::Column> recordColumns(Records kind) {
  QList<grid::Column> columns{{"~tt", "TT", 35, Cell::RowNumber, grid::Centred},
                              {"mahs", "Mã", 110, Cell::Text, grid::Tag("202")},
                              {"lop", "Lớp", 120, Cell::Text, grid::Tag("202")}};
  for (const RecordField& field : recordFields(recordTable(kind), {"ViewList = 1"}))
    if (!isField(field.name, {"mahs"})) columns << fieldColumn(field);
  return columns;
}

}  // namespace clipboard
