#include "windows/printcentre/storedlistwindow.h"

#include <QBoxLayout>
#include <QPushButton>

#include "grid/listing.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/session.h"
#include "windows/base/closingquestion.h"
#include "windows/base/commands.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/base/storedrows.h"

using namespace statistics;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"TT",    "TT",           30, grid::Cell::RowNumber},
    {"tenBC", "Tên báo cáo", 400, grid::Cell::Text, grid::MaxLength(255)},
};
// clang-format on

}  // namespace

udeBaoCao1::udeBaoCao1(ListKind Initloai) : kind_(Initloai), grid_(new grid::Grid) {
  setWindowTitle("Danh sách lưu trữ tạm thời");
  const bool mayEdit = allows(GetRight(commandOf(kind_)), Right::Edit);
  grid_->setColumns(kColumns);
  grid_->setEditable(mayEdit);
  connect(grid_, &grid::Grid::activated, this, [this] { run(&udeBaoCao1::open); });

  auto* buttons = new QHBoxLayout;
  buttons->addStretch();
  const auto add = [&](const char* caption, auto action) {
    auto* button = new QPushButton(caption);
    connect(button, &QPushButton::clicked, this, action);
    buttons->addWidget(button);
    return button;
  };
  QPushButton* save = add("Lưu", [this] { run(&udeBaoCao1::saveTitles); });
  save->setEnabled(mayEdit);
  add("Chọn", [this] { run(&udeBaoCao1::open); });
  add("Xóa", [this] { run(&udeBaoCao1::remove); })->setEnabled(mayEdit);
  add("Xong", [this] { close(); });
  auto* column = new QVBoxLayout(this);
  column->addWidget(grid_);
  column->addLayout(buttons);
  resize(490, 360);
  askBeforeClosing(*this, {.saveButton = save,
                           .isChanged =
                               [this] {
                                 grid_->setFocus();  // what is being typed counts
                                 return !changedRows(*grid_).isEmpty();
                               },
                           .save = [this] { saveTitles(); }});

  for (const StoredList& list : storedLists(kind_))
    grid_->setText(grid_->addRow(list.title, list.id), "tenBC", list.title);
  grid_->numberRows();
}

void udeBaoCao1::run(void (udeBaoCao1::*action)()) {
  guarded("udeBaoCao1", [&] { (this->*action)(); });
}

void udeBaoCao1::saveTitles() {
  storeRows(
      *grid_, changedRows(*grid_),
      [this](int row) {
        const StoredList seen{grid_->rowId(row), grid_->rowKey(row)};  // a row's key is its title as read
        return Edited<StoredList>{seen, {seen.id, grid_->text(row, "tenBC")}};
      },
      [this](QList<Edited<StoredList>>& renamed) { renameStoredLists(kind_, renamed); },
      [this](int row, const Edited<StoredList>& list) {
        grid_->setRowKey(row, list.seen.title);
        grid_->setText(row, "tenBC", list.now.title);
        grid_->setRowChanged(row, list.now.title != list.seen.title);
      });
}

void udeBaoCao1::open() {
  const qint64 id = grid_->rowId(chosenRow(*grid_));
  if (kind_ == ListKind::Search) return runCommand(kSearchCommand, {.saved = id});
  const QStringList students = storedStudents(id);
  if (!students.isEmpty()) gClipSV.clear();
  AddClipList(students);
}

void udeBaoCao1::remove() {
  const int row = chosenRow(*grid_);
  if (!AskLoss("Xóa báo cáo: " + grid_->text(row, "tenBC"))) return;
  deleteStoredList(kind_, grid_->rowId(row));
  grid_->removeRow(row);
  grid_->numberRows();
}
