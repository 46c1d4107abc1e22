#include "program/catalog/tkb_phong.h"

#include "program/catalog/rooms.h"
#include "program/common/categories.h"
#include "program/common/gridhelpers.h"
#include "program/common/messages.h"
#include "program/grid/clipimport.h"
#include "widgets/dialogs.h"
#include "widgets/progress.h"

using catalog::Room;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",       "TT",            30,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"ViTri",     "Vị trí",        70,  Cell::List},
    {"loaiPhong", "Loại phòng",    70,  Cell::List},
    {"Tang",      "Tầng",          40,  Cell::Number},
    {"phong",     "Số Phòng",      80,  Cell::Text,      grid::Centred, grid::MaxLength(20)},
    {"sochohoc",  "Số ghế học",    50,  Cell::Number},
    {"sochothi",  "Số ghế thi",    50,  Cell::Number},
    {"XepLich",   "Xếp lịch",      40,  Cell::Check},
    {"Sua",       "Đang sửa chữa", 40,  Cell::Check},
    {"GhiChu",    "Ghi chú",       120, Cell::Text,      grid::MaxLength(255)},
};
// clang-format on

void showRoom(grid::Grid& grid, int row, const Room& room) {
  const auto showFlag = [&](const char* column, std::optional<bool> flag) {
    if (flag) grid.setChecked(row, column, *flag);
  };
  grid.setText(row, "Tang", QString::number(room.floor));
  grid.setText(row, "phong", room.code);
  grid.setText(row, "sochohoc", QString::number(room.seats));
  grid.setText(row, "sochothi", QString::number(room.examSeats));
  showFlag("XepLich", room.scheduled);
  showFlag("Sua", room.repaired);
  grid.setText(row, "GhiChu", room.note);
}

Room roomAt(const grid::Grid& grid, int row) {
  const auto flag = [&](const char* column) -> std::optional<bool> {
    if (grid.text(row, column).isEmpty()) return {};
    return grid.isChecked(row, column);
  };
  return {.id = grid.rowId(row),
          .site = grid.code(row, "ViTri"),
          .type = grid.code(row, "loaiPhong"),
          .floor = int(grid.number(row, "Tang")),
          .code = grid.text(row, "phong"),
          .seats = int(grid.number(row, "sochohoc")),
          .examSeats = int(grid.number(row, "sochothi")),
          .scheduled = flag("XepLich"),
          .repaired = flag("Sua"),
          .note = grid.text(row, "GhiChu")};
}

}  // namespace

// clang-format off
const ToolOf<TKB_Phong> TKB_Phong::kTools[] = {
    {"load",   "Đọc danh sách phòng",      "refresh", Right::None,   &TKB_Phong::LoadPhong},
    {"loadsd", "Đọc sơ đồ phòng",          "tree",    Right::None,   &TKB_Phong::loadDiagram},
    {"up",     "Chuyển vị trí lên trên",   "up",      Right::Edit,   &TKB_Phong::moveUp,    true},
    {"down",   "Chuyển vị trí xuống dưới", "down",    Right::Edit,   &TKB_Phong::moveDown},
    {"save",   "Lưu Danh sách phòng",      "save",    Right::Edit,   &TKB_Phong::SavePhong, true},
    {"copy",   "Copy thêm phòng",          "copy",    Right::Edit,   &TKB_Phong::copyRoom},
    {"excel",  "Cập nhật dữ liệu từ Windows Clipboard", "paste", Right::Edit, &TKB_Phong::importCells},
    {"del",    "Xóa một phòng",            "delete",  Right::Delete, &TKB_Phong::DelPhong},
};
// clang-format on

TKB_Phong::TKB_Phong() : ChildWindow("Danh sách phòng học", GetRightTKB("phong")) {
  setTools(kTools);
  grid_ = addGrid("udePhong", kColumns);
  grid_->setListItems("ViTri", [](int) { return categoryItems("VT"); });
  grid_->setListItems("loaiPhong", [](int) { return categoryItems("LP"); });
  connect(grid_, &grid::Grid::changed, this, &TKB_Phong::tinhSoGhe);
  setContent(grid_);
  LoadPhong();
}

void TKB_Phong::LoadPhong() {
  const QList<Room> rooms = catalog::loadRooms();
  ui::Progress progress(rooms.size());
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    for (const Room& room : rooms) {
      const int row = grid_->addRow({}, room.id);
      grid_->setCell(row, "ViTri", GetTieuThuc(room.site), room.site);
      grid_->setCell(row, "loaiPhong", GetTieuThuc(room.type), room.type);
      showRoom(*grid_, row, room);
      progress.step();
    }
    grid_->numberRows();
  }
  grid_->setEditable(may(Right::Edit));
  tinhSoGhe();
  setChanged(false);
}

