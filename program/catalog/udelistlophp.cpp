#include "program/catalog/udelistlophp.h"

#include <QDate>
#include <QGridLayout>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "program/catalog/studygroups.h"
#include "program/common/catalogue.h"
#include "program/common/categories.h"
#include "program/common/database.h"
#include "program/common/mainwindow.h"
#include "program/common/messages.h"
#include "program/common/settings.h"
#include "widgets/icons.h"

using catalog::Record;
using grid::Cell;
using grid::Tag;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",        "TT",                 30,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"tenHP",      "Tên học phần",       150, Cell::Text,   grid::Locked, Tag("TenHP")},
    {"malopHP",    "Mã Nhóm",            100, Cell::Text,   grid::Locked},
    {"tenlop",     "Tên Nhóm",           170, Cell::Text,   grid::MaxLength(50), Tag("tenLop")},
    {"lephi",      "Lệ phí",             75,  Cell::Number, grid::Format("### ### ###"), grid::Back(240, 158, 159), Tag("LePhi")},
    {"ngaybdNop",  "Ngày bắt đầu nộp",   80,  Cell::Date,   grid::Back(240, 158, 159), Tag("NgayBDNop")},
    {"ngayktNop",  "Ngày kết thúc nộp",  80,  Cell::Date,   grid::Back(240, 158, 159), Tag("NgayKTNop")},
    {"magv",       "Giáo viên quản lý ", 150, Cell::List,   Tag("MaGV/staff")},
    {"ngaybd",     "Ngày bắt đầu",       80,  Cell::Date,   Tag("NgayBD")},
    {"ngaykt",     "Ngày kết thúc",      80,  Cell::Date,   Tag("NgayKt")},
    {"diadiemhoc", "Địa điểm học",       90,  Cell::List,   Tag("diadiemhoc/VT")},
    {"Ketthuc",    "Kết thúc",           60,  Cell::Check,  Tag("ketthuc")},
    {"vang",       "Vắng (%)",           60,  Cell::Number, Tag("Vang")},
    {"ghichu",     "Ghi chú",            120, Cell::Text,   grid::MaxLength(255), Tag("Ghichu")},
};
// clang-format on

constexpr char kAllKinds[] = "0";
constexpr char kKindSetting[] = "LoaiNhom";  // the group panel remembers the same choice

ui::ComboItems years() {
  ui::ComboItems items;
  for (int year = 2005; year <= QDate::currentDate().year() + 2; ++year)
    items.append({.text = QString::number(year), .key = QString::number(year), .number = year});
  return items;
}

}  // namespace

// clang-format off
const ToolOf<udeListLopHP> udeListLopHP::kTools[] = {
    {"xem",   "Xem",               "refresh", Right::None,   &udeListLopHP::reload},
    {"new",   "Thêm",              "add",     Right::Edit,   &udeListLopHP::addGroup, true},
    {"save",  "Lưu",               "save",    Right::Edit,   &udeListLopHP::saveGroups},
    {"del",   "Xóa",               "delete",  Right::Delete, &udeListLopHP::deleteGroup},
    {"paste", "Paste",             "paste",   Right::Edit,   &udeListLopHP::pasteRows},
    {"ht",    "Quá trình học tập", "users",   Right::None,   &udeListLopHP::showMembers, true},
};
// clang-format on

