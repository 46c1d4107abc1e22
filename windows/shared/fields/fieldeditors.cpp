#include "windows/shared/fields/fieldeditors.h"

#include "rules/common/codes.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/texts/dates.h"
#include "rules/common/visibility.h"
#include "rules/records/fieldedits.h"
#include "widgets/dialogs.h"
#include "windows/base/fieldgrid.h"
#include "windows/base/guarded.h"
#include "windows/base/memo.h"
#include "windows/shared/fields/addresspicker.h"
#include "windows/shared/fields/schoolpicker.h"

namespace {

/// Another text than the stored password's, so that the cell counts as edited.
const QString kSecretTyped = "•••••";

}  // namespace

QList<grid::Column> editableColumns(const QList<RecordField>& fields) {
  const bool picks = picksAddresses();
  QList<grid::Column> columns;
  for (const RecordField& field : fields) {
    grid::Column& column = columns.emplaceBack(fieldColumn(field));
    const FieldKind kind = fieldKind(field.kind);
    const bool isAddress = kind == FieldKind::Text && isAddressField(field.name);
    if (kind == FieldKind::Memo || kind == FieldKind::School || (isAddress && picks))
      column.kind = grid::Cell::Button;
    if (kind == FieldKind::School) column.width = 260;
    if (isAddress) column.width = 460;
  }
  return columns;
}

void tellWhyFixed(const QString& table, const QString& field, bool inAdmissions) {
  ShowRefusal(IsFieldVisible(field, table, {}, inAdmissions)
                  ? "Hồ sơ của lớp này đã khóa."
                  : "Bạn chưa được cấp quyền sửa thông tin này.\nADMIN cấp trong \"Định dạng hiển "
                    "thị\", mục \"Quyền cập nhật\".");
}

FieldEditors::FieldEditors(grid::Grid& grid, Records records)
    : QObject(&grid), grid_(grid), records_(std::move(records)) {
  connect(&grid, &grid::Grid::editing, this,
          [this](int row, int column, bool& allow) { allow = allow && mayEdit(row, column); });
  connect(&grid, &grid::Grid::changing, this, [this](int row, int column, QString& text, bool& accept) {
    accept = accept && take(row, column, text);
  });
  connect(&grid, &grid::Grid::buttonClicked, this, [this](int row, int column) {
    guarded("FieldEditors", [&] {
      if (grid_.isEditable() && !grid_.isCellLocked(row, column) && mayEdit(row, column))
        openPicker(row, column);
    });
  });
  const auto forget = [this] { items_.clear(); };
  connect(&grid, &grid::Grid::changesFinished, this, forget);
  connect(&grid, &grid::Grid::currentChanged, this, forget);
  connect(&recordNews(), &RecordNews::placesChanged, this, forget);
  offerLists(records_.owner);
}

void FieldEditors::offerLists(const QString& owner) {
  records_.owner = owner;
  items_.clear();
  for (int column = 1; column <= grid_.columnCount(); ++column)
    if (const grid::Column& about = grid_.columnAt(column);
        about.kind == grid::Cell::List || (about.kind == grid::Cell::Button && isCoded(fieldKind(about.tag))))
      grid_.setListItems(column, [this, kind = about.tag](int) { return items(kind); });
}

const ui::ComboItems& FieldEditors::items(const QString& kind) {
  if (!items_.contains(kind)) items_.insert(kind, fieldItems(kind, records_.owner.left(kUnitCode)));
  return items_[kind];
}

bool FieldEditors::mayEdit(int row, int column) const {
  const QString& field = grid_.columnAt(column).key;
  if (records_.table.isEmpty()) return true;
  if (isField(field, {"mahs"})) return grid_.rowKey(row).isEmpty();
  if (IsFieldVisible(field, records_.table, grid_.rowKey(row), records_.inAdmissions)) return true;
  tellWhyFixed(records_.table, field, records_.inAdmissions);
  return false;
}

bool FieldEditors::take(int row, int column, QString& text) {
  const grid::Column& about = grid_.columnAt(column);
  text = records::tidied(about.key, text);
  if (isSecretField(about.key)) {
    if (text == kSecretTyped) return false;  // copied from another row
    const bool kept = text.isEmpty() || text == kSecretShown;
    grid_.setCode(row, column, kept ? QString() : ScramblePass(text));
    if (!kept) text = kSecretTyped;
  }
  const QString fault = records::faultOfText(about.key, text);
  if (!fault.isEmpty()) grid::Grid::refuse(fault);
  return fault.isEmpty();
}

void FieldEditors::openPicker(int row, int column) {
  const FieldKind kind = fieldKind(grid_.columnAt(column).tag);
  if (kind == FieldKind::Memo) {
    if (const auto text = editMemo(grid_.text(row, column), &grid_)) grid_.editCell(row, column, *text);
  } else if (kind == FieldKind::School) {
    SchoolPicker picker(grid_.code(row, column), &grid_);
    if (ui::dialogs().run(picker)) grid_.chooseItem(row, column, picker.school());
  } else if (isAddressField(grid_.columnAt(column).key)) {
    AddressPicker picker(grid_.text(row, column), &grid_);
    if (ui::dialogs().run(picker))
      grid_.chooseItem(row, column,
                       {.text = lookups::GhepDiaChi(picker.address()), .key = picker.address().place});
  }
}
