#include "windows/grades/formulaeditor.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/grades/book/markbook.h"
#include "windows/base/freshlist.h"
#include "windows/base/gridhelpers.h"

using grades::FormulaEntry;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"kh",     "Ký hiệu",          80,  Cell::Text,  grid::Locked, grid::Names(grid::RowName::Code)},
    {"ten",    "Loại điểm",        130, Cell::Text,  grid::Locked, grid::Names(grid::RowName::Title)},
    {"ct",     "Công thức",        300, Cell::Text,  grid::MaxLength(500)},
    {"dd",     "Định dạng",        80,  Cell::Text,  grid::Centred, grid::MaxLength(50)},
    {"thi",    "Thi1",             50,  Cell::Check, grid::Locked},
    {"dtb1",   "ĐTB1",             50,  Cell::Check, grid::Locked},
    {"dtbMH",  "ĐTB_MH",           60,  Cell::Check, grid::Locked},
    {"online", "Không nhập online", 120, Cell::Check},
};

/// Components that a formula should have, with the column that shows them.
struct Expected {
  const char* column;
  int lan;
  const char* warning;
};
constexpr Expected kExpected[] = {
    {"thi",   grades::Lan::First,        "Chưa có cột (Thi1) - Điểm thi lần 1 (Trọng số 1) "},
    {"dtb1",  grades::Lan::FirstAverage, "Chưa có cột (ĐTB1)- Điểm trung bình lần 1 (Trọng số 99)"},
    {"dtbMH", grades::Lan::Final,        "Chưa có cột (ĐTB_MH) - Điểm môn học (Trọng số 100)"},
};
// clang-format on

const QColor kAverage(255, 224, 192);
const QColor kAssessment(128, 255, 128);

ui::ComboItems componentItems() {
  ui::ComboItems items;
  for (const Category& component : categories("KD"))
    items.append(
        {.text = component.name, .key = component.code, .more = {QString::number(component.weight)}});
  std::ranges::sort(items, {}, &ui::ComboItem::key);
  return items;
}

QString invalid(int row) { return QString("Công thức dòng %1 chưa hợp lệ").arg(row); }

}  // namespace

// clang-format off
const ToolOf<udeHocPhanDiem> udeHocPhanDiem::kTools[] = {
    {"doclai", "Đọc lại dữ liệu",          "refresh", Right::None,   &udeHocPhanDiem::chooseFormula},
    {"save",   "Lưu công thức",            "save",    Right::Edit,   &udeHocPhanDiem::SaveCongThuc},
    {"check",  "Kiểm tra công thức",       "check",   Right::None,   &udeHocPhanDiem::checkFormulas},
    {"up",     "Chuyển vị trí lên trên",   "up",      Right::Edit,   &udeHocPhanDiem::moveUp, true},
    {"down",   "Chuyển vị trí xuống dưới", "down",    Right::Edit,   &udeHocPhanDiem::moveDown},
    {"del",    "Xóa dòng điểm thành phần", "delete",  Right::Delete, &udeHocPhanDiem::XoaDongCongThuc, true},
};
// clang-format on

udeHocPhanDiem::udeHocPhanDiem()
    : ChildWindow("Công thức tính điểm", GetRight(grades::kFormulaCommand)),
      cboCongthuc_(new ui::ComboList),
      CboDiem_(new ui::ComboList),
      bmCheck4_(new QCheckBox("Thêm cột khi nhập điểm:")),
      txtCot_(new QSpinBox) {
  setTools(kTools);
  grid_ = addGrid("udeHocPhanDiem", kColumns);
  offerFresh(*cboCongthuc_, [] { return categoryItems("KC"); });
  CboDiem_->setHeader({"Loại điểm", "Trọng số"});
  offerFresh(*CboDiem_, componentItems);

  auto* content = new QWidget;
  auto* choices = new QHBoxLayout;
  choices->setContentsMargins(8, 4, 8, 0);
  choices->addWidget(new QLabel("Công thức:"));
  choices->addWidget(cboCongthuc_, 2);
  choices->addSpacing(12);
  choices->addWidget(new QLabel("Thêm loại điểm:"));
  choices->addWidget(CboDiem_, 1);
  choices->addSpacing(12);
  choices->addWidget(bmCheck4_);
  choices->addWidget(txtCot_);
  auto* layout = new QVBoxLayout(content);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addLayout(choices);
  layout->addWidget(grid_, 1);
  setContent(content);

  connect(cboCongthuc_, &ui::ComboList::chosen, this, &udeHocPhanDiem::chooseFormula);
  connect(CboDiem_, &ui::ComboList::chosen, this, &udeHocPhanDiem::addComponent);
  connect(grid_, &grid::Grid::changed, this, &udeHocPhanDiem::checkRow);
  connect(bmCheck4_, &QCheckBox::toggled, txtCot_, &QSpinBox::setEnabled);
  connect(bmCheck4_, &QCheckBox::clicked, this, [this] { setChanged(true); });
  connect(txtCot_, &QSpinBox::valueChanged, this, [this] { setChanged(true); });
  if (!cboCongthuc_->selectKey(GetDefaultTieuThuc("KC"))) cboCongthuc_->setCurrentIndex(0);
  LoadCongThuc();
}

void udeHocPhanDiem::chooseFormula() {
  safely([this] {
    if (mayLeaveRows()) LoadCongThuc();
  });
  cboCongthuc_->selectKey(formula_);
}

