#include "windows/shared/pickers/courseunitpicker.h"

#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "grid/listing.h"
#include "rules/catalog/courseunits.h"
#include "rules/catalog/units.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/plainitems.h"
#include "rules/common/messages.h"
#include "rules/common/rights.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/menucall.h"
#include "windows/base/tablerows.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",      "TT",           30,  Cell::RowNumber, grid::Back(224, 233, 233)},
    {"MaHP",     "Mã HP",        65,  Cell::Text},
    {"TenHP",    "Tên học phần", 230, Cell::Text},
    {"Heso",     "DVHT",         45,  Cell::Number},
    {"KiemTra",  "KT",           35,  Cell::Check},
    {"LyThuyet", "LT",           40,  Cell::Number},
    {"ThucHanh", "TH",           40,  Cell::Number},
    {"VietTat",  "VT",           80,  Cell::Text},
    {"GhiChu",   "Ghi chú",      120, Cell::Text},
};
// clang-format on

}  // namespace

udeNganhSel::udeNganhSel(QWidget* parent)
    : QDialog(parent),
      faculties_(new ui::ComboList),
      termLabel_(new QLabel("Học kỳ")),
      terms_(new ui::ComboList),
      grid_(new grid::Grid) {
  setWindowTitle("Chọn học phần");
  ui::ComboItems faculties;
  for (const catalog::Faculty& faculty : catalog::trainingFaculties())
    if (faculty.code.startsWith('1'))
      faculties.append({.text = faculty.name, .key = faculty.code, .more = {faculty.code}});
  faculties_->setHeader({"Tên khoa", "Mã"});
  faculties_->setItems(faculties);
  terms_->setHeader({"HK"});
  grid_->setLayoutName("udenganhSEL");
  grid_->setColumns(kColumns);
  LoadGridLayout(*grid_);
  ApplyColCaptions(*grid_, metaObject()->className());
  grid_->setEditable(false);

  auto* choices = new QHBoxLayout;
  choices->addWidget(new QLabel("Khoa"));
  choices->addWidget(faculties_, 1);
  choices->addWidget(termLabel_);
  choices->addWidget(terms_);
  auto* buttons = new QDialogButtonBox;
  auto* choose = buttons->addButton("Chọn", QDialogButtonBox::ActionRole);
  auto* close = buttons->addButton("Đóng", QDialogButtonBox::RejectRole);
  auto* layout = new QVBoxLayout(this);
  layout->addLayout(choices);
  layout->addWidget(grid_, 1);
  layout->addWidget(buttons);
  resize(860, 540);
  offerTerms(0);

  connect(faculties_, &ui::ComboList::chosen, this, &udeNganhSel::showUnits);
  connect(grid_, &grid::Grid::activated, this, &udeNganhSel::confirm);
  connect(grid_, &grid::Grid::menuRequested, this, [this](int, int column, QPoint at) {
    openGridMenu({.grid = *grid_,
                  .column = column,
                  .rights = Right::All,
                  .window = metaObject()->className(),
                  .at = at});
  });
  connect(choose, &QPushButton::clicked, this, &udeNganhSel::confirm);
  connect(close, &QPushButton::clicked, this, &QDialog::reject);
}

void udeNganhSel::offerTerms(int terms) {
  terms_->setItems(countedItems(terms));
  terms_->setVisible(terms > 0);
  termLabel_->setVisible(terms > 0);
}

void udeNganhSel::chooseFaculty(const QString& code) {
  if (faculties_->selectKey(code)) showUnits();
}

void udeNganhSel::showUnits() {
  const sql::Recordset units = catalog::loadCourseUnits(faculties_->currentKey());
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (const sql::Row unit : units) {
    const int row = grid_->addRow(unit.text("mahp").trimmed());
    showRecord(*grid_, row, unit);
  }
  grid_->numberRows();
}

void udeNganhSel::confirm() {
  const QStringList units = selectedKeys(*grid_);
  if (units.isEmpty()) return ShowErrorMsg("Cần phải chọn học phần");
  if (!terms_->items().isEmpty() && terms_->currentNumber() == 0) return ShowErrorMsg("Cần phải chọn học kỳ");
  QStringList known;
  for (const QString& unit : units)
    if (isKnown_(unit))
      known += GetHocPhanInfo(unit).name;
    else
      emit DataSelect(unit, terms_->currentNumber());
  if (!known.isEmpty()) ShowErrorMsg("Học phần này đã có: " + known.join(", "));
}
