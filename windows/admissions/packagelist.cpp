#include "windows/admissions/packagelist.h"

#include "rules/admissions/packages.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "system/clock.h"
#include "windows/admissions/boxes.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/tablerows.h"
#include "windows/shared/fields/fieldeditors.h"

using namespace admissions;
using grid::Cell, grid::MaxLength;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"stt",      "STT",       40,  Cell::RowNumber},
    {"truong",   "Trường",    240, Cell::Button, grid::Tag("MTR")},
    {"tuso",     "Từ số ",    60,  Cell::Number, grid::Format("0")},
    {"denso",    "Đến số",    60,  Cell::Number, grid::Format("0")},
    {"tongso",   "Tổng số",   60,  Cell::Number, grid::Locked},
    {"ngayBD",   "Từ ngày",   95,  Cell::Date,   grid::Centred},
    {"ngayKT",   "Đến ngày",  95,  Cell::Date,   grid::Centred},
    {"thongtin", "Thông tin", 170, Cell::Text,   MaxLength(1000)},
    {"ghichu",   "Ghi chú",   140, Cell::Text,   MaxLength(150)},
};
// clang-format on

}  // namespace

// clang-format off
const ToolOf<TS_goiHSo> TS_goiHSo::kTools[] = {
    {"refresh", "Xem",               "refresh", Right::None,   &TS_goiHSo::refresh},
    {"save",    "Lưu",               "save",    Right::Edit,   &TS_goiHSo::saveList},
    {"del",     "Xoá",               "delete",  Right::Delete, &TS_goiHSo::deleteCurrent},
    {"excel",   "Cập nhật từ excel", "excel",   Right::Edit,   &TS_goiHSo::importCells, true},
    {"xong",    "Xong",              "close",   Right::None,   &TS_goiHSo::finish, true},
};
// clang-format on

TS_goiHSo::TS_goiHSo()
    : ListWindow("Kế hoạch tuyển sinh", GetRight(kPackagesCommand), "goihs", kColumns),
      years_(choiceList("CboNam", {})),
      year_(sys::today().year()) {
  setTools(kTools);
  new FieldEditors(*grid_, {});
  ui::ComboItems years = yearItems();
  std::ranges::reverse(years);
  years_->setItems(years);
  years_->selectNumber(year_);
  addChoices({{"Năm:", years_}});
  connect(years_, &ui::ComboList::chosen, this, [this] {
    safely([this] { followYear(); });
    years_->selectNumber(year_);
  });
  resize(fontMetrics().averageCharWidth() * 152, fontMetrics().height() * 26);
  load();
}

sql::Recordset TS_goiHSo::read() { return LoadGoiHS(year_); }

void TS_goiHSo::store(sql::Recordset& packages, const Lines&) { SaveGoiHS(year_, packages); }

void TS_goiHSo::summarise() {
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const double count = grid_->number(row, "denso") - grid_->number(row, "tuso") + 1;
    isLeftOut(row) || count <= 0 ? grid_->setText(row, "tongso", {}) : grid_->setNumber(row, "tongso", count);
  }
  if (grid_->isEditable() && (grid_->rowCount() == 0 || !isEmptyRow(*grid_, grid_->rowCount())))
    grid_->addRow();
  grid_->numberRows();
}

void TS_goiHSo::followYear() {
  if (!mayLeaveRows()) return;
  year_ = years_->currentNumber();
  load();
}

void TS_goiHSo::deleteCurrent() {
  const int row = chosenRow(*grid_);
  const qint64 package = storedId(row);
  requireUnused(package);
  if (!AskLoss("Chắc chắn xoá dòng này?" + RowNames(*grid_, {row}, "truong"))) return;
  if (package != 0) deletePackage(package);
  removeRow(row);
}
