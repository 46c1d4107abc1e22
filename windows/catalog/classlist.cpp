#include "windows/catalog/classlist.h"

#include <QDate>

#include "rules/admissions/applicants.h"
#include "rules/catalog/classes.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/replacing.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/clock.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/catalog/regulationlist.h"

using grid::Cell;
using grid::Names;
using grid::RowName;
using grid::Tag;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",        "TT",                   30,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"malop",      "Mã lớp",               90,  Cell::Text,  Names(RowName::Code)},
    {"tenlop",     "Tên lớp",              140, Cell::Text,  grid::MaxLength(50), Names(RowName::Title)},
    {"KT",         "Kết thúc",             60,  Cell::Check, Tag("ketthuc")},
    {"mota",       "Ghi chú",              90,  Cell::Text,  grid::MaxLength(255)},
    {"PhongHoc",   "Phòng học",            90,  Cell::List,  Tag("phong/rooms")},
    {"GiaoVien",   "Giáo viên CN ",        150, Cell::List,  Tag("magv/staff")},
    {"ngaybd",     "Ngày bắt đầu",         80,  Cell::Date},
    {"ngaykt",     "Ngày kết thúc",        80,  Cell::Date},
    {"LichHoc",    "Lịch học",             90,  Cell::List,  Tag("schedules")},
    {"Khoa",       "Khóa tổ chức",         105, Cell::Text,  grid::MaxLength(50)},
    {"namhoc",     "Khóa học",             90,  Cell::Text,  grid::MaxLength(50)},
    {"diadiemhoc", "Địa điểm học",         90,  Cell::List,  Tag("VT")},
    {"ngayThi",    "Ngày thi TN",          70,  Cell::Text,  grid::MaxLength(50)},
    {"DiaDiemTN",  "Địa điểm thi TN",      70,  Cell::Text,  grid::MaxLength(250)},
    {"KhoaTN",     "Khóa điểm tốt nghiệp", 90,  Cell::Check},
    {"KhoaHoso",   "Khóa hồ sơ",           60,  Cell::Check},
    {"MauGiayBao", "Mẫu giấy báo",         90,  Cell::List,  Tag("letters")},
    {"NhomSoGB",   "Sổ giấy báo",          90,  Cell::List,  Tag("N9")},
    {"vWeb",       "View web",             60,  Cell::Check},
    {"lock",       "Ẩn",                   60,  Cell::Check},
};
// clang-format on

/// Columns that the window leaves out are neither shown nor saved.
QList<grid::Column> columnsFor(const QString& code) {
  QList<grid::Column> columns(std::begin(kColumns), std::end(kColumns));
  if (isApplicant(code)) {
    columns[1].caption = "Mã khoá";
    columns[2].caption = "Tên khoá";
  }
  columns.removeIf([&](const grid::Column& column) {
    return (column.key == "NhomSoGB" && !isApplicant(code)) ||
           (column.key == "lock" && !(options().savedulieuloc && gIsAdmin));
  });
  return columns;
}

/// Levels and study modes that a class code has a digit for.
ui::ComboItems itemsWithDigit(const QString& group) {
  ui::ComboItems items;
  for (const Category& item : categories(group))
    if (item.weight > 0 && !item.hidden)
      items.append({.text = item.name,
                    .key = item.code,
                    .number = int(item.weight),
                    .more = {group == "HT" ? item.regulation : item.code, QString::number(item.weight)}});
  std::ranges::stable_sort(items, {}, &ui::ComboItem::number);
  return items;
}

}  // namespace

// clang-format off
const ToolOf<udeListLop> udeListLop::kTools[] = {
    {"xem",    "Xem",                  "refresh", Right::None,   &udeListLop::LoadLop},
    {"new",    "Thêm",                 "add",     Right::Edit,   &udeListLop::ThemLopMoi, true},
    {"save",   "Lưu",                  "save",    Right::Edit,   &udeListLop::saveList},
    {"del",    "Xóa",                  "delete",  Right::Delete, &udeListLop::XoaLop},
    {"paste",  "Paste",                "paste",   Right::Edit,   &udeListLop::pasteRows},
    {"dk",     "Xét điều kiện dự thi", "check",   Right::None,   &udeListLop::showAbsenceRules, true},
};
// clang-format on

