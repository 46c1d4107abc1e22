#include "windows/catalog/courseunitlist.h"

#include "grid/listing.h"
#include "rules/catalog/courseunits.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "widgets/dialogs.h"
#include "windows/base/tablerows.h"
#include "windows/catalog/majorsofunit.h"
#include "windows/catalog/teachingregistration.h"

using grid::Cell;
using grid::Names;
using grid::RowName;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",         "TT",                   30,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"MaHP",        "Mã HP",                65,  Cell::Text,      grid::MaxLength(7), Names(RowName::Typed)},
    {"MaMonHoc",    "Mã quản lý",           80,  Cell::Text,      grid::MaxLength(50)},
    {"TenHP",       "Tên học phần",         220, Cell::Text,      grid::MaxLength(250), Names(RowName::Title)},
    {"TenHPE",      "Tên Tiếng Anh",        180, Cell::Text,      grid::MaxLength(255)},
    {"VietTat",     "Viết tắt",             80,  Cell::Text,      grid::MaxLength(20)},
    {"MaCongThuc",  "Công thức điểm",       230, Cell::List,      grid::Tag("KC")},
    {"Heso",        "Số ĐVHT",              45,  Cell::Number},
    {"SoGio",       "Số tiết",              40,  Cell::Number},
    {"LyThuyet",    "Lý thuyết",            45,  Cell::Number},
    {"ThucHanh",    "Thực hành",            45,  Cell::Number},
    {"tietkiemtra", "Kiểm tra",             40,  Cell::Number},
    {"TietLTTuan",  "Số tiết LT/Tuần ",     60,  Cell::Number,    grid::Format("0"), grid::Left},
    {"TietTHTuan",  "Số tiết TH/Tuần ",     60,  Cell::Number,    grid::Format("0"), grid::Left},
    {"DoAn",        "Đồ án",                40,  Cell::Number},
    {"BaiTL",       "Bài tập lớn",          40,  Cell::Check},
    {"MaThi",       "Hình thức thi",        90,  Cell::List,      grid::Tag("TI")},
    {"ThucTap",     "Thực tập",             45,  Cell::Check},
    {"MaTT",        "Hình thức thực tập",   90,  Cell::List,      grid::Tag("TU")},
    {"BTVH",        "btvh",                 40,  Cell::Check},
    {"TNBTVH",      "Tốt nghiệp btvh",      55,  Cell::Check},
    {"HpDieuKien",  "Môn điều kiện",        45,  Cell::Check},
    {"MonKT",       "Môn Kiểm tra",         45,  Cell::Check},
    {"tuchon",      "Môn tự chọn",          45,  Cell::Check,     grid::Back(200, 200, 24)},
    {"loaiPhong",   "Loại phòng học",       140, Cell::List,      grid::Tag("LP")},
    {"listphong",   "Phòng học ưu tiên",    90,  Cell::List,      grid::Centred, grid::MaxLength(255), grid::Tag("PH")},
    {"GhiChu",      "Ghi chú",              180, Cell::Text,      grid::MaxLength(255)},
};
// clang-format on

/// Columns for make-up general education only where the school teaches it.
QList<grid::Column> columnsFor(const QString& faculty) {
  QList<grid::Column> columns(std::begin(kColumns), std::end(kColumns));
  if (!options().btvh)
    columns.removeIf([](const grid::Column& column) { return column.key.endsWith("BTVH"); });
  for (grid::Column& column : columns)
    if (column.key == "Heso") column.caption = creditsWord(faculty);
  return columns;
}

}  // namespace

// clang-format off
const ToolOf<udeListHocPhan> udeListHocPhan::kTools[] = {
    {"refresh", "Đọc lại dữ liệu",                     "refresh", Right::None,   &udeListHocPhan::refresh},
    {"savehp",  "Lưu danh mục học phần",               "save",    Right::Edit,   &udeListHocPhan::saveList, true},
    {"insert",  "Chèn dòng trống",                     "add",     Right::Edit,   &udeListHocPhan::insertUnit},
    {"delhp",   "Xóa học phần",                        "delete",  Right::Delete, &udeListHocPhan::deleteUnits},
    {"tinh",    "Tính số tiết =LT+TH+KT",              "chart",   Right::Edit,   &udeListHocPhan::addUpHours, true},
    {"up",      "Chuyển vị trí lên trên",              "up",      Right::Edit,   &udeListHocPhan::moveUp},
    {"down",    "Chuyển vị trí xuống dưới",            "down",    Right::Edit,   &udeListHocPhan::moveDown},
    {"gv",      "Đăng ký giảng dạy",                   "user",    Right::Edit,   &udeListHocPhan::openTeaching, true},
    {"dsnganh", "Danh sách các ngành",                 "major",   Right::None,   &udeListHocPhan::showMajors},
    {"excel",   "Cập nhật dữ liệu từ Windows Clipboard", "excel", Right::Print,  &udeListHocPhan::importUnits, true},
};
// clang-format on

