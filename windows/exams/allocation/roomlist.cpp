#include "windows/exams/allocation/roomlist.h"

#include "grid/listing.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"

using grid::Cell;

namespace exams {
namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",    "TT",                30,  Cell::RowNumber},
    {"phong",  "Tên Phòng",         80,  Cell::Text,   grid::Locked, grid::Names(grid::RowName::Code)},
    {"SoGhe",  "Số ghế",            60,  Cell::Number, grid::Format("0"), grid::MaxLength(4)},
    {"Stt",    "Số thứ tự sắp xếp", 120, Cell::Number, grid::Format("0"), grid::MaxLength(3)},
    {"sl",     "Số lượng",          70,  Cell::Number, grid::Locked},
    {"GhiChu", "Ghi chú",           150, Cell::Text,   grid::MaxLength(255)},
};
// clang-format on

void showCount(grid::Grid& grid, int row, const char* column, int count) {
  grid.setText(row, column, count > 0 ? QString::number(count) : QString());
}

}  // namespace

std::span<const grid::Column> RoomList::columns() { return kColumns; }

RoomList::RoomList(grid::Grid* grid, const ExamChoice& chosen) : QObject(grid), grid_(grid), chosen_(chosen) {
  connect(grid_, &grid::Grid::editing, this, &RoomList::offerOrder);
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    if (column != grid_->column("Stt")) guarded("QL_udePhongThi", [&] { store(row); });
    tinhSoGhe();
  });
  tellStoredAtOnce(*grid_);
}

void RoomList::LoadPhong() {
  const QList<SeatedRoom> rooms = roomsFor(chosen_.sitting());
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    known_.clear();
    for (const SeatedRoom& room : rooms) {
      known_.insert(room.name, room);
      const int row = grid_->addRow(room.name);
      grid_->setText(row, "phong", room.name);
      grid_->setNumber(row, "SoGhe", room.seats);
      showCount(*grid_, row, "Stt", room.order);
      showCount(*grid_, row, "sl", room.taken);
      grid_->setText(row, "GhiChu", room.note);
    }
    grid_->numberRows();
  }
  tinhSoGhe();
}

void RoomList::recount() {
  for (const SeatedRoom& room : roomsFor(chosen_.sitting()))
    if (const int row = grid_->findRow(room.name)) showCount(*grid_, row, "sl", room.taken);
}

SeatedRoom RoomList::roomAt(int row) const {
  return {.name = grid_->text(row, "phong"),
          .seats = std::max(int(grid_->number(row, "SoGhe")), 0),
          .order = std::max(int(grid_->number(row, "Stt")), 0),
          .note = grid_->text(row, "GhiChu")};
}

QList<SeatedRoom> RoomList::used() const {
  QList<SeatedRoom> rooms;
  for (const int row : shownRows(*grid_))
    if (const SeatedRoom room = roomAt(row); room.order > 0 && !room.name.isEmpty()) rooms += room;
  std::ranges::stable_sort(rooms, {}, &SeatedRoom::order);
  return rooms;
}

int RoomList::tinhSoGhe() {
  int seats = 0;
  for (const SeatedRoom& room : used()) seats += room.seats;
  grid_->setTitle(QString("Danh sách phòng ( %1 phòng; %2 ghế )").arg(grid_->rowCount()).arg(seats));
  return seats;
}

void RoomList::showUsed() {
  {
    const grid::Grid::Loading loading(*grid_);
    for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowVisible(row, roomAt(row).order > 0);
    grid_->sort({{"Stt"}});
    grid_->numberRows();
    if (const QList<int> rows = shownRows(*grid_); !rows.isEmpty())
      grid_->setCurrentCell(rows.first(), "phong");
  }
  tinhSoGhe();
}

void RoomList::dropCurrent() {
  grid_->removeRow(chosenRow(*grid_));
  grid_->numberRows();
  tinhSoGhe();
}

/// Who begins to edit an empty order is offered the one after the room above. Pasting asks for other rows,
/// too.
void RoomList::offerOrder(int row, int column) {
  if (row != grid_->currentRow() || column != grid_->column("Stt")) return;
  if (roomAt(row).order > 0 || roomAt(row - 1).order == 0) return;
  grid_->setNumber(row, column, roomAt(row - 1).order + 1);
  tinhSoGhe();
}

void RoomList::store(int row) {
  const QString name = grid_->text(row, "phong");
  Edited<SeatedRoom> room{known_.value(name), roomAt(row)};
  storeAndShow(
      room, [&] { SavePhong(room); },
      [&] {
        known_.insert(name, room.seen);
        grid_->setNumber(row, "SoGhe", room.now.seats);
        grid_->setText(row, "GhiChu", room.now.note);
      });
}

}  // namespace exams
