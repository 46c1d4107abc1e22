#include "windows/shared/fields/recordsheet.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/texts/dates.h"
#include "rules/common/visibility.h"
#include "rules/records/personalrecord.h"
#include "system/numberformat.h"
#include "windows/base/fieldgrid.h"
#include "windows/shared/fields/fieldeditors.h"

using grid::Cell;

namespace {

constexpr int kValue = 2;
const grid::Column kColumns[] = {
    {"tt", "Thông tin", 240, Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)},
    {"nd", "Nội dung", 480, Cell::Text, grid::Left},
};

const QColor kEvenRow(221, 236, 254), kFixedText(96, 96, 96);
const ui::ComboItem kYes{.text = "✓", .key = "1"}, kNo{.text = "Không", .key = "0"};

bool isFixed(const QString& field) {
  return isField(field, {"mahs", "Hoten", "account", "accountRight"}) || isStampField(field);
}

/// People are told apart by these, which are changed where one sees the others.
bool isChangedInList(const QString& field, bool inAdmissions) {
  return !inAdmissions && isField(field, {"Hoten", "ngaySinh"});
}

QString listToChangeIn(const QString& code) {
  const QString text = "Họ tên, ngày sinh sửa trong Danh sách ";
  if (code.size() < kClassCode) return text + "giảng viên.";
  const SchoolClass one = GetThongTinLop(code);
  return text + "sinh viên của lớp " + one.name + '.' +
         (one.ended ? "\nLớp đã kết thúc: bỏ dấu Kết thúc trong Danh sách lớp trước." : "");
}

}  // namespace

std::span<const grid::Column> RecordSheet::columns() { return kColumns; }

RecordSheet::RecordSheet(grid::Grid& grid, bool inAdmissions)
    : QObject(&grid), grid_(grid), inAdmissions_(inAdmissions) {
  grid.setFrozen(0, 1);  // beside open panels, too, one sees what is being typed
  grid.setListItems(kValue, [this](int row) { return itemsAt(row); });
  connect(&grid, &grid::Grid::currentChanged, this, &RecordSheet::fitEditor);
  connect(&grid, &grid::Grid::editing, this, [this](int row, int, bool& allow) {
    fitEditor(row);
    if (isChangedInList(fieldAt(row).name, inAdmissions_)) {
      allow = false;
      grid::Grid::refuse(listToChangeIn(code_));
      return;
    }
    if (IsFieldVisible(fieldAt(row).name, table_, code_)) return;
    allow = false;
    tellWhyFixed(table_, fieldAt(row).name, false);
  });
  connect(&grid, &grid::Grid::changing, this, [this](int row, int, QString& text, bool& accept) {
    text = records::tidied(fieldAt(row).name, text);
    const QString fault = records::faultOfText(fieldAt(row).name, text);
    if (fault.isEmpty()) return;
    accept = false;
    grid::Grid::refuse(fault);
  });
  connect(&grid, &grid::Grid::changed, this, [this](int row) { grid_.fitRow(row); });
}

/// The grid knows editors by column, so the column is of the kind of the row that is being worked on.
void RecordSheet::fitEditor(int row) {
  if (row == 0) return;
  const FieldKind kind = fieldKind(fieldAt(row).kind);
  grid_.changeColumn(kValue, [kind](grid::Column& value) {
    value.kind = isCoded(kind) || kind == FieldKind::Tick ? Cell::List
                 : kind == FieldKind::Date                ? Cell::Date
                 : kind == FieldKind::Memo                ? Cell::Memo
                                                          : Cell::Text;
  });
}

ui::ComboItems RecordSheet::itemsAt(int row) {
  if (fieldKind(fieldAt(row).kind) == FieldKind::Tick) return {kYes, kNo};
  return fieldItems(fieldAt(row).kind, code_.left(kUnitCode));
}

void RecordSheet::show(const QString& table, const sql::Recordset& record) {
  const int wasRow = grid_.currentRow();
  fields_ = recordFields(table, inAdmissions_ ? Condition{"Tuyensinh = 1"} : Condition());
  fields_.removeIf(
      [](const RecordField& field) { return isSecretField(field.name) || isField(field.name, {"anh"}); });
  table_ = table;
  code_ = record.isEmpty() ? QString() : record.first().text("mahs").trimmed();
  {
    const grid::Grid::Loading loading(grid_);
    grid_.clear();
    for (qsizetype index = 0; index < fields_.size(); ++index) {
      const RecordField& field = fields_[index];
      const int row = grid_.addRow(field.name.toUpper(), index);
      const bool elsewhere = isChangedInList(field.name, inAdmissions_);
      const bool locked = record.isEmpty() || (isFixed(field.name) && !elsewhere);
      grid_.setText(row, "tt", field.caption);
      grid_.setRowColours(row, row % 2 == 0 ? kEvenRow : QColor());
      grid_.setCellLocked(row, kValue, locked);
      if (locked || elsewhere || !IsFieldVisible(field.name, table, code_))
        grid_.setCellColours(row, kValue, {}, kFixedText);
      if (!record.isEmpty()) showValue(row, record.first());
    }
  }
  if (grid_.rowCount() > 0) grid_.setCurrentCell(std::clamp(wasRow, 1, grid_.rowCount()), kValue);
  fitEditor(grid_.currentRow());
}

void RecordSheet::showValue(int row, const sql::Row& record) {
  const RecordField& field = fieldAt(row);
  const sql::Value value = record[field.name];
  if (fieldKind(field.kind) != FieldKind::Tick)
    showField(grid_, row, kValue, field.name, field.kind, value);
  else
    value.flag() ? grid_.setCell(row, kValue, kYes.text, kYes.key) : grid_.setCell(row, kValue, {}, {});
  if (fieldKind(field.kind) == FieldKind::Memo) grid_.fitRow(row);
}

void RecordSheet::readAgain(sql::Recordset& record, const QString& code) {
  const sql::Recordset before = std::exchange(record, records::loadRecord(code));
  if (record.isEmpty()) return;
  for (int row = 1; row <= grid_.rowCount(); ++row) {
    if (before.first()[fieldAt(row).name] == record.first()[fieldAt(row).name]) continue;
    showValue(row, record.first());
    grid_.setRowChanged(row, false);
  }
}

QHash<QString, sql::Value> RecordSheet::changedValues() const {
  QHash<QString, sql::Value> values;
  for (int row = 1; row <= grid_.rowCount(); ++row) {
    if (!grid_.isRowChanged(row)) continue;
    const RecordField& field = fieldAt(row);
    const FieldKind kind = fieldKind(field.kind);
    const QString text = grid_.text(row, kValue).trimmed(), code = grid_.code(row, kValue);
    sql::Value& value = values[field.name];
    if (kind == FieldKind::Tick) {
      value = code == kYes.key;
    } else if (kind == FieldKind::Date) {
      value = DateFromText(text);
    } else if (kind != FieldKind::Number) {
      value = isCoded(kind) ? code : text;
    } else if (const std::optional<double> number =
                   text.isEmpty()                                              ? 0
                   : isMoneyField(field.name) || isField(field.name, {"sohs"}) ? sys::parseAmount(text)
                                                                               : sys::parseNumber(text)) {
      value = *number;
    } else {
      throw Refusal(field.caption + ": \"" + text + "\" không phải là một số");
    }
  }
  return values;
}