udeListLopHP::udeListLopHP()
    : ChildWindow("Danh sách nhóm", GetRight("nh_tao")),
      cboKhoa_(new ui::ComboList),
      cboHP_(new ui::ComboList),
      cboNhom_(new ui::ComboList),
      bmSText2_(new QLineEdit),
      bmOption1_(new QRadioButton("Theo thời gian")),
      bmOption2_(new QRadioButton("Theo tên môn học")),
      bmCheck1_(new QCheckBox("Ẩn/Hiện các lớp đã kết thúc")) {
  setTools(kTools);
  grid_ = addGrid("listlopHP", kColumns);
  grid_->setFrozen(0, 4);
  catalog::offerLists(*grid_);

  auto* content = new QWidget;
  auto* rows = new QVBoxLayout(content);
  rows->setContentsMargins(0, 0, 0, 0);
  rows->setSpacing(0);
  rows->addWidget(choicePanel());
  rows->addWidget(grid_, 1);
  setContent(content);
  setFocusProxy(grid_);

  connect(cboNhom_, &ui::ComboList::chosen, this, [this] {
    SaveComboSetting(kKindSetting, *cboNhom_);
    DoToolBar("xem");
  });
  connect(cboKhoa_, &ui::ComboList::chosen, this, [this] { DoToolBar("xem"); });
  connect(bmOption1_, &QRadioButton::toggled, this, [this] { DoToolBar("xem"); });
  connect(bmCheck1_, &QCheckBox::toggled, this, &udeListLopHP::hideEnded);
  connect(grid_, &grid::Grid::activated, this, [this] { DoToolBar("ht"); });
  LoadNhom();
}

QWidget* udeListLopHP::choicePanel() {
  cboKhoa_->setItems(years());
  cboKhoa_->selectNumber(QDate::currentDate().year());
  cboNhom_->setObjectName("CboNhom");
  cboNhom_->setItems(withAll(categoryItems("N1"), kAllKinds));
  if (LoadComboSetting(kKindSetting, *cboNhom_).isEmpty()) cboNhom_->selectKey(kAllKinds);
  cboHP_->setHeader({"Tên học phần", "Mã"});
  cboHP_->setMinimumWidth(280);
  loadUnits();
  bmSText2_->setMaxLength(2);
  bmSText2_->setFixedWidth(bmSText2_->fontMetrics().averageCharWidth() * 6);
  bmOption1_->setChecked(true);
  bmCheck1_->setChecked(true);
  auto* readUnits = new QToolButton;
  readUnits->setIcon(ui::icon("tree"));
  readUnits->setToolTip("Đọc danh sách học phần theo cây tổ chức");
  connect(readUnits, &QToolButton::clicked, this, &udeListLopHP::loadUnits);

  auto* panel = new QWidget;
  auto* choices = new QGridLayout(panel);
  choices->setContentsMargins(8, 4, 8, 4);
  int column = 0;
  const auto add = [&](int row, const char* caption, QWidget* box) {
    choices->addWidget(new QLabel(QString::fromUtf8(caption)), row, column++);
    choices->addWidget(box, row, column++);
  };
  add(0, "Năm:", cboKhoa_);
  add(0, "Học phần:", cboHP_);
  choices->addWidget(readUnits, 0, column++);
  add(0, "Thứ tự:", bmSText2_);
  column = 0;
  add(1, "Sắp xếp:", bmOption1_);
  ++column;
  choices->addWidget(bmOption2_, 1, column++);
  ++column;
  choices->addWidget(bmCheck1_, 1, column, 1, 3);
  add(0, "", new QWidget);
  choices->addWidget(new QLabel("Loại nhóm:"), 0, 7);
  choices->addWidget(cboNhom_, 0, 8);
  choices->setColumnStretch(9, 1);
  return panel;
}

/// The units of the faculty that is chosen in the tree, or all.
void udeListLopHP::loadUnits() {
  const QString chosen = cboHP_->currentKey();
  const QString node = currentChoice().code;
  ui::ComboItems items;
  for (const sql::Row row :
       db().query("select mahp, TenHP from udeHocPhan where mahp like ? order by TenHP, mahp",
                  {(node.size() < 3 ? QString() : node.left(3)) + '%'}))
    items.append({.text = row.text("TenHP"), .key = row.text("mahp"), .more = {row.text("mahp")}});
  cboHP_->setItems(items);
  cboHP_->selectKey(chosen);
}

void udeListLopHP::reload() {
  if (mayLeaveRows()) LoadNhom();
}

