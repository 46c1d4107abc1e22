#include "windows/catalog/studygrouplist.h"

#include <QButtonGroup>
#include <QDate>
#include <QToolButton>
#include <algorithm>

#include "rules/catalog/courseunits.h"
#include "rules/catalog/studygroups.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "system/clock.h"
#include "widgets/icons.h"
#include "windows/base/gridhelpers.h"

using grid::Cell;
using grid::Names;
using grid::RowName;
using grid::Tag;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",        "TT",                 30,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"tenHP",      "Tên học phần",       200, Cell::Text,   grid::Locked},
    {"malopHP",    "Mã Nhóm",            100, Cell::Text,   Names(RowName::Code)},
    {"tenlop",     "Tên Nhóm",           230, Cell::Text,   grid::MaxLength(50), Names(RowName::Title)},
    {"lephi",      "Lệ phí",             75,  Cell::Number, grid::Format("### ### ###"), grid::Back(240, 158, 159)},
    {"ngaybdNop",  "Ngày bắt đầu nộp",   80,  Cell::Date,   grid::Back(240, 158, 159)},
    {"ngayktNop",  "Ngày kết thúc nộp",  80,  Cell::Date,   grid::Back(240, 158, 159)},
    {"magv",       "Giáo viên quản lý ", 150, Cell::List,   Tag("staff")},
    {"ngaybd",     "Ngày bắt đầu",       80,  Cell::Date},
    {"ngaykt",     "Ngày kết thúc",      80,  Cell::Date},
    {"diadiemhoc", "Địa điểm học",       90,  Cell::List,   Tag("VT")},
    {"Ketthuc",    "Kết thúc",           60,  Cell::Check},
    {"vang",       "Vắng (%)",           60,  Cell::Number, grid::Format("0")},
    {"ghichu",     "Ghi chú",            120, Cell::Text,   grid::MaxLength(255)},
};
// clang-format on

constexpr char kAllKinds[] = "0";

}  // namespace

// clang-format off
const ToolOf<udeListLopHP> udeListLopHP::kTools[] = {
    {"xem",   "Xem",               "refresh", Right::None,   &udeListLopHP::LoadNhom},
    {"new",   "Thêm",              "add",     Right::Edit,   &udeListLopHP::addGroup, true},
    {"save",  "Lưu",               "save",    Right::Edit,   &udeListLopHP::saveList},
    {"del",   "Xóa",               "delete",  Right::Delete, &udeListLopHP::deleteGroup},
    {"paste", "Paste",             "paste",   Right::Edit,   &udeListLopHP::pasteRows},
    {"ht",    "Quá trình học tập", "users",   Right::None,   &udeListLopHP::showMembers, true},
};
// clang-format on

udeListLopHP::udeListLopHP()
    : ListWindow("Danh sách nhóm", GetRight("nh_tao"), "listlopHP", kColumns),
      cboKhoa_(new ui::ComboList),
      cboHP_(new ui::ComboList),
      cboNhom_(new ui::ComboList),
      bmSText2_(new QLineEdit),
      bmOption1_(new QRadioButton("Theo thời gian")),
      bmOption2_(new QRadioButton("Theo tên môn học")),
      bmCheck1_(new QCheckBox("Ẩn/Hiện các lớp đã kết thúc")) {
  setTools(kTools);
  grid_->setFrozen(0, 4);
  fillChoices();

  for (const ui::ComboList* list : {cboNhom_, cboKhoa_})
    connect(list, &ui::ComboList::chosen, this, [this] { DoToolBar("xem"); });
  connect(bmOption1_, &QRadioButton::toggled, this, [this] { DoToolBar("xem"); });
  connect(bmCheck1_, &QCheckBox::toggled, this, &udeListLopHP::hideEnded);
  connect(grid_, &grid::Grid::activated, this, [this] { DoToolBar("ht"); });
  LoadNhom();
}

