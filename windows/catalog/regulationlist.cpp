#include "windows/catalog/regulationlist.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

#include "grid/grid.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/regulation.h"

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"cap",  "Cấp đào tạo",       100},
    {"ht",   "Hình thức",         200},
    {"cu",   "Quy định cũ",       185},
    {"moi",  "Quy định mới",      215},
};
// clang-format on

}  // namespace

fQuyChe::fQuyChe() {
  setWindowTitle("Quy chế đào tạo đang áp dụng");
  auto* regulations = new grid::Grid;
  regulations->setColumns(kColumns);
  regulations->setEditable(false);
  for (const Category& level : categories("CD"))
    for (const Category& mode : categories("HT")) {
      if (!int(level.weight) || !int(mode.weight)) continue;
      Regulation regulation{.level = Level(level.weight), .mode = StudyMode(mode.weight)};
      const QString before = GetQuyCheText(regulation);
      regulation.isNew = true;
      const QString after = GetQuyCheText(regulation);
      if (before == after && !before.startsWith("QĐ")) continue;
      const int row = regulations->addRow();
      regulations->setText(row, "cap", level.name);
      regulations->setText(row, "ht", mode.name);
      regulations->setText(row, "cu", before);
      regulations->setText(row, "moi", after);
    }
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  auto* rows = new QVBoxLayout(this);
  rows->addWidget(regulations);
  rows->addWidget(buttons);
  resize(850, 560);
}
