#include "windows/catalog/roomlist.h"

#include "rules/catalog/rooms.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "widgets/dialogs.h"
#include "windows/base/listfonts.h"
#include "windows/base/tablerows.h"

using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",       "TT",            30,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"ViTri",     "Vị trí",        90,  Cell::List,      grid::Tag("VT")},
    {"loaiPhong", "Loại phòng",    140, Cell::List,      grid::Tag("LP")},
    {"Tang",      "Tầng",          45,  Cell::Number, grid::Format("0")},
    {"phong",     "Số Phòng",      80,  Cell::Text,      grid::Centred, grid::MaxLength(20), grid::Tag("maPhong"), grid::Names(grid::RowName::Typed)},
    {"sochohoc",  "Số ghế học",    50,  Cell::Number, grid::Format("0")},
    {"sochothi",  "Số ghế thi",    50,  Cell::Number, grid::Format("0")},
    {"XepLich",   "Xếp lịch",      45,  Cell::Check},
    {"Sua",       "Đang sửa chữa", 45,  Cell::Check},
    {"GhiChu",    "Ghi chú",       240, Cell::Text,      grid::MaxLength(255)},
};
// clang-format on

const QColor kTypeBack(188, 207, 249);

}  // namespace

// clang-format off
const ToolOf<TKB_Phong> TKB_Phong::kTools[] = {
    {"load",   "Đọc danh sách phòng",                   "refresh", Right::None,   &TKB_Phong::LoadPhong},
    {"loadsd", "Đọc sơ đồ phòng",                       "tree",    Right::None,   &TKB_Phong::loadDiagram},
    {"up",     "Chuyển vị trí lên trên",                "up",      Right::Edit,   &TKB_Phong::moveUp,    true},
    {"down",   "Chuyển vị trí xuống dưới",              "down",    Right::Edit,   &TKB_Phong::moveDown},
    {"save",   "Lưu Danh sách phòng",                   "save",    Right::Edit,   &TKB_Phong::saveList,  true},
    {"addrow", "Thêm dòng trống",                       "add",     Right::Edit,   &TKB_Phong::appendRow},
    {"copy",   "Copy thêm phòng ",                      "copy",    Right::Edit,   &TKB_Phong::copyRoom},
    {"del",    "Xóa một phòng",                         "delete",  Right::Delete, &TKB_Phong::DelPhong},
    {"excel",  "Cập nhật dữ liệu từ Windows Clipboard", "excel",   Right::Edit,   &TKB_Phong::importCells, true},
};
// clang-format on

TKB_Phong::TKB_Phong() : ListWindow("Danh sách phòng học", catalog::rightsOnRooms(), "udePhong", kColumns) {
  setTools(kTools);
  load();
}

void TKB_Phong::LoadPhong() {
  if (!mayLeaveRows()) return;
  allowEditing(true);
  load();
}

void TKB_Phong::allowEditing(bool allowed) {
  grid_->setEditable(allowed && may(Right::Edit));
  for (const ToolOf<TKB_Phong>& tool : kTools)
    if (tool.rights != Right::None) toolBar().setEnabled(tool.key, allowed);
}

sql::Recordset TKB_Phong::read() { return catalog::loadRooms(); }

void TKB_Phong::store(sql::Recordset& rooms, const Lines& lines) {
  catalog::saveRooms(records(), rooms, lines);
}

void TKB_Phong::dress(int row, const sql::Row& room) {
  grid_->setCell(row, "ViTri", GetTieuThuc(room.text("ViTri")), room.text("ViTri"));
  grid_->setCell(row, "loaiPhong", GetTieuThuc(room.text("loaiPhong")), room.text("loaiPhong"));
}

/// The diagram holds nothing to save.
bool TKB_Phong::save() { return !grid_->isEditable() || ListWindow::save(); }

void TKB_Phong::summarise() {
  int rooms = 0, seats = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->text(row, "phong").isEmpty()) continue;
    ++rooms;
    seats += int(grid_->number(row, "sochohoc"));
  }
  grid_->setTitle(QString("Tổng cộng: %1 phòng; %2 ghế").arg(rooms).arg(seats));
}

void TKB_Phong::loadDiagram() {
  if (!mayLeaveRows()) return;
  struct Place {
    QString site, type;
    int floor;
    QString code;
    int record;
    auto order() const { return std::tie(site, type, floor, code); }
  };
  const sql::Recordset rooms = catalog::loadRooms();
  QList<Place> places;
  for (const sql::Row room : rooms)
    places.append({GetTieuThuc(room.text("ViTri")), GetTieuThuc(room.text("loaiPhong")), room.integer("Tang"),
                   room.text("maPhong"), room.index()});
  std::sort(places.begin(), places.end(),
            [](const Place& a, const Place& b) { return a.order() < b.order(); });

  allowEditing(false);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  const auto heading = [&](int level, const char* column, const QString& text) {
    const int row = grid_->addRow();
    grid_->setRowLevel(row, level);
    grid_->setText(row, column, text);
    return row;
  };
  const Place* last = nullptr;
  int numberOnFloor = 0;
  for (const Place& place : std::as_const(places)) {
    const bool newSite = !last || last->site != place.site;
    const bool newType = newSite || last->type != place.type;
    const bool newFloor = newType || last->floor != place.floor;
    if (newSite) grid_->setRowFont(heading(grid::Heading, "ViTri", place.site), listFont(ListFont::Heading));
    if (newType) grid_->setRowColours(heading(grid::Group1, "loaiPhong", place.type), kTypeBack);
    if (newFloor) heading(grid::Group2, "Tang", QString::number(place.floor));
    numberOnFloor = newFloor ? 1 : numberOnFloor + 1;

    const int row = grid_->addRow();
    showRecord(*grid_, row, rooms.row(place.record));
    grid_->setRowLevel(row, grid::Group3);
    grid_->setText(row, "~tt", QString::number(numberOnFloor));
    for (const char* column : {"ViTri", "loaiPhong", "Tang"}) grid_->setCell(row, column, {}, {});
    last = &place;
  }
  setChanged(false);
}

void TKB_Phong::copyRoom() {
  if (!grid_->isEditable()) return;
  const int row = chosenRow(*grid_);
  const auto count = ui::dialogs().input(windowTitle(), "Số phòng cần copy thêm", "5");
  if (!count) return;
  const auto digits = ui::dialogs().input(windowTitle(), "Số ký tự cuối là số thứ tự phòng", "3");
  if (!digits) return;
  int at = row;
  for (const QString& code :
       catalog::nextRoomCodes(grid_->text(row, "phong"), count->toInt(), digits->toInt())) {
    grid_->insertRow(++at);
    for (int column = 2; column <= grid_->columnCount(); ++column)
      grid_->setCell(at, column, grid_->text(row, column), grid_->code(row, column));
    grid_->setText(at, "phong", code);
  }
  grid_->numberRows();
  summarise();
  setChanged(true);
}

void TKB_Phong::DelPhong() {
  if (!grid_->isEditable()) return;
  const int row = chosenRow(*grid_);
  const QString code = grid_->text(row, "phong");
  QString question = "Chắc chắn xóa phòng đang chọn không?\nPhòng " + code;
  if (const QStringList uses = catalog::usesOfRoom(code); !uses.isEmpty())
    question += " đang được dùng: " + uses.join(", ");
  if (!AskLoss(question)) return;
  if (const qint64 id = storedId(row)) catalog::deleteRoom(id);
  removeRow(row);
}
