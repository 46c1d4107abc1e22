#include "windows/marksheet/columnlockwindow.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "windows/base/closingquestion.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/lists/headingrows.h"
#include "windows/marksheet/markcells.h"

using grades::Study;
using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~stt",      "TT",        30,  Cell::RowNumber, grid::Centred},
    {"ma",        "Mã",        70,  Cell::Text, Locked, grid::Back(224, 224, 224), grid::Names(grid::RowName::Code)},
    {"cotdiem",   "cột điểm",  110, Cell::Text, Locked, grid::Back(224, 224, 224), grid::Names(grid::RowName::Title)},
    {"lan1Khoa",  "Lần 1",     60,  Cell::Check},
    {"lan1ngay",  "Ngày khóa", 135, Cell::Text, Locked},
    {"lan1Nguoi", "Người",     80,  Cell::Text, Locked},
    {"lan2Khoa",  "Học lại",   60,  Cell::Check},
    {"lan2ngay",  "Ngày khóa", 135, Cell::Text, Locked},
    {"lan2Nguoi", "Người",     80,  Cell::Text, Locked},
};
// clang-format on

/// Each has the time and the account behind it.
constexpr int kTicks[] = {4, 7};
Study studyOf(int column) { return column == kTicks[0] ? Study::First : Study::Again; }

}  // namespace

udeDiemNhap_KhoaCot::udeDiemNhap_KhoaCot(QWidget* owner)
    : QDialog(owner), lblCap_(new QLabel), grid_(new grid::Grid) {
  setWindowTitle("Quản lý khóa điểm");
  grid_->setObjectName("Grid");
  grid_->setColumns(kColumns);
  grid_->setLayoutName("udediemnhapKhoaCot");
  grid_->setEditable(true);
  LoadGridLayout(*grid_);
  ApplyColCaptions(*grid_, "udeDiemNhap_KhoaCot");

  auto* buttons = new QDialogButtonBox;
  const auto addButton = [&](const char* caption, auto action) {
    QPushButton* button = buttons->addButton(caption, QDialogButtonBox::ActionRole);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this,
            [this, action] { guarded("udeDiemNhap_KhoaCot", [&] { (this->*action)(); }); });
    return button;
  };
  QPushButton* save = addButton("Lưu", &udeDiemNhap_KhoaCot::save);
  addButton("Xem", &udeDiemNhap_KhoaCot::load);
  addButton("Xong", &QWidget::close);
  askBeforeClosing(*this, {.saveButton = save,
                           .isChanged = [this] { return !changedLocks().isEmpty(); },
                           .save = [this] { this->save(); }});
  auto* rows = new QVBoxLayout(this);
  rows->addWidget(lblCap_);
  rows->addWidget(grid_, 1);
  rows->addWidget(buttons);
  resize(fontMetrics().averageCharWidth() * 135, fontMetrics().height() * 24);

  connect(grid_, &grid::Grid::editing, this,
          [this](int row, int column, bool& allow) { allow = mayUnlock_ || !stored(row, column).locked; });
  connect(grid_, &grid::Grid::changed, this, &udeDiemNhap_KhoaCot::ticked);
}

void udeDiemNhap_KhoaCot::choose(const QString& owner, const QString& unit) {
  Malop_ = owner;
  MaHocPhan_ = unit;
  load();
}

void udeDiemNhap_KhoaCot::load() {
  stored_ = marksheet::DocKhoaCot(Malop_, MaHocPhan_);
  mayUnlock_ = marksheet::mayUnlock();
  auto columns = marksheet::lockableColumns({{Malop_, MaHocPhan_}});
  lblCap_->setText("Môn: " + GetHocPhanInfo(MaHocPhan_).name + ";  Lớp: " + GetLopHPInfo(Malop_));
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (const marksheet::LockableColumn& column : columns[{Malop_, MaHocPhan_}]) {
    const int row = grid_->addRow(column.key);
    grid_->setText(row, "~stt", QString::number(row));
    grid_->setText(row, "ma", column.key);
    grid_->setText(row, "cotdiem", column.caption);
    for (const int tick : kTicks) {
      grid_->setChecked(row, tick, stored(row, tick).locked);
      showState(row, tick);
    }
  }
  const int all = grid_->addRow();
  grid_->setText(all, "cotdiem", "Hoàn thành");
  grid_->setRowColours(all, marksheet::colour::kPink);
  standForOthers(*grid_, all);
  for (const int tick : kTicks) {
    bool locked = true;
    for (int row = 1; row < all; ++row) locked = locked && grid_->isChecked(row, tick);
    grid_->setChecked(all, tick, locked);
  }
}

marksheet::LockState udeDiemNhap_KhoaCot::stored(int row, int column) const {
  const auto lock = stored_.find({grid_->rowKey(row), studyOf(column)});
  return lock == stored_.end() ? marksheet::LockState() : lock->second;
}

void udeDiemNhap_KhoaCot::showState(int row, int column) {
  marksheet::LockState state = stored(row, column);
  const bool unsaved = grid_->isChecked(row, column) != state.locked;
  if (unsaved) state = {.changed = GetServerDate(), .account = gNhanVien};
  grid_->setCellColours(row, column, unsaved ? marksheet::colour::kUnsavedLock : QColor());
  grid_->setText(row, column + 1, state.changed.toString("dd/MM/yyyy HH:mm:ss"));
  grid_->setText(row, column + 2, state.account);
}

void udeDiemNhap_KhoaCot::ticked(int row, int column) {
  if (!grid_->rowKey(row).isEmpty()) return showState(row, column);
  // Stored locks are taken away one by one only.
  for (int other = 1; other < row; ++other)
    if (!stored(other, column).locked || !grid_->isChecked(other, column)) {
      grid_->setChecked(other, column, grid_->isChecked(row, column));
      showState(other, column);
    }
}

QList<grades::MarkLock> udeDiemNhap_KhoaCot::changedLocks() const {
  QList<grades::MarkLock> locks;
  for (int row = 1; row < grid_->rowCount(); ++row)
    for (const int tick : kTicks)
      if (const bool locked = grid_->isChecked(row, tick); locked != stored(row, tick).locked)
        locks.append({Malop_, MaHocPhan_, grid_->rowKey(row), {}, studyOf(tick), locked});
  return locks;
}

void udeDiemNhap_KhoaCot::save() {
  marksheet::saveLocks(changedLocks());
  grid::Grid::keepPlaces([this] {
    load();
    emit saved();
  });
}
