#include "windows/catalog/majorlist.h"

#include "rules/catalog/majors.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"manganh",    "Mã ngành",          70,  Cell::Text,   grid::MaxLength(7), grid::Names(grid::RowName::Typed)},
    {"ManganhDT",  "Mã quản lý",        90,  Cell::List,   grid::MaxLength(50), grid::Tag("T8")},
    {"tennganh",   "Tên ngành",         200, Cell::Text,   grid::MaxLength(200), grid::Names(grid::RowName::Title)},
    {"sohk",       "Số HK",             60,  Cell::Number, grid::Format("0")},
    {"mota",       "Mô tả",             90, Cell::Text,   grid::MaxLength(255)},
    {"KT",         "Kết thúc",          60,  Cell::Check,  grid::Tag("ketthuc")},
    {"ThoiGian",   "Thời gian đào tạo", 100, Cell::Text,   grid::MaxLength(50)},
    {"tennganhE",  "Tên tiếng Anh",     180, Cell::Text,   grid::MaxLength(255)},
    {"KhoaQuanLy", "Khoa quản lý",      190, Cell::List,   grid::Tag("KO")},
    {"vWeb",       "View web",          70,  Cell::Check},
};
// clang-format on

/// The official majors by the codes that they have there, which is what a major stores.
ui::ComboItems officialMajors() {
  ui::ComboItems items;
  for (const Category& item : categories("T8"))
    if (!item.hidden && !item.nameE.isEmpty())
      items.append({.text = item.nameE, .key = item.nameE, .more = {item.name}});
  return items;
}

}  // namespace

// clang-format off
const ToolOf<udeListNganh> udeListNganh::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",            "refresh", Right::None,   &udeListNganh::refresh},
    {"new",     "Thêm ngành đào tạo mới",     "add",     Right::Edit,   &udeListNganh::addMajor, true},
    {"save",    "Lưu danh mục ngành đào tạo", "save",    Right::Edit,   &udeListNganh::saveList, true},
    {"del",     "Xóa ngành đào tạo",          "delete",  Right::Delete, &udeListNganh::deleteMajor, true},
    {"up",      "Chuyển vị trí lên trên",     "up",      Right::Edit,   &udeListNganh::moveUp, true},
    {"down",    "Chuyển vị trí xuống dưới",   "down",    Right::Edit,   &udeListNganh::moveDown},
    {"open",    "Mở khung chương trình",      "list",    Right::None,   &udeListNganh::openCurriculum, true},
};
// clang-format on

udeListNganh::udeListNganh(const TreeChoice& faculty)
    : ListWindow("Danh sách ngành", GetRight("ql_khung"), "udelistnganh", kColumns) {
  setTools(kTools);
  grid_->setListItems("ManganhDT", [](int) { return officialMajors(); });
  grid_->setListCaptions("ManganhDT", {"Mã quản lý", "Tên ngành"});
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    if (column == grid_->column("ManganhDT")) takeOfficialName(row);
  });
  connect(grid_, &grid::Grid::activated, this, [this](int row, int column) {
    if (column == grid_->column("manganh") && !grid_->rowKey(row).isEmpty()) DoToolBar("open");
  });
  choose(faculty);
}

void udeListNganh::choose(const TreeChoice& faculty) {
  const QString code = faculty.code.left(kUnitCode);
  if (code == faculty_.code || !mayLeaveRows()) return;
  faculty_ = {.kind = "ko", .code = code, .name = GetTenDonViMa(code)};
  grid_->setTitle(code + ": " + faculty_.name);
  load();
}

sql::Recordset udeListNganh::read() { return catalog::loadMajors(faculty_.code); }

void udeListNganh::store(sql::Recordset& majors, const Lines& lines) {
  catalog::saveMajors(records(), majors, lines, faculty_.code, decided());
  updateTrees();
}

void udeListNganh::dress(int row, const sql::Row& major) {
  const QString official = major.text("MaNganhDT").trimmed();
  grid_->setCell(row, "ManganhDT", official, official);
  grid_->setRowKey(row, major.text("manganh").trimmed());
  // Classes, students and the table of marks carry the code in theirs.
  grid_->setCellLocked(row, "manganh", true);
}

QString udeListNganh::auditSubject() const {
  const QString name = grid_->text(grid_->currentRow(), "tennganh");
  return grid_->title() + (name.isEmpty() ? "" : " -> " + name);
}

void udeListNganh::takeOfficialName(int row) {
  const QString official = grid_->code(row, "ManganhDT");
  if (official.isEmpty()) return;
  for (const Category& item : categories("T8"))
    if (item.nameE == official) return grid_->setText(row, "tennganh", item.name);
}

void udeListNganh::addMajor() {
  QStringList used;
  for (int row = 1; row <= grid_->rowCount(); ++row) used += grid_->text(row, "manganh").trimmed();
  const QString code = catalog::nextMajorCode(faculty_.code, used);
  if (code.isEmpty()) return;
  const int row = grid_->addRow();
  grid_->setText(row, "manganh", code);
  grid_->setCurrentCell(row, "tennganh");
  grid_->setFocus();
  setChanged(true);
}

void udeListNganh::deleteMajor() {
  const int row = chosenRow(*grid_);
  if (const QString code = grid_->rowKey(row); !code.isEmpty()) {
    const catalog::MajorContents contents = catalog::contentsOfMajor(code);
    QString question = QString(
                           "Nếu xóa ngành học này [%1], toàn bộ các dữ liệu liên quan sẽ bị xóa. "
                           "Chắc chắn chưa?")
                           .arg(code);
    question += QString("\nKhung chương trình: %1 học phần; %2 lớp; %3 sinh viên")
                    .arg(contents.courseUnits)
                    .arg(contents.classes)
                    .arg(contents.students);
    for (const QString& result : contents.results) question += "; " + result;
    if (!AskLoss(question)) return;
    catalog::deleteMajor(code);
    updateTrees();
  }
  removeRow(row);
}

void udeListNganh::openCurriculum() {
  const int row = chosenRow(*grid_);
  const QString code = grid_->rowKey(row);
  if (code.isEmpty()) return ShowInfoMsg("Lưu danh mục ngành đào tạo trước khi mở khung chương trình.");
  runCommand("ql_nganh",
             {.kind = code.size() > 5 ? "cn" : "ng", .code = code, .name = grid_->text(row, "tennganh")});
}
