#include "windows/catalog/teachingregistration.h"

#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QLabel>

#include "rules/catalog/courseunits.h"
#include "rules/catalog/teachingchoices.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",   "TT",             30,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"MaHP",  "Mã HP",          65,  Cell::Text,  grid::Locked},
    {"TenHP", "Tên học phần",   240, Cell::Text,  grid::Locked},
    {"chon",  "Đăng ký",        60,  Cell::Check},
    {"gv",    "Giảng viên",     280, Cell::Text,  grid::Locked},
};
// clang-format on

}  // namespace

udeHocPhanGV::udeHocPhanGV(const QString& faculty, QWidget* parent)
    : QDialog(parent), faculty_(faculty), teachers_(new ui::ComboList), grid_(new grid::Grid) {
  setWindowTitle("Đăng ký giảng dạy: " + GetTenDonViMa(faculty));
  teachers_->setHeader({"Giảng viên", "Mã"});
  teachers_->setItems(catalog::teachersOf(faculty));
  teachers_->setPlaceholderText("Chọn giảng viên để đăng ký");
  grid_->setColumns(kColumns);

  auto* choices = new QHBoxLayout;
  choices->addWidget(new QLabel("Giảng viên"));
  choices->addWidget(teachers_, 1);
  auto* buttons = new QDialogButtonBox;
  connect(buttons->addButton("Đóng", QDialogButtonBox::RejectRole), &QAbstractButton::clicked, this,
          &QDialog::reject);
  auto* layout = new QVBoxLayout(this);
  layout->addLayout(choices);
  layout->addWidget(grid_, 1);
  layout->addWidget(buttons);
  resize(840, 540);

  connect(teachers_, &ui::ComboList::chosen, this, &udeHocPhanGV::load);
  connect(grid_, &grid::Grid::changed, this, &udeHocPhanGV::store);
  load();
}

void udeHocPhanGV::load() {
  const QHash<QString, QStringList> registered = catalog::teachersOfUnits(faculty_);
  const QString teacher = teachers_->currentKey();
  const grid::Grid::Loading loading(*grid_);
  grid_->setEditable(!teacher.isEmpty());
  grid_->clear();
  for (const sql::Row unit : catalog::loadCourseUnits(faculty_)) {
    const QString code = unit.text("mahp").trimmed();
    const int row = grid_->addRow(code);
    grid_->setText(row, "MaHP", code);
    grid_->setText(row, "TenHP", unit.text("TenHP"));
    QStringList names;
    for (const QString& other : registered.value(code)) names += GetHoTenGV(other);
    grid_->setChecked(row, "chon", registered.value(code).contains(teacher));
    grid_->setText(row, "gv", names.join(", "));
  }
  grid_->numberRows();
}

void udeHocPhanGV::store(int row) {
  grid_->forgetChanges();
  const QString name = teachers_->current().text;
  const bool teaches = grid_->isChecked(row, "chon");
  try {
    catalog::registerTeacher(teachers_->currentKey(), grid_->rowKey(row), teaches);
  } catch (const std::exception& failure) {
    grid_->setChecked(row, "chon", !teaches);
    return ShowError(failure, "udeHocPhanGV");
  }
  QStringList names = grid_->text(row, "gv").split(", ", Qt::SkipEmptyParts);
  names.removeAll(name);
  if (teaches) names += name;
  grid_->setText(row, "gv", names.join(", "));
}