udeListLop::udeListLop(const QString& caption, const QString& menuKey, const TreeChoice& choice)
    : ListWindow(caption, GetRight(menuKey), "listlop" + choice.code.left(1), columnsFor(choice.code)),
      cboKhoa_(new ui::ComboList),
      cboCapDT_(new ui::ComboList),
      cboHinhThuc_(new ui::ComboList),
      bmSText2_(new QLineEdit),
      bmLabel2_(new QPushButton("Quyết định số:")),
      bmCheck1_(new QCheckBox("Ẩn/Hiện các lớp đã kết thúc")) {
  grid_->setFrozen(0, 3);
  setTools(kTools);
  if (gIsAdmin) {
    addTool(
        {.key = "chuyen",
         .caption = "Chuyển",
         .icon = "swap",
         .tip =
             "Chọn lớp cần chuyển đi trên cây tổ chức.\nChọn lớp cần chuyển đến trên lưới danh sách các lớp"},
        Right::Edit, [this] { ChuyenDuLieuLop(); });
    showTools();
  }
  cboKhoa_->setItems(yearItems());
  cboKhoa_->selectNumber(sys::today().year());
  cboCapDT_->setHeader({"Tên", "Mã", ""});
  cboCapDT_->setItems(itemsWithDigit("CD"));
  cboHinhThuc_->setHeader({"Tên", "QĐ", ""});
  cboHinhThuc_->setItems(itemsWithDigit("HT"));
  bmSText2_->setMaxLength(1);
  bmSText2_->setFixedWidth(bmSText2_->fontMetrics().averageCharWidth() * 6);
  bmLabel2_->setToolTip("Click để xem chi tiết");
  bmCheck1_->setChecked(true);

  addChoices({{"Năm:", cboKhoa_},
              {"Cấp đào tạo:", cboCapDT_},
              {"Hình thức:", cboHinhThuc_},
              {"Thứ tự:", bmSText2_},
              {"", bmLabel2_},
              {"", bmCheck1_}});

  connect(cboCapDT_, &ui::ComboList::chosen, this, &udeListLop::showRegulation);
  connect(cboHinhThuc_, &ui::ComboList::chosen, this, &udeListLop::showRegulation);
  connect(bmSText2_, &QLineEdit::returnPressed, this, [this] { DoToolBar("new"); });
  connect(bmLabel2_, &QPushButton::clicked, this, [] {
    fQuyChe regulations;
    ui::dialogs().run(regulations);
  });
  connect(bmCheck1_, &QCheckBox::toggled, this, &udeListLop::hideEnded);
  choose(choice);
}

void udeListLop::choose(const TreeChoice& choice) {
  if (!mayLeaveRows()) return;
  BoPhanma_ = choice.code.left(kMajorCode);
  BoPhanten_ = GetTenNganh(BoPhanma_);
  presetLevel();
  showRegulation();
  LoadLop();
}

/// A major with an official code trains one level only.
void udeListLop::presetLevel() {
  const QString official = admissions::GetMaNganhDT(BoPhanma_);
  int level = 0;
  for (const Category& item : categories("T8"))
    if (!official.isEmpty() && item.nameE == official) level = int(item.weight);
  cboCapDT_->setEnabled(!(level && cboCapDT_->selectNumber(level)));
}

void udeListLop::showRegulation() {
  const int level = cboCapDT_->currentNumber(), mode = cboHinhThuc_->currentNumber();
  regulation_ =
      level && mode
          ? GetQuyCheText({.level = Level(level), .mode = StudyMode(mode), .isNew = IsQuyDinhMoi(BoPhanma_)})
          : "";
  bmLabel2_->setText("Quyết định số: " + QString(regulation_).remove("QĐ số: "));
}

sql::Recordset udeListLop::read() { return catalog::loadClasses(BoPhanma_); }

void udeListLop::store(sql::Recordset& classes, const Lines& lines) {
  catalog::saveClasses(records(), classes, lines, BoPhanma_);
  tellAudit("Lưu");
  updateTrees();
}

