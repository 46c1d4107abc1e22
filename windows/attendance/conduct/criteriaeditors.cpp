#include "windows/attendance/conduct/criteriaeditors.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "windows/base/listfonts.h"
#include "windows/lists/files/clipimport.h"

using attendance::Criterion;
using grid::Cell;
using grid::Centred;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"STT",     "Tiêu chí",          56,  Cell::Number, Centred, grid::Names(grid::RowName::Code)},
    {"NoiDung", "Nội dung đánh giá", 640, Cell::Memo,   grid::MaxLength(1000)},
    {"Diem",    "Điểm tối đa",       70,  Cell::Number, Centred},
};
// clang-format on

const QColor kSum(221, 231, 250);
constexpr char kSumRow[] = "tong", kDetails[] = "/ct";  ///< keys of rows, the second behind the criterion's

int addRowOf(grid::Grid& grid, const Criterion& criterion, int number) {
  const int row = grid.addRow(criterion.code);
  grid.setNumber(row, "STT", number);
  grid.setText(row, "NoiDung", criterion.text);
  grid.setNumber(row, "Diem", criterion.maximum);
  grid.fitRow(row);
  return row;
}

}  // namespace

CriteriaEditor::CriteriaEditor(const QString& caption, const QString& command, const QString& layoutName)
    : ChildWindow(caption, GetRight(command)),
      grid_(addGrid(layoutName, kColumns)),
      command_(command),
      sets_(new ui::ComboList) {
  sets_->setObjectName("CboLoai");
  sets_->setItems(categoryItems("R1"));
  if (!sets_->selectKey(GetDefaultTieuThuc("R1"))) sets_->setCurrentIndex(0);
  set_ = sets_->currentKey();
  addChoices({{"Loại phiếu:", sets_}});
  setContent(grid_);
  connect(grid_, &grid::Grid::changed, this, [this](int row) { grid_->fitRow(row); });
  connect(sets_, &ui::ComboList::chosen, this,
          [this](const ui::ComboItem& set) { safely([&] { showSet(set.key); }); });
}

void CriteriaEditor::choose(const TreeChoice& node) {
  showSet(node.code.size() < kUnitCode ? set_ : attendance::criteriaSetOf(node.code));
}

void CriteriaEditor::showSet(const QString& set) {
  const auto showChosen = qScopeGuard([this] { sets_->selectKey(set_); });
  if (!mayLeaveRows()) return;
  set_ = set;
  load();
}

void CriteriaEditor::refresh() { showSet(set_); }

void CriteriaEditor::load() {
  seen_ = attendance::loadCriteria(set_);
  showAll();
  setChanged(false);
}

void CriteriaEditor::showAll() {
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  showCriteria();
}

bool CriteriaEditor::save() {
  QList<Edited<Criterion>> criteria;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const auto seen = std::ranges::find(seen_, grid_->rowKey(row), &Criterion::code);
    if (seen == seen_.end()) continue;
    Criterion& criterion = criteria.emplace_back(*seen, *seen).now;
    criterion.number = int(grid_->number(row, "STT"));  // wherever the row was sorted to
    criterion.text = grid_->text(row, "NoiDung");
    criterion.maximum = grid_->number(row, "Diem");
    take(row, criterion);
  }
  try {
    attendance::saveCriteria(set_, criteria, command_);
  } catch (const Overtaken&) {
    QList<Criterion> stored;
    seen_.clear();
    for (const auto& [seen, now] : std::as_const(criteria)) {
      stored += seen;
      seen_ += now;
    }
    showAll();
    seen_ = stored;
    setChanged(true);
    throw;
  }
  load();
  return true;
}

// clang-format off
const ToolOf<RL_Thangdiem> RL_Thangdiem::kTools[] = {
    {"doc", "Đọc danh sách lớp",          "refresh", Right::None, &RL_Thangdiem::refresh},
    {"luu", "Lưu tiêu chí rèn luyện",     "save",    Right::Edit, &RL_Thangdiem::saveList},
    {"ct",  "Cập nhật chi tiết tiêu chí", "list",    Right::Edit, &RL_Thangdiem::openSubCriteria, true},
};
// clang-format on

RL_Thangdiem::RL_Thangdiem(const TreeChoice& node)
    : CriteriaEditor("Phiếu đánh giá rèn luyện", "rl_tc", "rl_thangdiem") {
  setTools(kTools);
  grid_->changeColumn("STT", [](grid::Column& column) { column.locked = true; });
  choose(node);
}

void RL_Thangdiem::showCriteria() {
  for (const Criterion& criterion : std::as_const(seen_)) addRowOf(*grid_, criterion, grid_->rowCount() + 1);
}

