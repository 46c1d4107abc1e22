#include "windows/base/tablerows.h"

#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/texts/dates.h"
#include "sql/connection.h"
#include "windows/base/fieldgrid.h"
#include "windows/base/gridhelpers.h"

using grid::Cell;

namespace {

constexpr char kDate[] = "dd/MM/yyyy";

/// Its tag is a kind of the field dictionary. Those of the category groups are lists like any other.
bool isOfDictionary(const grid::Column& column) {
  return !column.tag.isEmpty() && fieldKind(column.tag) != FieldKind::Category;
}

/// A password stays as it is stored until another is typed.
bool keepsSecret(const grid::Grid& grid, int row, int column) {
  return isSecretField(grid.columnAt(column).key) && grid.code(row, column).isEmpty();
}

QString fieldOf(const grid::Column& column) {
  if (isOfDictionary(column)) return column.key;
  const bool isNamed = column.kind == Cell::List ? column.tag.contains('/') : !column.tag.isEmpty();
  return isNamed ? column.tag.section('/', 0, 0) : column.key;
}

/// Empty for a column without a list.
QString listOf(const grid::Column& column) {
  return column.kind == Cell::List ? column.tag.section('/', -1) : QString();
}

/// Print templates of the admission letters.
ui::ComboItems letterItems() {
  ui::ComboItems items = LoadCboMauIn("9");
  for (ui::ComboItem& item : items) item.key = QString::number(item.number);
  return items;
}

QString scheduleName(const QString& code) {
  for (const ui::ComboItem& pattern : scheduleItems())
    if (pattern.key == code) return pattern.text;
  return {};
}

/// The lists beside the category dictionary.
struct List {
  const char* name;
  ui::ComboItems (*items)();
  QString (*nameOf)(const QString& code);
};
constexpr List kLists[] = {
    {"staff", staffItems, GetHoTenGV},
    {"rooms", roomItems, [](const QString& code) { return code; }},
    {"schedules", scheduleItems, scheduleName},
    {"letters", letterItems, templateName},
};

const List* findList(const QString& name) {
  const auto list = std::ranges::find_if(kLists, [&](const List& one) { return name == one.name; });
  return list == std::end(kLists) ? nullptr : list;
}

QString nameIn(const QString& list, const QString& code) {
  const List* known = findList(list);
  return code.isEmpty() ? QString() : known ? known->nameOf(code) : GetTieuThuc(code);
}

sql::Value valueOf(const grid::Grid& grid, int row, int column) {
  const grid::Column& shown = grid.columnAt(column);
  const QString text = grid.text(row, column).trimmed(), code = grid.code(row, column);
  if (isOfDictionary(shown) && (isCoded(fieldKind(shown.tag)) || isSecretField(shown.key))) return code;
  switch (shown.kind) {
    case Cell::Check:
      return grid.isChecked(row, column);
    case Cell::Number:
      return grid.number(row, column);
    case Cell::Date:
      return DateFromText(text);
    case Cell::List:
      if (listOf(shown).isEmpty()) return code.isEmpty() ? sql::Value() : sql::Value(code.toInt());
      return code;
    default:
      return text;
  }
}

/// Whether both show the same: Null, 0 and an empty text do.
bool showsSame(Cell kind, const sql::Value& stored, const sql::Value& shown) {
  if (kind == Cell::Check) return stored.flag() == shown.flag();
  if (kind == Cell::Number) return stored.number() == shown.number();
  if (kind == Cell::Date) return stored.date() == shown.date();
  return stored.text().trimmed() == shown.text();
}

void showValue(grid::Grid& grid, int row, int column, const sql::Value& value) {
  const grid::Column& shown = grid.columnAt(column);
  const QString text = value.text().trimmed();
  if (isOfDictionary(shown))
    showField(grid, row, column, shown.key, shown.tag, value);
  else if (shown.kind == Cell::Check)
    value.isNull() ? grid.setText(row, column, {}) : grid.setChecked(row, column, value.flag());
  else if (shown.kind == Cell::Number)
    value.number() == 0 ? grid.setText(row, column, {}) : grid.setNumber(row, column, value.number());
  else if (shown.kind == Cell::Date)
    grid.setText(row, column, value.date().toString(kDate));
  else if (shown.kind == Cell::List)
    grid.setCell(row, column, nameIn(listOf(shown), text), text);
  else
    grid.setText(row, column, text);
}

/// Takes over what somebody else stored in the row's record since it was read: `now` in place of `before`.
/// What the user changed stays, except where both changed the same; these columns are given back with what
/// was typed there. What the list computes it computes anew.
QMap<int, QString> joinRecord(grid::Grid& grid, int row, const sql::Row& before, const sql::Row& now) {
  QMap<int, QString> changedByBoth;
  const QList<int> retyped = grid.retypedColumns(row);
  for (int column = 1; column <= grid.columnCount(); ++column) {
    const grid::Column& shown = grid.columnAt(column);
    const QString field = fieldOf(shown);
    if (shown.kind == Cell::RowNumber || !now.has(field) || before[field] == now[field]) continue;
    if (!shown.locked && shown.formula.isEmpty() && !keepsSecret(grid, row, column)) {
      const sql::Value own = valueOf(grid, row, column);
      const bool isTyped = retyped.contains(column) || !showsSame(shown.kind, before[field], own);
      if (isTyped && !showsSame(shown.kind, now[field], own)) changedByBoth[column] = grid.text(row, column);
    }
    showValue(grid, row, column, now[field]);
  }
  grid.setRowId(row, now.index() + 1);
  return changedByBoth;
}

/// Says what stands in these columns now, and what was typed there.
QString lostIn(const grid::Grid& grid, int row, const QMap<int, QString>& columns) {
  QStringList lost;
  for (const auto& [column, typed] : columns.asKeyValueRange()) {
    lost += grid.columnAt(column).caption.simplified();
    if (grid.columnAt(column).kind != Cell::Check)
      lost.last() += QString(": \"%1\" (bạn đã nhập: \"%2\")").arg(grid.text(row, column), typed);
  }
  return QString("Dòng %1: %2").arg(row).arg(lost.join(", "));
}

}  // namespace

