#include "windows/base/fieldgrid.h"

#include "rules/common/settings.h"
#include "windows/base/listfonts.h"

namespace {

const QColor kMarked(0x80, 0xff, 0x80), kHeadingText(Qt::blue), kRecordKeeping(Qt::gray);

}  // namespace

void HighlightGridRows(grid::Grid& grid, const QString& value, int column) {
  for (int row = 1; row <= grid.rowCount(); ++row) {
    if ((column > 0 ? grid.code(row, column) : grid.rowKey(row)) != value) continue;
    grid.setRowColours(row, kMarked);
    grid.setCurrentCell(row, std::min(3, grid.columnCount()));
  }
}

int AddGridGroupRow(grid::Grid& grid, int level, const QString& key, grid::Grid::Col column,
                    const QString& text) {
  const int row = grid.addRow(key);
  grid.setRowLevel(row, level);
  grid.setText(row, column, text);
  if (level == grid::Group1) {
    QFont font = listFont(ListFont::Rows);
    font.setItalic(true);
    grid.setRowFont(row, font);
    grid.setRowColours(row, {}, kHeadingText);
  }
  return row;
}

grid::Column fieldColumn(const RecordField& field) {
  using grid::Cell;
  grid::Column column(field.name, field.caption, field.size > 50 ? 160 : 100);
  column.tag = field.kind;
  const FieldKind kind = fieldKind(field.kind);
  if (kind == FieldKind::Tick)
    column.kind = Cell::Check, column.width = 60;
  else if (kind == FieldKind::Number)
    column.kind = Cell::Number, column.width = 70;
  else if (kind == FieldKind::Date)
    column.kind = Cell::Date, column.width = 90;
  else if (isCoded(kind))
    column.kind = Cell::List, column.width = 130;
  if (isMoneyField(field.name)) column.format = "### ### ###", column.width = 90;
  if (isField(field.name, {"Doituong", "NguonTin"})) column.width = 190;
  if (isField(field.name, {"Hoten"})) column.names = grid::RowName::Title;
  if (isField(field.name, {"GioiTinh"})) column.words = "Nam/Nữ";
  if (isField(field.name, {"masv"})) column.caption = options().tenGoiMaSV;
  if (isField(field.name, {"masv", "ngaySinh"})) column.align = grid::Align::Centre;
  if (isStampField(field.name)) {
    column.locked = true;
    column.fore = kRecordKeeping;
  }
  return column;
}

void showField(grid::Grid& grid, int row, int column, const QString& field, const QString& kind,
               const sql::Value& value) {
  grid.setCell(row, column, fieldText(field, kind, value),
               isCoded(fieldKind(kind)) ? value.text().trimmed() : QString());
}

void FillHoSoFields(grid::Grid& grid, const Condition& fields, const QString& table) {
  for (const RecordField& field : recordFields(table, fields)) {
    if (isField(field.name, {"mahs", "hoten"})) continue;
    const grid::Column column = fieldColumn(field);
    grid.addColumn(column);
    if (column.kind == grid::Cell::List)
      grid.setListItems(column.key, [kind = column.tag](int) { return fieldItems(kind); });
  }
}

void FillFieldGrid(grid::Grid& grid, const sql::Recordset& records, int firstRow, int firstColumn,
                   int lastColumn) {
  struct Field {
    int column, inRecord;
    QString name, kind;
  };
  QList<Field> fields;
  for (int column = firstColumn; column <= (lastColumn ? lastColumn : grid.columnCount()); ++column)
    if (const QString name = grid.columnAt(column).key; records.column(name) >= 0)
      fields += Field{column, records.column(name), name, grid.columnAt(column).tag.toUpper()};
  for (const sql::Row record : records)
    for (const Field& field : fields)
      showField(grid, firstRow + record.index(), field.column, field.name, field.kind,
                record[field.inRecord]);
}