void udeHocPhanDiem::LoadCongThuc() {
  formula_ = cboCongthuc_->currentKey();
  const bool editable = may(Right::Edit) && !formula_.isEmpty();
  read_ = formula_.isEmpty() ? grades::FormulaEntries() : grades::LoadCongThuc(formula_);
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    for (const FormulaEntry& entry : std::as_const(read_.rows)) showEntry(grid_->addRow({}, entry.id), entry);
  }
  bmCheck4_->setChecked(read_.extraColumns != 0);
  bmCheck4_->setEnabled(editable);
  txtCot_->setValue(read_.extraColumns);
  txtCot_->setEnabled(editable && bmCheck4_->isChecked());
  CboDiem_->setEnabled(editable);
  setChanged(false);
}

void udeHocPhanDiem::showEntry(int row, const FormulaEntry& entry) {
  grid_->setText(row, "kh", entry.component);
  grid_->setText(row, "ten", entry.name);
  grid_->setText(row, "ct", entry.text);
  grid_->setText(row, "dd", entry.pattern);
  grid_->setChecked(row, "online", entry.notOnline);
  for (const Expected& expected : kExpected)
    grid_->setChecked(row, expected.column, entry.weight == expected.lan);
  if (entry.weight >= grades::Lan::Assessment) grid_->setRowColours(row, kAverage);
  if (entry.weight == grades::Lan::Assessment) grid_->setCellColours(row, "ten", kAssessment);
}

QList<FormulaEntry> udeHocPhanDiem::entries() const {
  QList<FormulaEntry> entries;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    FormulaEntry entry;
    entry.id = grid_->rowId(row);
    entry.component = grid_->text(row, "kh");
    entry.name = grid_->text(row, "ten");
    entry.text = grid_->text(row, "ct");
    entry.pattern = grid_->text(row, "dd");
    entry.notOnline = grid_->isChecked(row, "online");
    entries.append(entry);
  }
  return entries;
}

void udeHocPhanDiem::addComponent(const ui::ComboItem& component) {
  const QList<FormulaEntry> known = entries();
  if (formula_.isEmpty() || std::ranges::find(known, component.key, &FormulaEntry::component) != known.end())
    return;
  FormulaEntry entry;
  entry.component = component.key;
  entry.name = component.text;
  entry.pattern = "0.0";
  entry.weight = findCategory(component.key)->weight;
  const int row = grid_->addRow();
  showEntry(row, entry);
  grid_->setCurrentCell(row, "ct");
  grid_->setFocus();
  setChanged(true);
}

void udeHocPhanDiem::checkRow(int row) {
  if (!grades::KiemTra(entries(), row - 1)) ShowErrorMsg(invalid(row));
}

void udeHocPhanDiem::checkFormulas() { allValid(); }

bool udeHocPhanDiem::allValid() {
  const QList<FormulaEntry> all = entries();
  for (int row = 1; row <= all.size(); ++row) {
    if (grades::KiemTra(all, row - 1)) continue;
    grid_->setCurrentCell(row, "ct");
    ShowErrorMsg(invalid(row));
    return false;
  }
  return true;
}

void udeHocPhanDiem::SaveCongThuc() { save(); }

bool udeHocPhanDiem::save() {
  if (formula_.isEmpty()) return true;
  grades::FormulaEntries changed{entries(), bmCheck4_->isChecked() ? txtCot_->value() : 0};
  for (int row = 1; row <= changed.rows.size(); ++row) {
    if (!changed.rows[row - 1].name.isEmpty()) continue;
    ShowErrorMsg(
        QString(
            "Dòng %1 không có trong <Loại điểm>\nNếu muốn dùng công thức này phải thêm loại điểm này trong "
            "tiêu thức")
            .arg(row));
    return false;
  }
  if (!allValid()) return false;
  if (const QString mark = grades::markAbove10(formula_, changed.rows);
      !mark.isEmpty() &&
      !AskLoss("Khi các điểm nhập vào đều là 10, \"" + mark + "\" sẽ lớn hơn 10.\nVẫn lưu công thức?"))
    return false;
  const QList<int> order = grid_->rowsInOrder();
  const QList<FormulaEntry> shown = std::exchange(changed.rows, {});
  for (const int row : order) changed.rows += shown[row - 1];
  grades::SaveCongThuc(formula_, changed, read_);
  read_ = grades::LoadCongThuc(formula_);
  for (qsizetype i = 0; i < order.size(); ++i) grid_->setRowId(order[i], changed.rows[i].id);
  setChanged(false);
  KtraCotThi();
  return true;
}

void udeHocPhanDiem::KtraCotThi() {
  for (const Expected& expected : kExpected) {
    bool found = false;
    for (int row = 1; row <= grid_->rowCount(); ++row) found |= grid_->isChecked(row, expected.column);
    if (!found) ShowErrorMsg(expected.warning);
  }
}

void udeHocPhanDiem::XoaDongCongThuc() {
  const int row = chosenRow(*grid_);
  if (const qint64 id = grid_->rowId(row)) {
    if (!AskLoss("Chắc chắn xóa dòng điểm thành phần đang chọn?" + RowNames(*grid_, {row}, "ten"))) return;
    grades::XoaDongCongThuc(id);
    read_.rows.removeIf([id](const FormulaEntry& entry) { return entry.id == id; });
  }
  grid_->removeRow(row);
}

void udeHocPhanDiem::moveUp() {
  MoveGridRow(*grid_, Move::Up);
  setChanged(true);
}

void udeHocPhanDiem::moveDown() {
  MoveGridRow(*grid_, Move::Down);
  setChanged(true);
}
