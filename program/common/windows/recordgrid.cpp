#include "program/common/windows/recordgrid.h"

#include "program/common/database.h"
#include "program/common/lookups/catalogue.h"
#include "program/common/lookups/categories.h"
#include "program/common/lookups/choices.h"
#include "program/common/lookups/people.h"
#include "program/common/settings.h"
#include "program/common/windows/listfonts.h"

namespace {

const QColor kMarked(0x80, 0xff, 0x80), kHeadingText(Qt::blue), kRecordKeeping(Qt::gray);

bool isNumber(const QString& kind) {
  bool number = false;
  kind.toInt(&number);
  return number;
}

bool isOneOf(const QString& field, std::initializer_list<const char*> names) {
  return std::ranges::any_of(
      names, [&](const char* name) { return field.compare(QLatin1String(name), Qt::CaseInsensitive) == 0; });
}

/// What a coded field can hold.
ui::ComboItems fieldItems(const QString& kind) {
  if (kind == "MNG") return FillNganh();
  if (kind == "MDP") return FillDiaPhuong(Places::Communes);
  if (kind == "MTR") return FillDiaPhuong(Places::Schools);
  if (kind == "MDQ") return FillDiaPhuong(Places::MilitaryUnits);
  return categoryItems(kind);
}

grid::Column fieldColumn(const sql::Row& field) {
  using grid::Cell;
  const QString name = field.text("TenField"), kind = field.text("Kieu").trimmed().toUpper();
  grid::Column column(name, field.text("TenGoi"), 110);
  column.tag = kind;
  if (kind == "11")
    column.kind = Cell::Check, column.width = 60;
  else if (kind == "4")
    column.kind = Cell::Number, column.width = 70;
  else if (kind == "135")
    column.kind = Cell::Date, column.width = 90;
  else if (!isNumber(kind))
    column.kind = Cell::List, column.width = 130;
  else
    column.maxLength = field.integer("Kichthuoc");
  if (isOneOf(name, {"masv"})) column.caption = options().tenGoiMaSV;
  if (isOneOf(name, {"NGUOITAO", "NGUOISUA", "NGAYTAO", "NGAYSUA"})) {
    column.locked = true;
    column.fore = kRecordKeeping;
  }
  return column;
}

void showValue(grid::Grid& grid, int row, int column, const QString& field, const QString& kind,
               const sql::Value& value) {
  const QString text = value.text();
  if (kind == "MNG")
    grid.setCell(row, column, GetTenNganh(text), text);
  else if (kind == "COD")
    grid.setCode(row, column, text);
  else if (!kind.isEmpty() && !isNumber(kind))
    grid.setCell(row, column, FormatFieldValue(kind, text), text);
  else if (isOneOf(field, {"matkhau"}))
    grid.setText(row, column, text.isEmpty() ? QString() : "*****");
  else if (isOneOf(field, {"NGUOITAO", "NGUOISUA"}))
    grid.setText(row, column, GetHoTenGV(text));
  else if (value.type() == sql::Value::Type::DateTime)
    grid.setText(row, column, value.date().toString("dd/MM/yyyy"));
  else
    grid.setText(row, column, kind == "4" || kind == "11" ? FormatFieldValue(kind, text) : text);
}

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

void FillHoSoFields(grid::Grid& grid, const Condition& fields, const QString& table) {
  for (const sql::Row field : db().query("select TenField, TenGoi, Kieu, Kichthuoc from udeSysFields where "
                                         "isnull(hidden, 0) = 0 and tab = ? "
                                         "and " +
                                             fields.sql + " order by stt",
                                         sql::Params{table} + fields.values)) {
    const grid::Column column = fieldColumn(field);
    if (isOneOf(column.key, {"mahs", "hoten"})) continue;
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
      showValue(grid, firstRow + record.index(), field.column, field.name, field.kind,
                record[field.inRecord]);
}