void offerLists(grid::Grid& grid) {
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (const QString name = listOf(grid.columnAt(column)); !name.isEmpty())
      grid.setListItems(column, [name](int) {
        const List* known = findList(name);
        return known ? known->items() : fieldItems(name);
      });
}

void nameRow(grid::Grid& grid, int row, const sql::Row& record) {
  grid.setRowId(row, record.index() + 1);
  if (grid.rowKey(row).isEmpty() && record.has("ID")) grid.setRowKey(row, '#' + record.text("ID"));
}

void showRecord(grid::Grid& grid, int row, const sql::Row& record) {
  for (int column = 1; column <= grid.columnCount(); ++column) {
    const grid::Column& shown = grid.columnAt(column);
    const QString field = fieldOf(shown);
    if (shown.kind == Cell::RowNumber || (shown.locked && !record.has(field))) continue;
    showValue(grid, row, column, record[field]);
  }
  nameRow(grid, row, record);
}

int takeRecord(const grid::Grid& grid, int row, sql::Recordset& records) {
  const bool isNew = grid.rowId(row) == 0;
  const int record = isNew ? records.addRow() : int(grid.rowId(row)) - 1;
  const QList<int> retyped = grid.retypedColumns(row);
  for (int column = 1; column <= grid.columnCount(); ++column) {
    const grid::Column& shown = grid.columnAt(column);
    if (shown.kind == Cell::RowNumber || shown.locked || keepsSecret(grid, row, column)) continue;
    const QString field = fieldOf(shown);
    const sql::Value value = valueOf(grid, row, column);
    if (isNew || !showsSame(shown.kind, records.row(record)[field], value))
      records.set(record, field, value);
    else if (retyped.contains(column))
      records.setAgain(record, field);
  }
  return record;
}

namespace {

QString join(grid::Grid& grid, sql::Recordset& records, const sql::Recordset& stored,
             const std::function<void(int row, const sql::Row& record)>& dress) {
  constexpr int kKey = 0;  // every table begins with the column that tells its rows apart
  QHash<QString, int> recordOf;
  for (const sql::Row record : stored) recordOf.insert(record.text(kKey), record.index());
  QSet<QString> known;
  for (const sql::Row record : std::as_const(records)) known.insert(record.text(kKey));

  QStringList lost;
  sql::Recordset edited = stored;
  const grid::Grid::Loading loading(grid);
  for (int row = grid.rowCount(); row >= 1; --row) {
    if (grid.rowId(row) == 0) continue;
    const sql::Row before = records.row(int(grid.rowId(row)) - 1);
    if (const auto record = recordOf.constFind(before.text(kKey)); record != recordOf.cend()) {
      const QMap<int, QString> columns = joinRecord(grid, row, before, stored.row(*record));
      if (dress) dress(row, edited.row(takeRecord(grid, row, edited)));
      if (!columns.isEmpty()) lost.prepend(lostIn(grid, row, columns));
    } else {
      if (grid.isRowChanged(row)) lost.prepend("Đã bị xóa hoặc chuyển đi: " + RowTitle(grid, row));
      grid.removeRow(row);
    }
  }
  // New rows of others stand where they put them.
  int behind = 0;
  for (const sql::Row record : stored) {
    int row = 1;
    while (row <= grid.rowCount() && grid.rowId(row) != record.index() + 1) ++row;
    if (row > grid.rowCount()) {
      if (known.contains(record.text(kKey))) continue;  // the user took it out of the list
      row = behind + 1;
      grid.insertRow(row);
      showRecord(grid, row, record);
      if (dress) dress(row, record);
    }
    behind = row;
  }
  records = stored;
  return lost.join('\n');
}

}  // namespace

/// Nobody takes the place of a chosen record that somebody else has deleted.
QString joinRecords(grid::Grid& grid, sql::Recordset& records, const sql::Recordset& stored,
                    const std::function<void(int row, const sql::Row& record)>& dress) {
  QString lost;
  grid::Grid::keepPlaces([&] { lost = join(grid, records, stored, dress); });
  return lost;
}

void storeJoined(const std::function<void()>& store, const std::function<QString()>& join) {
  try {
    return store();
  } catch (const sql::Error& error) {
    if (error.kind() != sql::Error::Kind::Conflict) throw;
  }
  // Both may have worked on different rows.
  if (const QString lost = join(); !lost.isEmpty())
    throw Refusal("Danh sách này vừa được người khác sửa, nội dung mới đã hiện lên:\n" + lost +
                  "\nHãy xem lại những dòng này rồi lưu.");
  store();
}

bool isEmptyRow(const grid::Grid& grid, int row) {
  for (int column = 1; column <= grid.columnCount(); ++column)
    if (const Cell kind = grid.columnAt(column).kind; kind != Cell::RowNumber && kind != Cell::Check)
      if (!grid.text(row, column).trimmed().isEmpty()) return false;
  return true;
}