void TKB_Phong::loadDiagram() {
  QList<Room> rooms = catalog::loadRooms();
  const auto place = [](const Room& room) {
    return std::tuple(GetTieuThuc(room.site), GetTieuThuc(room.type), room.floor, room.code);
  };
  std::sort(rooms.begin(), rooms.end(), [&](const Room& a, const Room& b) { return place(a) < place(b); });

  const grid::Grid::Loading loading(*grid_);
  grid_->setEditable(false);
  grid_->clear();
  const auto heading = [&](int level, const char* column, const QString& text) {
    const int row = grid_->addRow();
    grid_->setRowLevel(row, level);
    grid_->setText(row, column, text);
  };
  const Room* last = nullptr;
  int numberOnFloor = 0;
  for (const Room& room : std::as_const(rooms)) {
    const bool newSite = !last || last->site != room.site;
    const bool newType = newSite || last->type != room.type;
    const bool newFloor = newType || last->floor != room.floor;
    if (newSite) heading(grid::Heading, "ViTri", GetTieuThuc(room.site));
    if (newType) heading(grid::Group1, "loaiPhong", GetTieuThuc(room.type));
    if (newFloor) heading(grid::Group2, "Tang", QString::number(room.floor));
    numberOnFloor = newFloor ? 1 : numberOnFloor + 1;

    const int row = grid_->addRow({}, room.id);
    grid_->setRowLevel(row, grid::Group3);
    showRoom(*grid_, row, room);
    grid_->setText(row, "~tt", QString::number(numberOnFloor));
    grid_->setText(row, "Tang", {});
    last = &room;
  }
  setChanged(false);
}

void TKB_Phong::moveUp() {
  MoveGridRow(*grid_, Move::Up);
  setChanged(true);
}

void TKB_Phong::moveDown() {
  MoveGridRow(*grid_, Move::Down);
  setChanged(true);
}

void TKB_Phong::SavePhong() { save(); }

bool TKB_Phong::save() {
  if (!grid_->isEditable()) return true;  // the diagram holds nothing to save
  QList<Room> rooms;
  for (int row = 1; row <= grid_->rowCount(); ++row) rooms.append(roomAt(*grid_, row));
  catalog::saveRooms(rooms);
  for (int row = 1; row <= grid_->rowCount(); ++row) grid_->setRowId(row, rooms[row - 1].id);
  setChanged(false);
  return true;
}

void TKB_Phong::copyRoom() {
  const int row = grid_->currentRow();
  if (row == 0 || !grid_->isEditable()) return;
  const auto count = ui::dialogs().input(windowTitle(), "Số phòng cần copy thêm", "5");
  if (!count) return;
  const auto digits = ui::dialogs().input(windowTitle(), "Số ký tự cuối là số thứ tự phòng", "3");
  if (!digits) return;
  int at = row;
  for (const QString& code :
       catalog::nextRoomCodes(grid_->text(row, "phong"), count->toInt(), digits->toInt())) {
    grid_->insertRow(++at);
    Room room = roomAt(*grid_, row);
    room.code = code;
    grid_->setCell(at, "ViTri", grid_->text(row, "ViTri"), room.site);
    grid_->setCell(at, "loaiPhong", grid_->text(row, "loaiPhong"), room.type);
    showRoom(*grid_, at, room);
  }
  grid_->numberRows();
  tinhSoGhe();
  setChanged(true);
}

void TKB_Phong::importCells() { openClipImport(*grid_); }

void TKB_Phong::DelPhong() {
  const int row = grid_->currentRow();
  if (row == 0 || !AskYesNo("Chắc chắn xóa phòng đang chọn không?")) return;
  if (const qint64 id = grid_->rowId(row)) catalog::deleteRoom(id);
  grid_->removeRow(row);
  grid_->numberRows();
  tinhSoGhe();
}

void TKB_Phong::tinhSoGhe() {
  int rooms = 0, seats = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->text(row, "phong").isEmpty()) continue;
    ++rooms;
    seats += int(grid_->number(row, "sochohoc"));
  }
  grid_->setTitle(QString("Tổng cộng: %1 phòng; %2 ghế").arg(rooms).arg(seats));
}
