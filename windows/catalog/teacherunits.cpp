#include "windows/catalog/teacherunits.h"

#include "rules/catalog/teacherplan.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "windows/base/guarded.h"
#include "windows/base/tablerows.h"
#include "windows/lists/headingrows.h"

using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"tt",        "TT",            40,  Cell::Text,   Locked, grid::Centred},
    {"mahocphan", "Học phần",      100, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"tenhp",     "Tên học phần",  230, Cell::Text,   Locked, grid::Names(grid::RowName::Title)},
    {"heso",      "DVHT",          50,  Cell::Number, Locked},
    {"slsv2",     "Số SV",         50,  Cell::Number, Locked},
    {"PhongHoc",  "Phòng học",     80,  Cell::Text,   Locked},
    {"ngaybd",    "Ngày bắt đầu",  80,  Cell::Date},
    {"ngaykt",    "Ngày kết thúc", 80,  Cell::Date},
    {"Giaodiem",  "Giao điểm",     60,  Cell::Check},
    {"hoanthanh", "Hoàn thành",    70,  Cell::Check},
    {"ghichu",    "Ghi chú",       150, Cell::Text,   grid::MaxLength(255)},
};
// clang-format on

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
  connect(grid_, &grid::Grid::changesFinished, this, [this] { guarded("udeGV", [&] { save(); }); });
  LoadKeHoachGV();
}

void udeGV::LoadKeHoachGV() {
  plan_ = catalog::loadTeacherPlan(gMaHs, finished_->isChecked());
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();

  QString unit;
  double credits = 0;
  int unitRow = 0, students = 0, units = 0;
  for (const sql::Row taught : plan_) {
    if (taught.text("mahp") != unit) {
      unit = taught.text("mahp");
      unitRow = addHeadingRow(*grid_, grid::Heading);
      grid_->setText(unitRow, "tt", QString::number(++units));
      grid_->setText(unitRow, "mahocphan", unit);
      grid_->setText(unitRow, "tenhp", taught.text("TenHP"));
      grid_->setNumber(unitRow, "heso", taught.number("credits"));
    }
    const QString classCode = taught.text("Malop");
    const int inClass = taught.integer("students");
    const int row = grid_->addRow();
    showRecord(*grid_, row, taught);
    grid_->setRowLevel(row, grid::Group1);
    grid_->setText(row, "mahocphan", classCode);
    grid_->setText(row, "tenhp", GetLopHPInfo(classCode));
    grid_->setNumber(row, "slsv2", inClass);
    grid_->setText(row, "PhongHoc", GetPhongHoc(taught.integer("Phonghoc")).name);
    grid_->setNumber(unitRow, "slsv2", grid_->number(unitRow, "slsv2") + inClass);
    credits += taught.number("credits");
    students += inClass;
  }
  const int total = addHeadingRow(*grid_, grid::Heading);
  grid_->setRowAside(total, grid::Aside::Last);
  grid_->setText(total, "tenhp", "Tổng cộng");
  grid_->setNumber(total, "heso", credits);
  grid_->setNumber(total, "slsv2", students);
  setChanged(false);
}

bool udeGV::save() {
  sql::Recordset edited = plan_;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!grid_->rowId(row)) continue;
    const int record = takeRecord(*grid_, row, edited);
    if (!grid_->isRowChanged(row)) continue;
    for (const char* place : {"idcode", "MaGV"}) edited.setAgain(record, place);  // it may have moved since
  }
  edited.update();
  plan_ = edited;
  setChanged(false);
  return true;
}
