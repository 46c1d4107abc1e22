#include "windows/shell/tools/recordfinder.h"

#include <QHBoxLayout>
#include <QLineEdit>

#include "grid/listing.h"
#include "rules/administration/clipboardlist.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/settings.h"
#include "widgets/combolist.h"
#include "windows/base/gridhelpers.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",      "TT",           40,  Cell::RowNumber, grid::Centred},
    {"mahs",     "Mã HS",        110, Cell::Text},
    {"masv",     "Mã SV/Số HS",  110, Cell::Text},
    {"hoten",    "Họ và tên",    190, Cell::Text},
    {"ngaysinh", "Ngày sinh",    90,  Cell::Text},
    {"lop",      "Lớp",          160, Cell::Text},
};
// clang-format on

}  // namespace

// clang-format off
const ToolOf<udeFind> udeFind::kTools[] = {
    {"find", "Tìm",                     "search", Right::None, &udeFind::find},
    {"clip", "Chọn hồ sơ vào Clipboard", "user",   Right::None, &udeFind::toClipboard},
    {"tree", "Dò tìm trên cây",         "tree",   Right::None, &udeFind::showInTree},
    {"edit", "Hồ sơ chi tiết",          "edit",   Right::None, &udeFind::openRecord},
};
// clang-format on

udeFind::udeFind()
    : ChildWindow("Tìm hồ sơ", GetRight("rep_tim")), field_(new ui::ComboList), text_(new QLineEdit) {
  setTools(kTools);
  field_->setItems(administration::searchFields());
  field_->selectKey("HoTen");
  text_->setPlaceholderText("Nội dung cần tìm, Enter");
  text_->setClearButtonEnabled(true);
  connect(text_, &QLineEdit::returnPressed, this, [this] { DoToolBar("find"); });
  grid_ = addGrid("udefind", withCaption(kColumns, "masv", options().tenGoiMaSV + "/Số HS"));
  grid_->setEditable(false);
  connect(grid_, &grid::Grid::activated, this, [this] { DoToolBar("tree"); });

  auto* content = new QWidget;
  auto* line = new QHBoxLayout;
  line->setContentsMargins(8, 8, 8, 4);
  line->addWidget(field_);
  line->addWidget(text_, 1);
  auto* layout = new QVBoxLayout(content);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addLayout(line);
  layout->addWidget(grid_, 1);
  content->setFocusProxy(text_);
  setContent(content);
}

void udeFind::find() {
  const QString text = text_->text().trimmed();
  if (text.isEmpty() || field_->currentKey().isEmpty()) return ShowErrorMsg("Chưa đủ điều kiện tìm kiếm.");
  const QList<administration::ClipRecord> found =
      administration::readClipRecords(administration::findRecords(field_->currentKey(), text)).records;
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    for (const administration::ClipRecord& record : found) {
      const int row = grid_->addRow(record.code);
      grid_->setText(row, "mahs", record.code);
      grid_->setText(row, "masv", record.number);
      grid_->setText(row, "hoten", record.name);
      grid_->setText(row, "ngaysinh", record.birthDate);
      grid_->setText(row, "lop", record.className);
      if (record.archived) grid_->setRowColours(row, administration::kArchivedColour);
    }
    grid_->numberRows();
  }
  if (found.isEmpty()) ShowInfoMsg(administration::nothingFound());
}

void udeFind::showInTree() { FindTreeNode(grid_->rowKey(chosenRow(*grid_))); }

void udeFind::openRecord() {
  runCommand("udeHoso", {.kind = "sv", .code = grid_->rowKey(chosenRow(*grid_))});
}

void udeFind::toClipboard() { AddClipList(selectedKeys(*grid_)); }