void udeListLopHP::fillChoices() {
  cboKhoa_->setItems(yearItems());
  cboKhoa_->selectNumber(sys::today().year());
  cboNhom_->setObjectName("CboNhom");
  cboNhom_->setItems(withAll(categoryItems("N1"), kAllKinds));
  cboNhom_->selectKey(kAllKinds);
  cboHP_->setHeader({"Tên học phần", "Mã"});
  cboHP_->setMinimumWidth(cboHP_->fontMetrics().averageCharWidth() * 20);
  cboHP_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  loadUnits();
  bmSText2_->setMaxLength(2);
  bmSText2_->setFixedWidth(bmSText2_->fontMetrics().averageCharWidth() * 6);
  auto* orders = new QButtonGroup(this);  // the first has a caption, and so another parent
  for (QRadioButton* order : {bmOption1_, bmOption2_}) orders->addButton(order);
  bmOption1_->setChecked(true);
  bmCheck1_->setChecked(true);
  auto* readUnits = new QToolButton;
  readUnits->setIcon(ui::icon("tree"));
  readUnits->setToolTip("Đọc danh sách học phần theo cây tổ chức");
  connect(readUnits, &QToolButton::clicked, this, &udeListLopHP::loadUnits);

  addChoices({{"Năm:", cboKhoa_},
              {"Học phần:", cboHP_},
              {"", readUnits},
              {"Thứ tự:", bmSText2_},
              {"Loại nhóm:", cboNhom_}});
  addChoices({{"Sắp xếp:", bmOption1_}, {"", bmOption2_}, {"", bmCheck1_}});
}

/// First those of the faculty that is chosen in the tree. Its students also learn what others teach.
void udeListLopHP::loadUnits() {
  const QString chosen = cboHP_->currentKey(), faculty = currentChoice().code.left(kUnitCode);
  ui::ComboItems units = catalog::courseUnitItems();
  std::ranges::stable_partition(units,
                                [&](const ui::ComboItem& unit) { return unit.key.startsWith(faculty); });
  cboHP_->setItems(units);
  cboHP_->selectKey(chosen);
}

sql::Recordset udeListLopHP::read() {
  return catalog::loadGroups(
      {.kind = cboNhom_->currentKey(), .year = cboKhoa_->currentNumber(), .byUnit = bmOption2_->isChecked()});
}

void udeListLopHP::store(sql::Recordset& groups, const Lines& lines) {
  for (const int group : lines)
    if (group >= 0 && groups.isAdded(group))
      groups.set(group, "Nhom", newKinds_.value(groups.row(group).text("malopHP")));
  catalog::saveGroups(records(), groups, lines);
  updateStudyGroups();
}

void udeListLopHP::dress(int row, const sql::Row& group) {
  grid_->setRowKey(row, group.text("malopHP").trimmed());
  grid_->setCellLocked(row, "malopHP", true);
}

void udeListLopHP::LoadNhom() {
  if (!mayLeaveRows()) return;
  load();
  grid_->setTitle("Danh sách nhóm - Năm " + cboKhoa_->current().text);
  hideEnded();
}

void udeListLopHP::hideEnded() { HideTickedRows(*grid_, "Ketthuc", bmCheck1_->isChecked()); }

void udeListLopHP::addGroup() {
  const ui::ComboItem unit = cboHP_->current();
  QString kind = cboNhom_->currentKey();
  if (kind == kAllKinds) kind = GetDefaultTieuThuc("N1");
  QStringList unsaved;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->rowKey(row).isEmpty()) unsaved += grid_->text(row, "malopHP");
  const QString code = catalog::newGroupCode(unit.key, cboKhoa_->currentNumber(), bmSText2_->text(), unsaved);
  const int row = grid_->addRow();
  grid_->setText(row, "malopHP", code);
  grid_->setCellLocked(row, "malopHP", true);
  grid_->setText(row, "tenHP", unit.text);
  grid_->setText(row, "tenlop",
                 (unit.text.left(40) + " - nhóm " + QString::number(code.right(2).toInt())).left(50));
  newKinds_.insert(code, kind);
  grid_->numberRows();
  grid_->setCurrentCell(row, "tenlop");
  grid_->setFocus();
  setChanged(true);
}

void udeListLopHP::deleteGroup() {
  const int row = chosenRow(*grid_);
  if (!AskLoss("Chắc chắn xóa nhóm " + grid_->text(row, "tenlop") + " và các đăng ký của nhóm?")) return;
  if (const QString code = grid_->rowKey(row); !code.isEmpty()) catalog::deleteGroup(code);
  removeRow(row);
  updateStudyGroups();
}

void udeListLopHP::showMembers() {
  const int row = chosenRow(*grid_);
  if (!grid_->rowKey(row).isEmpty())
    runCommand("nn_ht", {.kind = "nh", .code = grid_->rowKey(row), .name = grid_->text(row, "tenlop")});
}