void RL_Thangdiem::openSubCriteria() { ShowChildForm(new RL_ThangdiemCT(set_)); }

// clang-format off
const ToolOf<RL_NhapTieuchi> RL_NhapTieuchi::kTools[] = {
    {"doc",   "Đọc tiêu chí rèn luyện",                "refresh", Right::None, &RL_NhapTieuchi::refresh},
    {"luu",   "Lưu tiêu chí rèn luyện",                "save",    Right::Edit, &RL_NhapTieuchi::saveList},
    {"excel", "Cập nhật dữ liệu từ Windows Clipboard", "excel",   Right::Edit, &RL_NhapTieuchi::importCells, true},
};
// clang-format on

RL_NhapTieuchi::RL_NhapTieuchi(const TreeChoice& node)
    : CriteriaEditor("Nhập tiêu chí rèn luyện", "rl_capnhat", "nhaptieuchiRLCT") {
  setTools(kTools);
  connect(grid_, &grid::Grid::changesFinished, this, &RL_NhapTieuchi::showSum);
  choose(node);
}

void RL_NhapTieuchi::showCriteria() {
  const auto addPlainRow = [this](const QString& key, const QString& text) {
    const int row = grid_->addRow(key);
    grid_->setText(row, "NoiDung", text);
    for (const char* column : {"STT", "Diem"}) grid_->setCellLocked(row, column, true);
    grid_->fitRow(row);
    return row;
  };
  for (const Criterion& criterion : std::as_const(seen_)) {
    const int row = addRowOf(*grid_, criterion, criterion.number);
    grid_->setCellColours(row, "NoiDung", {}, Qt::blue);
    addPlainRow(criterion.code + kDetails, criterion.details);
    for (const char* column : {"STT", "Diem"}) grid_->merge(row, column, 2, 1);  // for both, and one step
  }
  const int sum = addPlainRow(kSumRow, "Tổng cộng");
  grid_->setRowAside(sum, grid::Aside::Last);
  grid_->setRowColours(sum, kSum);
  grid_->setRowFont(sum, listFont(ListFont::Heading));
  showSum();
}

void RL_NhapTieuchi::showSum() {
  double sum = 0;
  for (const Criterion& criterion : std::as_const(seen_))
    sum += grid_->number(grid_->findRow(criterion.code), "Diem");
  grid_->setNumber(grid_->findRow(kSumRow), "Diem", sum);
}

void RL_NhapTieuchi::take(int row, Criterion& criterion) const {
  criterion.details = grid_->text(grid_->findRow(grid_->rowKey(row) + kDetails), "NoiDung");
}

void RL_NhapTieuchi::importCells() { openClipImport(*grid_); }

const ToolOf<RL_ThangdiemCT> RL_ThangdiemCT::kTools[] = {
    {"doc", "Đọc danh sách lớp", "refresh", Right::None, &RL_ThangdiemCT::load},
};

RL_ThangdiemCT::RL_ThangdiemCT(const QString& set)
    : ChildWindow("Phiếu đánh giá rèn luyện", GetRight("rl_tc")),
      grid_(addGrid("rl_thangdiem", kColumns)),
      sets_(new ui::ComboList),
      criteria_(new ui::ComboList) {
  setTools(kTools);
  grid_->setEditable(false);
  sets_->setItems(categoryItems("R1"));
  sets_->selectKey(set);
  addChoices({{"Loại phiếu:", sets_}, {"Tiêu chí:", criteria_}});
  setContent(grid_);
  connect(sets_, &ui::ComboList::chosen, this, [this] {
    criteria_->setItems({});
    DoToolBar("doc");
  });
  connect(criteria_, &ui::ComboList::chosen, this, [this] { DoToolBar("doc"); });
  load();
}

void RL_ThangdiemCT::listCriteria() {
  const QString set = sets_->currentKey();
  ui::ComboItems items;
  for (const Criterion& criterion : attendance::loadCriteria(set))
    items.append({.text = criterion.text, .key = set + criterion.code});
  criteria_->setItems(withAll(items, set));
  criteria_->setCurrentIndex(0);
}

void RL_ThangdiemCT::load() {
  if (criteria_->items().isEmpty()) listCriteria();
  QList<Criterion> points = attendance::loadSubCriteria(criteria_->currentKey());
  if (points.isEmpty()) points = attendance::loadSubCriteria(sets_->currentKey());
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (const Criterion& point : std::as_const(points)) addRowOf(*grid_, point, grid_->rowCount() + 1);
}
