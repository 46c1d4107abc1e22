#include "windows/records/partnerlist.h"

#include "rules/common/messages.h"
#include "rules/records/internships.h"
#include "system/search.h"

using grid::Cell;
using grid::MaxLength;
using grid::Names;
using grid::RowName;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~stt",      "STT",            36,  Cell::RowNumber, grid::Centred},
    {"Madt",      "Mã ĐT ",         60,  Cell::Text, MaxLength(10), Names(RowName::Typed)},
    {"TenDT",     "Tên ĐT",         240, Cell::Text, MaxLength(150), Names(RowName::Title)},
    {"DiaChi",    "Địa chỉ",        210, Cell::Text, MaxLength(150)},
    {"dienthoai", "Điện thoại",     90,  Cell::Text, MaxLength(50)},
    {"daidien",   "Người đại diện", 130, Cell::Text, MaxLength(100)},
    {"mobile",    "Mobile",         90,  Cell::Text, MaxLength(20)},
    {"ghichu",    "Ghi chú",        100, Cell::Text, MaxLength(250)},
    {"tutuc",     "Tự túc",         45,  Cell::Check},
};
// clang-format on

}  // namespace

// clang-format off
const ToolOf<TT_DoiTac> TT_DoiTac::kTools[] = {
    {"load",  "Xem",           "refresh", Right::None,   &TT_DoiTac::showAll},
    {"add",   "Thêm",          "add",     Right::Edit,   &TT_DoiTac::appendRow, true},
    {"save",  "Lưu",           "save",    Right::Edit,   &TT_DoiTac::saveList},
    {"del",   "Xoá",           "delete",  Right::Delete, &TT_DoiTac::deleteCurrent},
    {"excel", "Copy từ excel", "excel",   Right::Edit,   &TT_DoiTac::importCells},
    {"close", "Xong",          "close",   Right::None,   &TT_DoiTac::finish, true},
};
// clang-format on

TT_DoiTac::TT_DoiTac()
    : ListWindow("Danh sách công ty", GetRight(records::kInternshipList), "TT_doitac", kColumns),
      sought_(new QLineEdit) {
  setTools(kTools);
  addChoices({{"Tìm:", sought_}});
  connect(sought_, &QLineEdit::textChanged, this, &TT_DoiTac::search);
  resize(fontMetrics().averageCharWidth() * 155, fontMetrics().height() * 26);
  load();
}

sql::Recordset TT_DoiTac::read() { return records::loadPartners(); }

void TT_DoiTac::store(sql::Recordset& partners, const Lines& lines) {
  records::savePartners(records(), partners, lines);
  emit partnersChanged();
}

/// Saving gives the missing codes.
void TT_DoiTac::dress(int row, const sql::Row& partner) { grid_->setText(row, "Madt", partner.text("MaDT")); }

void TT_DoiTac::search() {
  const sys::Search search(sought_->text());
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    QStringList texts;
    for (const char* column : {"Madt", "TenDT", "DiaChi", "dienthoai", "daidien", "mobile"})
      texts += grid_->text(row, column);
    grid_->setRowVisible(row, search.isEmpty() || search.finds(texts.join(' ')));
  }
  grid_->numberRows();
}

void TT_DoiTac::showAll() {
  sought_->clear();
  refresh();
}

void TT_DoiTac::deleteCurrent() {
  const int row = chosenRow(*grid_);
  if (const qint64 id = storedId(row)) {
    if (!AskLoss("Chắc chắn xoá đối tác đang chọn?\n" + grid_->text(row, "TenDT"))) return;
    records::deletePartner(id);
    emit partnersChanged();
  }
  removeRow(row);
}
