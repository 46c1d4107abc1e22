#include "windows/catalog/majorsofunit.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "rules/catalog/courseunits.h"
#include "rules/catalog/units.h"
#include "rules/common/lookups/catalogue.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"TT", " ",          35,  Cell::RowNumber},
    {"KN", "Khoa/Ngành", 400, Cell::Text},
    {"HK", "HK",         50,  Cell::Text, grid::Centred},
};
// clang-format on

}  // namespace

udeHocPhanKhoa::udeHocPhanKhoa(const QString& courseUnit, QWidget* parent)
    : QDialog(parent), unit_(courseUnit), grid_(new grid::Grid(this)) {
  setWindowTitle("Danh sách các ngành");
  grid_->setColumns(kColumns);
  grid_->setEditable(false);
  auto* buttons = new QDialogButtonBox;
  connect(buttons->addButton("Đọc lại dữ liệu", QDialogButtonBox::ActionRole), &QPushButton::clicked, this,
          &udeHocPhanKhoa::LoadNganhHocPhan);
  connect(buttons->addButton("Đóng", QDialogButtonBox::RejectRole), &QPushButton::clicked, this,
          &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(new QLabel("Tên học phần: " + GetHocPhanInfo(unit_).name));
  layout->addWidget(grid_, 1);
  layout->addWidget(buttons);
  resize(640, 480);
  LoadNganhHocPhan();
}

void udeHocPhanKhoa::LoadNganhHocPhan() {
  const QList<catalog::MajorWithUnit> majors = catalog::majorsWithUnit(unit_);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (const catalog::Faculty& faculty : catalog::trainingFaculties()) {
    const int heading = grid_->addRow(faculty.code);
    grid_->setText(heading, "KN", faculty.name);
    grid_->setRowColours(heading, QColor(192, 192, 192));
    for (const catalog::MajorWithUnit& major : majors) {
      if (major.faculty != faculty.code) continue;
      const int row = grid_->addRow(major.major);
      grid_->setRowLevel(row, grid::Group1);
      grid_->setText(row, "KN",
                     QString("    (%1) %2").arg(major.major, major.name) +
                         (major.description.isEmpty() ? QString() : "(" + major.description + ")"));
      grid_->setText(row, "HK", QString::number(major.term));
    }
  }
}
