#include "windows/shared/fields/schoolpicker.h"

#include <QDialogButtonBox>
#include <QFormLayout>

#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/fieldkinds.h"
#include "system/search.h"

namespace {

const grid::Column kColumns[] = {
    {"Stt", "TT", 35, grid::Cell::RowNumber},
    {"name", "Tên trường", 340},
};

}  // namespace

SchoolPicker::SchoolPicker(const QString& code, QWidget* parent)
    : QDialog(parent), provinces_(new ui::ComboList), name_(new QLineEdit), grid_(new grid::Grid) {
  setWindowTitle("Chọn trường");
  provinces_->setItems(withAll(FillDiaPhuongCon()));
  provinces_->selectKey(code.left(2));
  grid_->setColumns(kColumns);
  grid_->setEditable(false);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Close);
  auto* form = new QFormLayout(this);
  form->addRow("Tỉnh/Tphố:", provinces_);
  form->addRow("Trường:", name_);
  form->addRow(grid_);
  form->addRow(buttons);
  resize(fontMetrics().averageCharWidth() * 75, fontMetrics().height() * 24);

  connect(provinces_, &ui::ComboList::chosen, this, [this](const ui::ComboItem& province) {
    LoadTruong(province.key);
    name_->setFocus();
  });
  connect(name_, &QLineEdit::textChanged, this, &SchoolPicker::LocTruong);
  connect(grid_, &grid::Grid::activated, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  LoadTruong(provinces_->currentKey());
  if (const int row = grid_->findRow(code)) grid_->setCurrentCell(row, "name");
  name_->setFocus();
}

void SchoolPicker::LoadTruong(const QString& province) {
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    for (const ui::ComboItem& school : fieldItems("MTR"))
      if (!school.heading && school.key.startsWith(province))
        grid_->setText(grid_->addRow(school.key), "name", school.text);
    grid_->sort({{"name"}});
  }
  LocTruong(name_->text());
}

/// The first that fits is chosen, so that Enter takes it.
void SchoolPicker::LocTruong(const QString& typed) {
  const sys::Search search(typed);
  int first = 0;
  {
    const grid::Grid::Loading loading(*grid_);
    for (int row = grid_->rowCount(); row >= 1; --row) {
      const bool fits = search.isEmpty() || search.finds(grid_->text(row, "name"));
      grid_->setRowVisible(row, fits);
      if (fits) first = row;
    }
  }
  grid_->numberRows();
  if (first) grid_->setCurrentCell(first, "name");
}

ui::ComboItem SchoolPicker::school() const {
  const int row = grid_->currentRow();
  if (row == 0 || !grid_->isRowVisible(row)) return {};
  return {.text = grid_->text(row, "name"), .key = grid_->rowKey(row)};
}

void SchoolPicker::accept() {
  if (!school().key.isEmpty()) QDialog::accept();
}
