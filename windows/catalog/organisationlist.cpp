#include "windows/catalog/organisationlist.h"

#include "rules/catalog/units.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/visibility.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"madv",       "Mã",          70,  Cell::Text, grid::MaxLength(6), grid::Names(grid::RowName::Typed)},
    {"tendv",      "Tên bộ phận", 260, Cell::Text, grid::MaxLength(255), grid::Names(grid::RowName::Title)},
    {"isdaotao",   "Khoa/Phòng",  110, Cell::List},
    {"QuyDinhmoi", "QĐ từ 2017",  80,  Cell::Check},
    {"An",         "Ẩn",          40,  Cell::Check},
    {"diachi",     "Địa chỉ",     160, Cell::Text, grid::MaxLength(255)},
    {"DienThoai",  "Điện thoại",  90,  Cell::Text, grid::MaxLength(50)},
    {"fax",        "Fax",         90,  Cell::Text, grid::MaxLength(50)},
    {"email",      "email",       120, Cell::Text, grid::MaxLength(255)},
    {"vWeb",       "View web",    70,  Cell::Check},
};
// clang-format on

const ui::ComboItems kKinds = {{"Hành chính", "0"}, {"Khoa đào tạo", "1"}, {"Khoa giảng dạy", "2"}};

}  // namespace

// clang-format off
const ToolOf<udeListTochuc> udeListTochuc::kTools[] = {
    {"save",    "Lưu danh mục bộ phận tổ chức", "save",    Right::Edit,   &udeListTochuc::saveList},
    {"del",     "Xóa bộ phận tổ chức",          "delete",  Right::Delete, &udeListTochuc::deleteUnit},
    {"addrow",  "Thêm dòng trống",              "add",     Right::Edit,   &udeListTochuc::appendRow, true},
    {"insrow",  "Chèn dòng trống",              "right",   Right::Edit,   &udeListTochuc::insertRow},
    {"up",      "Chuyển vị trí lên trên",       "up",      Right::Edit,   &udeListTochuc::moveUp},
    {"down",    "Chuyển vị trí xuống dưới",     "down",    Right::Edit,   &udeListTochuc::moveDown},
    {"refresh", "Đọc lại dữ liệu",              "refresh", Right::None,   &udeListTochuc::refresh, true},
};
// clang-format on

udeListTochuc::udeListTochuc()
    : ListWindow("Hệ thống tổ chức", GetRight("ql_tcdt"), "udeListtochuc", kColumns) {
  setTools(kTools);
  grid_->setListItems("isdaotao", kKinds);
  load();
}

sql::Recordset udeListTochuc::read() { return catalog::loadUnits(); }

void udeListTochuc::store(sql::Recordset& units, const Lines& lines) {
  catalog::saveUnits(records(), units, lines, decided());
  updateTrees();
}

void udeListTochuc::dress(int row, const sql::Row& unit) {
  const QString code = unit.text("madv").trimmed(), kind = unit.text("IsDaotao");
  const auto known = std::ranges::find(kKinds, kind, &ui::ComboItem::key);
  grid_->setText(row, "isdaotao", known == kKinds.end() ? QString() : known->text);
  grid_->setRowKey(row, code);
  // Staff, majors and course units carry the code in theirs.
  for (int column = 1; column <= grid_->columnCount(); ++column)
    grid_->setCellLocked(row, column, grid_->columnAt(column).key == "madv" || !maySeeStaff(code));
  QFont font = grid_->font();
  font.setBold(code.size() == 3);
  grid_->setCellFont(row, "madv", font);
  grid_->setCellFont(row, "tendv", font);
}

void udeListTochuc::deleteUnit() {
  const int row = chosenRow(*grid_);
  if (const QString code = grid_->rowKey(row); !code.isEmpty()) {
    const QStringList staff = catalog::staffOfUnit(code);
    QString question = QString("Chắc chắn xóa bộ phận này và các hồ sơ trực thuộc ?\n%1: %2 hồ sơ cán bộ")
                           .arg(grid_->text(row, "tendv"))
                           .arg(staff.size());
    if (const QStringList teaching = teachingLeftBy(staff); !teaching.isEmpty())
      question += "\nSẽ còn lại dưới mã cũ: " + teaching.join(", ");
    if (!AskLoss(question)) return;
    catalog::deleteUnit(code);
    updateTrees();
  }
  removeRow(row);
}