udeListHocPhan::udeListHocPhan(const TreeChoice& faculty)
    : ListWindow("Danh sách học phần", GetRight("ql_hocphan"), "listhocphan",
                 columnsFor(faculty.code.left(kUnitCode))),
      faculty_(faculty.code.left(kUnitCode)) {
  setTools(kTools);
  grid_->setFrozen(0, 4);
  grid_->setTitle(GetTenDonViMa(faculty_) + ": " + faculty_);
  load();
}

sql::Recordset udeListHocPhan::read() { return catalog::loadCourseUnits(faculty_); }

void udeListHocPhan::store(sql::Recordset& units, const Lines& lines) {
  catalog::saveCourseUnits(records(), units, lines, faculty_, decided());
}

void udeListHocPhan::dress(int row, const sql::Row& unit) {
  grid_->setRowKey(row, unit.text("mahp").trimmed());
  grid_->setCell(row, "MaThi", GetTieuThuc(unit.text("maThi")), unit.text("maThi"));
}

/// A stored unit that has lost its code is refused.
bool udeListHocPhan::isLeftOut(int row) const {
  return grid_->rowKey(row).isEmpty() && grid_->text(row, "MaHP").trimmed().isEmpty();
}

/// Its name comes first: the code follows by itself.
void udeListHocPhan::insertUnit() {
  insertRow();
  grid_->setCurrentCell(grid_->currentRow(), "TenHP");
}

/// A new unit gets the next free code, which can be typed over.
void udeListHocPhan::summarise() {
  QList<int> wanting;
  QStringList unsaved;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!grid_->rowKey(row).isEmpty()) continue;
    if (!isLeftOut(row))
      unsaved += grid_->text(row, "MaHP").trimmed();
    else if (!isEmptyRow(*grid_, row))
      wanting += row;
  }
  if (wanting.isEmpty()) return;
  const QStringList codes = catalog::freeCourseUnitCodes(faculty_, int(wanting.size()), unsaved);
  for (qsizetype i = 0; i < codes.size(); ++i) grid_->setText(wanting[i], "MaHP", codes[i]);
}

bool udeListHocPhan::save() {
  QStringList added;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowKey(row).isEmpty()) added += grid_->text(row, "MaHP").trimmed();
  added.removeAll(QString());
  const QStringList known = catalog::knownCourseUnits(added);
  QList<int> refused;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!grid_->rowKey(row).isEmpty() ||
        !known.contains(grid_->text(row, "MaHP").trimmed(), Qt::CaseInsensitive))
      continue;
    ShowErrorMsg(QString("Mã dòng %1 Đã tồn tại, không lưu được.").arg(row));
    grid_->setText(row, "MaHP", {});
    grid_->setRowChanged(row, false);  // told already
    refused += row;
  }
  const bool complete = ListWindow::save();
  if (refused.isEmpty()) return complete;
  for (const int row : std::as_const(refused)) grid_->setRowChanged(row, true);
  setChanged(true);
  return false;
}

void udeListHocPhan::deleteUnits() {
  const QList<int> rows = chosenRows(*grid_);
  QStringList codes, names;
  for (const int row : rows) {
    if (grid_->rowKey(row).isEmpty()) continue;
    codes += grid_->rowKey(row);
    names += grid_->text(row, "TenHP");
  }
  if (!codes.isEmpty()) {
    if (!AskLoss("Chắc chắn xóa học phần: " + names.join(", ") + " ?")) return;
    catalog::deleteCourseUnits(codes);
  }
  for (auto row = rows.crbegin(); row != rows.crend(); ++row) removeRow(*row);
}

void udeListHocPhan::addUpHours() {
  for (const int row : shownRows(*grid_)) {
    const double hours =
        grid_->number(row, "LyThuyet") + grid_->number(row, "ThucHanh") + grid_->number(row, "tietkiemtra");
    if (hours == 0 || grid_->number(row, "SoGio") == hours) continue;  // some have only a total
    grid_->setNumber(row, "SoGio", hours);
    grid_->setCellColours(row, "SoGio", QColor(255, 0, 0));
    setChanged(true);
  }
}

void udeListHocPhan::importUnits() {
  if (!may(Right::Edit)) return ShowErrorMsg("Không có quyền thêm học phần");
  importCells();
}

void udeListHocPhan::openTeaching() {
  if (hasChanges()) return ShowErrorMsg("Cần phải lưu danh mục học phần trước");
  udeHocPhanGV teaching(faculty_, this);
  ui::dialogs().run(teaching);
}

void udeListHocPhan::showMajors() {
  const QString code = grid_->rowKey(chosenRow(*grid_));
  if (code.isEmpty()) throw Refusal("Cần phải lưu danh mục học phần trước");
  udeHocPhanKhoa majors(code, this);
  ui::dialogs().run(majors);
}
