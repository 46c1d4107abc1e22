#include "program/catalog/udegv.h"

#include "program/catalog/teacherplan.h"
#include "program/common/catalogue.h"
#include "program/common/messages.h"
#include "program/common/session.h"

using grid::Cell;
using grid::Locked;
using grid::Tag;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"tt",        "TT",            40,  Cell::Text,   Locked, grid::Centred},
    {"mahocphan", "Học phần",      100, Cell::Text,   Locked},
    {"tenhp",     "Tên học phần",  230, Cell::Text,   Locked},
    {"heso",      "DVHT",          50,  Cell::Number, Locked},
    {"slsv2",     "Số SV",         50,  Cell::Number, Locked},
    {"PhongHoc",  "Phòng học",     80,  Cell::Text,   Locked},
    {"ngaybd",    "Ngày bắt đầu",  80,  Cell::Date,   Tag("NgayBD")},
    {"ngaykt",    "Ngày kết thúc", 80,  Cell::Date,   Tag("NgayKt")},
    {"Giaodiem",  "Giao điểm",     60,  Cell::Check,  Tag("Giaodiem")},
    {"hoanthanh", "Hoàn thành",    70,  Cell::Check,  Tag("hoanthanh")},
    {"ghichu",    "Ghi chú",       150, Cell::Text,   grid::MaxLength(255), Tag("Ghichu")},
};
// clang-format on

const QColor kTheme(188, 207, 249);

}  // namespace

const ToolOf<udeGV> udeGV::kTools[] = {
    {"xem", "Xem", "refresh", Right::None, &udeGV::LoadKeHoachGV},
};

/// A teacher's own plan needs no right but the login.
udeGV::udeGV() : ChildWindow("Kế hoạch giảng dạy", Right::Edit), finished_(new QCheckBox("Đã hoàn thành")) {
  setTools(kTools);
  grid_ = addGrid("udeGV", kColumns);
  addChoices({{"", finished_}});
  setContent(grid_);
  connect(finished_, &QCheckBox::toggled, this, [this] { DoToolBar("xem"); });
  connect(grid_, &grid::Grid::changesFinished, this, [this] {
    try {
      save();
    } catch (const std::exception& failure) {
      ShowError(failure, "udeGV");
    }
  });
  LoadKeHoachGV();
}

void udeGV::LoadKeHoachGV() {
  const QList<catalog::TaughtClass> classes = catalog::loadTeacherPlan(gMaHs, finished_->isChecked());
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  loaded_.clear();
  const auto heading = [&] {
    const int row = grid_->addRow();
    grid_->setRowLevel(row, grid::Heading);
    grid_->setRowColours(row, kTheme);
    for (int column = 1; column <= grid_->columnCount(); ++column) grid_->setCellLocked(row, column, true);
    return row;
  };
  QString unit;
  double credits = 0;
  int unitRow = 0, students = 0, units = 0;
  for (const catalog::TaughtClass& one : classes) {
    if (one.unit != unit) {
      unit = one.unit;
      unitRow = heading();
      grid_->setText(unitRow, "tt", QString::number(++units));
      grid_->setText(unitRow, "mahocphan", one.unit);
      grid_->setText(unitRow, "tenhp", one.unitName);
      grid_->setNumber(unitRow, "heso", one.credits);
    }
    const int row = grid_->addRow(one.unit, one.row.id);
    grid_->setRowLevel(row, grid::Group1);
    catalog::showRecord(*grid_, row, one.row);
    grid_->setText(row, "mahocphan", one.row.code);
    grid_->setText(row, "tenhp", GetLopHPInfo(one.row.code));
    grid_->setNumber(row, "slsv2", one.students);
    grid_->setText(row, "PhongHoc", GetPhongHoc(one.row["Phonghoc"].integer()).name);
    grid_->setNumber(unitRow, "slsv2", grid_->number(unitRow, "slsv2") + one.students);
    loaded_.insert(one.row.id, one.row);
    credits += one.credits;
    students += one.students;
  }
  const int total = heading();
  grid_->setText(total, "tenhp", "Tổng cộng");
  grid_->setNumber(total, "heso", credits);
  grid_->setNumber(total, "slsv2", students);
  setChanged(false);
}

bool udeGV::save() {
  QList<catalog::Record> changed;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!grid_->isRowChanged(row) || !grid_->rowId(row)) continue;
    changed.append(catalog::recordAt(*grid_, row, loaded_.value(grid_->rowId(row))));
  }
  catalog::saveTeacherPlan(changed);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!grid_->isRowChanged(row)) continue;
    loaded_[grid_->rowId(row)] = catalog::recordAt(*grid_, row);
    grid_->setRowChanged(row, false);
  }
  setChanged(false);
  return true;
}
