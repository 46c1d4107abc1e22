#include "program/catalog/records.h"

#include "program/common/cachedtable.h"
#include "program/common/catalogue.h"
#include "program/common/categories.h"
#include "program/common/database.h"
#include "program/common/dates.h"
#include "program/common/people.h"

using grid::Cell;

namespace catalog {
namespace {

constexpr char kDate[] = "dd/MM/yyyy";

QString fieldOf(const grid::Column& column) { return column.tag.section('/', 0, 0).toLower(); }
QString listOf(const grid::Column& column) { return column.tag.section('/', 1); }

ui::ComboItems roomItems() {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select maPhong, sochohoc from udePhongHoc order by stt, ID"))
    items.append({.text = row.text(0), .key = row.text(0), .more = {row.text(1)}});
  return items;
}

QString templateName(const QString& id) {
  static CachedTable<QString> names("udemauIn", "ID", "select ID, tenthe from udemauIn",
                                    [](QString& name, const sql::Row& row) { name = row.text("tenthe"); });
  return names[id];
}

/// Print templates of the admission letters.
ui::ComboItems letterItems() {
  ui::ComboItems items = LoadCboMauIn("9");
  for (ui::ComboItem& item : items) item.key = QString::number(item.number);
  return items;
}

ui::ComboItems itemsOf(const QString& list) {
  if (list == "staff") return staffItems();
  if (list == "rooms") return roomItems();
  if (list == "schedules") return schedulePatterns();
  if (list == "letters") return letterItems();
  return categoryItems(list);
}

QString nameIn(const QString& list, const QString& code) {
  if (code.isEmpty() || list == "rooms") return code;
  if (list == "staff") return GetHoTenGV(code);
  if (list == "letters") return templateName(code);
  if (list != "schedules") return GetTieuThuc(code);
  for (const ui::ComboItem& pattern : schedulePatterns())
    if (pattern.key == code) return pattern.text;
  return {};
}

bool isSame(const sql::Value& stored, const sql::Value& shown) {
  if (stored.isNull()) return shown.text().isEmpty() || shown == sql::Value(0);
  return stored == shown || (!shown.isNull() && stored.text() == shown.text());
}

}  // namespace

Record recordOf(const sql::Row& row, const sql::Recordset& rows) {
  Record record;
  const QStringList names = rows.columnNames();
  for (int column = 0; column < names.size(); ++column)
    record.fields.insert(names[column].toLower(), row[column]);
  record.id = record["ID"].integer();
  return record;
}

void writeFields(sql::Recordset& stored, int row, const Record& record) {
  for (auto field = record.fields.begin(); field != record.fields.end(); ++field) {
    const sql::Value now = stored.row(row)[field.key()];
    if (isSame(now, *field)) continue;
    if (const auto before = record.before.constFind(field.key());
        before != record.before.cend() && !isSame(now, *before))
      throw sql::Error(sql::Error::Kind::Conflict,
                       record.code + " vừa được sửa ở máy khác. Đọc lại danh sách rồi sửa lại.");
    stored.set(row, field.key(), *field);
  }
}

void showRecord(grid::Grid& grid, int row, const Record& record) {
  for (int i = 1; i <= grid.columnCount(); ++i) {
    const grid::Column& column = grid.columnAt(i);
    const QString field = fieldOf(column);
    if (field.isEmpty()) continue;
    const sql::Value value = record.fields.value(field);
    switch (column.kind) {
      case Cell::List: {
        const QString code = value.text().trimmed();
        grid.setCell(row, i, nameIn(listOf(column), code), code);
        break;
      }
      case Cell::Check:
        grid.setChecked(row, i, value.flag());
        break;
      case Cell::Date:
        grid.setText(row, i, value.dateTime().toString(kDate));
        break;
      default:
        grid.setText(row, i, value.text());
    }
  }
}

Record recordAt(const grid::Grid& grid, int row, const Record& loaded) {
  Record record{.code = grid.rowKey(row), .id = grid.rowId(row)};
  for (int i = 1; i <= grid.columnCount(); ++i) {
    const grid::Column& column = grid.columnAt(i);
    const QString field = fieldOf(column);
    if (field.isEmpty() || column.locked) continue;
    const QString text = grid.text(row, i).trimmed();
    sql::Value& value = record.fields[field];
    if (column.kind == Cell::Check)
      value = grid.isChecked(row, i);
    else if (column.kind == Cell::List)
      value = grid.code(row, i);
    else if (column.kind == Cell::Date)
      value = DateFromText(text);
    else if (column.kind == Cell::Number)
      value = text.isEmpty() ? sql::Value() : sql::Value(grid.number(row, i));
    else
      value = text;
    if (const auto before = loaded.fields.constFind(field); before != loaded.fields.cend()) {
      if (isSame(*before, value))
        record.fields.remove(field);
      else
        record.before.insert(field, *before);
    }
  }
  return record;
}

void offerLists(grid::Grid& grid) {
  for (int i = 1; i <= grid.columnCount(); ++i)
    if (const grid::Column& column = grid.columnAt(i); column.kind == Cell::List)
      grid.setListItems(i, [list = listOf(column)](int) { return itemsOf(list); });
}

ui::ComboItems staffItems() {
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select Hoten, mahs from udeHosoGV where mahs <> '0000000' order by tenviet, mahs"))
    items.append(
        {.text = row.text(0), .key = row.text(1), .more = {row.text(1), GetTenDonViMa(row.text(1))}});
  return items;
}

const ui::ComboItems& schedulePatterns() {
  static const ui::ComboItems patterns = {
      {.text = " "},
      {.text = "Sáng: 2,4,6", .key = "10,2,4"},
      {.text = "Chiều: 2,4,6", .key = "20,2,4"},
      {.text = "Tối: 2,4,6", .key = "30,2,4"},
      {.text = "Sáng: 3,5,7", .key = "11,3,5"},
      {.text = "Chiều: 3,5,7", .key = "21,3,5"},
      {.text = "Tối: 3,5,7", .key = "31,3,5"},
  };
  return patterns;
}

}  // namespace catalog