void udeListLop::dress(int row, const sql::Row& record) {
  grid_->setRowKey(row, record.text("Malop"));
  // Students, plans and marks carry the code in theirs.
  grid_->setCellLocked(row, "malop", true);
  if (record.text("phong").isEmpty())
    grid_->setText(row, "PhongHoc", GetPhongHoc(record.integer("idPhong")).name);
}

void udeListLop::LoadLop() {
  if (!mayLeaveRows()) return;
  load();
  grid_->setTitle(BoPhanma_ + ": " + BoPhanten_);
  bmSText2_->clear();
  hideEnded();
}

void udeListLop::hideEnded() { HideTickedRows(*grid_, "KT", bmCheck1_->isChecked()); }

void udeListLop::tellAudit(const QString& action) const {
  WriteAudit(QString("%1 - %2 -> Danh sách lớp -> %3").arg(grid_->title()).arg(rights()).arg(action));
}

void udeListLop::ThemLopMoi() {
  const int level = cboCapDT_->currentNumber(), mode = cboHinhThuc_->currentNumber();
  if (regulation_.startsWith('C'))
    return ShowErrorMsg("Không thể thêm lớp này, vì chưa xác định được Quy chế đào tạo");
  const QString code =
      catalog::newClassCode(BoPhanma_, cboKhoa_->currentKey(), bmSText2_->text(), level, mode);
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->text(row, "malop") == code) {
      grid_->setCurrentCell(row, "malop");
      return ShowErrorMsg("Mã lớp này đã có: " + code);
    }
  const int row = grid_->addRow();
  grid_->setText(row, "malop", code);
  grid_->setCellLocked(row, "malop", true);
  grid_->setText(row, "tenlop", code);  // until it is named, so that the tree shows it
  grid_->numberRows();
  grid_->setCurrentCell(row, "tenlop");
  grid_->setFocus();
  setChanged(true);
  tellAudit("Thêm - " + code);
}

void udeListLop::XoaLop() {
  const int row = chosenRow(*grid_);
  const QString code = grid_->rowKey(row),
                name = grid_->text(row, "malop") + '-' + grid_->text(row, "tenlop");
  if (!code.isEmpty()) {
    QString question =
        "Nếu xóa lớp này, toàn bộ sinh viên hiện có trong lớp\nvà các thông tin liên quan sẽ bị xóa.\n"
        "Chắc chắn chưa?";
    if (const QStringList uses = catalog::usesOfClass(code); !uses.isEmpty())
      question += "\n\n" + name + ": " + uses.join(", ");
    if (!AskLoss(question)) return;
    try {
      catalog::deleteClass(code);
    } catch (...) {
      tellAudit("Xoá lớp không thành công - " + name);
      throw;
    }
  }
  removeRow(row);
  tellAudit("Xóa - " + name);
  if (!code.isEmpty()) updateTrees();
}

void udeListLop::ChuyenDuLieuLop() {
  const int row = chosenRow(*grid_);
  const TreeChoice source = currentChoice();
  const QString target = grid_->rowKey(row);
  if (target.isEmpty()) return ShowInfoMsg("Lưu lớp mới trước khi chuyển dữ liệu đến.");
  if (source.kind != "lo" || source.code == target)
    return ShowInfoMsg(
        "Chọn lớp cần chuyển đi trên cây tổ chức.\nChọn lớp cần chuyển đến trên lưới danh sách các lớp");
  if (askBeforeJoining(
          QString("Chắc chắn chuyển TKB, Danh sách dự thi, Mức học phí của lớp: %1: %2 sang lớp: %3: %4")
              .arg(source.code, GetLopHPInfo(source.code), target, grid_->text(row, "tenlop")),
          catalog::movableData(target)))
    catalog::moveClassData(source.code, target);
}

void udeListLop::showAbsenceRules() {
  const int row = chosenRow(*grid_);
  runCommand("QuydinhTietVang",
             {.kind = "lo", .code = grid_->text(row, "malop"), .name = grid_->text(row, "tenlop")});
}