void udeListLopHP::LoadNhom() {
  const QList<Record> groups = catalog::loadGroups(
      {.kind = cboNhom_->currentKey(), .year = cboKhoa_->currentNumber(), .byUnit = bmOption2_->isChecked()});
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    loaded_.clear();
    for (const Record& group : groups) {
      loaded_.insert(group.code, group);
      const int row = grid_->addRow(group.code, group.id);
      grid_->setCode(row, "~tt", group["Nhom"].text());
      grid_->setText(row, "malopHP", group.code);
      catalog::showRecord(*grid_, row, group);
    }
  }
  hideEnded();
  setChanged(false);
}

void udeListLopHP::hideEnded() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row)
    grid_->setRowVisible(row, !(bmCheck1_->isChecked() && grid_->isChecked(row, "Ketthuc")));
  grid_->numberRows();
}

void udeListLopHP::addGroup() {
  const ui::ComboItem unit = cboHP_->current();
  QString kind = cboNhom_->currentKey();
  if (kind == kAllKinds) kind = GetDefaultTieuThuc("N1");
  // Groups that aren't saved yet count, too.
  QString code = catalog::newGroupCode(unit.key, cboKhoa_->currentNumber(), bmSText2_->text());
  const auto isShown = [&] {
    for (int row = 1; row <= grid_->rowCount(); ++row)
      if (grid_->text(row, "malopHP") == code) return true;
    return false;
  };
  for (int serial = code.right(2).toInt(); isShown();) {
    if (!bmSText2_->text().isEmpty()) return ShowErrorMsg("Mã nhóm này đã có");
    code = catalog::newGroupCode(unit.key, cboKhoa_->currentNumber(), QString::number(++serial));
  }
  const int row = grid_->addRow();
  grid_->setText(row, "malopHP", code);
  grid_->setText(row, "tenHP", unit.text);
  grid_->setText(row, "tenlop",
                 (unit.text.left(40) + " - nhóm " + QString::number(code.right(2).toInt())).left(50));
  grid_->setCode(row, "~tt", kind);
  grid_->numberRows();
  grid_->setCurrentCell(row, "tenlop");
  setChanged(true);
}

void udeListLopHP::saveGroups() { save(); }

bool udeListLopHP::save() {
  QList<Record> groups;
  QList<int> rows;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const bool isNew = grid_->rowKey(row).isEmpty();
    if (!isNew && !grid_->isRowChanged(row)) continue;
    Record group = catalog::recordAt(*grid_, row, loaded_.value(grid_->rowKey(row)));
    group.code = grid_->text(row, "malopHP");
    group.isNew = isNew;
    if (isNew) group.set("Nhom", grid_->code(row, "~tt"));
    groups.append(group);
    rows.append(row);
  }
  catalog::saveGroups(groups);
  for (const int row : std::as_const(rows)) {
    const QString code = grid_->text(row, "malopHP");
    grid_->setRowKey(row, code);
    grid_->setRowChanged(row, false);
    loaded_[code] = catalog::recordAt(*grid_, row);
  }
  setChanged(false);
  updateStudyGroups();
  return true;
}

void udeListLopHP::deleteGroup() {
  const int row = grid_->currentRow();
  if (row == 0 || !AskYesNo("Chắc chắn xóa nhóm " + grid_->text(row, "tenlop") + " và các đăng ký của nhóm?"))
    return;
  if (const QString code = grid_->rowKey(row); !code.isEmpty()) catalog::deleteGroup(code);
  grid_->removeRow(row);
  grid_->numberRows();
  updateStudyGroups();
}

void udeListLopHP::pasteRows() { grid_->paste(); }

void udeListLopHP::showMembers() {
  const int row = grid_->currentRow();
  if (row && !grid_->rowKey(row).isEmpty())
    runCommand("nn_ht", {.kind = "nh", .code = grid_->rowKey(row), .name = grid_->text(row, "tenlop")});
}
