#include "windows/online/requests/requestpage.h"

#include <QPixmap>

#include "grid/listing.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/session.h"
#include "rules/records/photos.h"
#include "system/numberformat.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/headingrows.h"
#include "windows/online/colours.h"

using grid::Cell;

namespace {

constexpr grid::Trait kGrey = grid::Back(224, 224, 224), kNames = grid::Names(grid::RowName::Title);

// clang-format off
const grid::Column kHandlerColumns[] = {
    {"a1", "TT",      30,  Cell::RowNumber},
    {"a2", "Tên",     135, Cell::Text, grid::Locked},
    {"a3", "Account", 80,  Cell::Text, grid::Locked},
};
const grid::Column kKindColumns[] = {
    {"a1", "TT",        30,  Cell::RowNumber},
    {"a2", "Tên",       135, Cell::Text, grid::Locked, kNames},
    {"a3", "[x]",       30,  Cell::Check},
    {"a4", "Nhận Tbáo", 45,  Cell::Check},
};
const grid::Column kRequestColumns[] = {
    {"a1",          "TT",                     30,  Cell::RowNumber},
    {"MaHS",        "Mã SV",                  92,  Cell::Text, grid::Locked, kGrey, kNames},
    {"lop",         "Lớp",                    95,  Cell::Text, grid::Locked, kGrey},
    {"hoTen",       "Họ và tên",              135, Cell::Text, grid::Locked, kGrey, kNames},
    {"ngaysinh",    "Loại yêu cầu",           105, Cell::Text, grid::Locked, kGrey, kNames},
    {"Noidung",     "Nội dung yêu cầu",       200, Cell::Text, grid::Locked, kGrey},
    {"GhiChuSV",    "Sinh viên ghi chú",      90,  Cell::Text, grid::Locked, kGrey},
    {"TinhtrangTC", "Tình trạng (Tài chính)", 90,  Cell::List},
    {"Tinhtrang",   "Tình trạng (Xử lý)",     90,  Cell::List},
    {"Noidungxuly", "Nội dung xử lý",         170, Cell::Text},
    {"GhiChuxuly",  "Ghi chú xử lý",          110, Cell::Text},
    {"ngaygui",     "Ngày gửi",               110, Cell::Text, grid::Locked, kGrey},
    {"ngayXuly",    "Ngày xử lý",             110, Cell::Text, grid::Locked, kGrey},
    {"nguoi",       "Người xử lý",            130, Cell::Text, grid::Locked, kGrey},
    {"email",       "Email",                  150, Cell::Text, grid::Locked, kGrey},
    {"mobile",      "Mobile",                 90,  Cell::Text, grid::Locked, kGrey},
};
const grid::Column kHistoryColumns[] = {
    {"a1",          "STT",                    35,  Cell::RowNumber},
    {"nguoi",       "Người xử lý",            120, Cell::Text, kGrey},
    {"TinhtrangTC", "Tình trạng (Tài chính)", 85},
    {"Tinhtrang",   "Tình trạng (Xử lý)",     85},
    {"Noidungxuly", "Nội dung xử lý",         160},
    {"GhiChuxuly",  "Ghi chú xử lý",          80},
    {"ngayXuly",    "Ngày xử lý",             110, Cell::Text, kGrey},
};
// clang-format on

const QString kHistoryTitle = "4. Chi tiết quá trình xử lý", kAnyStatus = "0", kMoment = "dd/MM/yyyy HH:mm";

/// By the weight of the status.
QColor statusColour(const QString& code) {
  static const QColor kColours[] = {{},
                                    {255, 192, 192},
                                    {255, 224, 192},
                                    {255, 255, 192},
                                    {192, 255, 192},
                                    {192, 255, 255},
                                    {192, 192, 255},
                                    {255, 192, 255},
                                    {255, 0, 0},
                                    {0, 0, 255}};
  const Category* status = findCategory(code);
  if (!status || status->weight < 0 || status->weight >= 9) return {};
  return kColours[int(sys::roundHalfEven(status->weight, 0))];
}

/// What a request and a line of its history have in common.
void showHandling(grid::Grid& grid, int row, const sql::Row& handling, const char* handler) {
  for (const char* status : {"TinhtrangTC", "Tinhtrang"})
    grid.setCell(row, status, GetTieuThuc(handling.text(status)), handling.text(status));
  grid.setCellColours(row, "Tinhtrang", statusColour(handling.text("tinhtrang")));
  for (const char* text : {"Noidungxuly", "GhiChuxuly"}) grid.setText(row, text, handling.text(text));
  grid.setText(row, "ngayXuly", handling.dateTime("ngayxuly").toString(kMoment));
  grid.setText(row, "nguoi", GetHoTenGV(handling.text(handler)));
  grid.fitRow(row);
}

}  // namespace

// clang-format off
const ToolOf<RequestPage> RequestPage::kTools[] = {
    {"load", "Đọc lại",    "refresh", Right::None, &RequestPage::refresh},
    {"save", "Cập nhật",   "save",    Right::Edit, &RequestPage::saveAll},
    {"mail", "Send email", "mail",    Right::None, &RequestPage::sendMail},
};
// clang-format on

RequestPage::RequestPage()
    : SitePage(online::kRequestsCommand),
      handlers_(addList("YeucauPhongBan", kHandlerColumns, "1. Danh sách phòng/ban")),
      kinds_(addList("YeucauMauBieu", kKindColumns, "2. Mẫu biểu yêu cầu")),
      requests_(addGrid("gridYeucau", withCaption(kRequestColumns, "MaHS", GetMaSVCaption()))),
      history_(addList("XulyYeucau", kHistoryColumns, kHistoryTitle)),
      statuses_(new ui::ComboList) {
  setTools(kTools);
  requests_->setTitle("3. Danh sách sinh viên yêu cầu");
  history_->setEditable(false);
  statuses_->setObjectName("cboTinhTrang");
  statuses_->setTickMode(true);
  statuses_->setPlaceholderText("Tất cả");
  addChoices({{"Tình trạng:", statuses_}});
  setContent(split(Qt::Vertical, {{split(Qt::Horizontal, {{handlers_, 1}, {kinds_, 1}, {history_, 2}}), 2},
                                  {requests_, 3}}));
  handlers_->setHidden(!gIsAdmin);
  kinds_->setColumnVisible("a3", gIsAdmin);

  whenRowChosen(handlers_, [this](int row) {
    const QString chosen = handlers_->rowKey(row);
    if (chosen == handler_) return;
    if (!mayLeaveKinds()) return handlers_->setCurrentCell(handlers_->findRow(handler_), "a2");
    handler_ = chosen;
    showKinds();
  });
  whenRowChosen(kinds_, [this](int row) {
    kind_ = kinds_->rowKey(row);
    refresh();
  });
  whenRowChosen(requests_, [this](int row) { showHistory(row); });
  connect(statuses_, &ui::ComboList::ticksChanged, this, [this] { safely([this] { refresh(); }); });
  connect(kinds_, &grid::Grid::changed, this, [this](int ticked, int column) {
    if (!kinds_->rowKey(ticked).isEmpty()) return;
    for (int row = 1; row <= kinds_->rowCount(); ++row)
      if (!kinds_->isRowHidden(row)) kinds_->setChecked(row, column, kinds_->isChecked(ticked, column));
  });
  connect(requests_, &grid::Grid::changed, this,
          [this](int row, int column) { requests_->setCellColours(row, column, online::kMarked); });
}

void RequestPage::start() {
  const ui::ComboItems statuses = categoryItems("N7");
  statuses_->setItems(withAll(statuses, kAnyStatus));
  for (const char* column : {"TinhtrangTC", "Tinhtrang"}) requests_->setListItems(column, statuses);
  handler_ = gIsAdmin ? QString() : gMaHs;
  if (gIsAdmin) loadHandlers();
  showKinds();
  empty(requests_);
}

void RequestPage::enter() {
  if (!hasChanges()) loadRequests();
}

void RequestPage::loadHandlers() {
  const grid::Grid::Loading loading(*handlers_);
  empty(handlers_);
  for (const sql::Row handler : requests::handlers()) {
    const int row = handlers_->addRow(handler.text("mahs").trimmed());
    handlers_->setText(row, "a2", handler.text("Hoten"));
    handlers_->setText(row, "a3", handler.text("account"));
  }
  handlers_->numberRows();
}

void RequestPage::showKinds() {
  const requests::Kinds own = requests::LoadLoaiYeuCau(handler_);
  const grid::Grid::Loading loading(*kinds_);
  empty(kinds_);
  for (const ui::ComboItem& kind : withAll(categoryItems("N5"))) {
    if (!gIsAdmin && !kind.key.isEmpty() && !own.assigned.contains(kind.key)) continue;
    const int row = kinds_->addRow(kind.key);
    if (kind.key.isEmpty()) standForOthers(*kinds_, row);
    kinds_->setText(row, "a2", kind.text);
    kinds_->setChecked(row, "a3", own.assigned.contains(kind.key));
    kinds_->setChecked(row, "a4", own.followed.contains(kind.key));
  }
  readKinds_ = tickedKinds();
  kinds_->numberRows();
  kinds_->setEditable(gIsAdmin && !handler_.isEmpty());
}

requests::Kinds RequestPage::tickedKinds() const {
  requests::Kinds kinds;
  for (int row = 1; row <= kinds_->rowCount(); ++row) {
    if (kinds_->isChecked(row, "a3")) kinds.assigned += kinds_->rowKey(row);
    if (kinds_->isChecked(row, "a4")) kinds.followed += kinds_->rowKey(row);
  }
  for (QStringList* codes : {&kinds.assigned, &kinds.followed}) codes->sort();  // however the list is
  return kinds;
}

void RequestPage::saveKinds() {
  const requests::Kinds ticked = tickedKinds();
  if (ticked == readKinds_) return;
  requests::SaveLoaiYeuCau(handler_, {readKinds_, ticked});
  readKinds_ = ticked;
}

bool RequestPage::mayLeaveKinds() {
  bool mayLeave = false;
  safely([&] {
    mayLeave = AskSaveChanges(tickedKinds() != readKinds_, [this] {
      saveKinds();
      return true;
    });
  });
  return mayLeave;
}

void RequestPage::refresh() {
  if (!mayLeaveRows("Có thay đổi dữ liệu xử lý, Có lưu lại không?")) return;
  savedFrom_ = {};
  loadRequests();
}

void RequestPage::loadRequests() {
  QStringList statuses = statuses_->tickedKeys();
  if (statuses.contains(kAnyStatus)) statuses.clear();
  const requests::Listed listed = requests::LoadYeuCau(kind_, statuses, savedFrom_);
  read_ = listed.rows;
  const qint64 chosen = requests_->rowId(requests_->currentRow());
  const int column = requests_->currentColumn();
  int chosenRow = 0;
  history_->clear();
  history_->setTitle(kHistoryTitle);
  {
    const grid::Grid::Loading loading(*requests_);
    empty(requests_);
    for (const int index : listed.visible) {
      const sql::Row request = read_.row(index);
      const QString code = request.text("mahs").trimmed();
      const Student student = GetHoSoSV(code);
      const int row = requests_->addRow(code, request["ID"].integer());
      if (requests_->rowId(row) == chosen) chosenRow = row;
      requests_->setText(row, "MaHS", GetMaSV(code));
      requests_->setText(row, "lop", GetThongTinLop(code).name);
      requests_->setText(row, "hoTen", student.name);
      requests_->setText(row, "ngaysinh", GetTieuThuc(request.text("MaCV")));
      requests_->setText(row, "Noidung", request.text("NoiDung"));
      requests_->setText(row, "GhiChuSV", request.text("Ghichu"));
      requests_->setText(row, "ngaygui", request.dateTime("ngayGUI").toString(kMoment));
      requests_->setText(row, "email", student.email);
      requests_->setText(row, "mobile", student.mobile);
      showHandling(*requests_, row, request, "nguoixuly");
    }
    requests_->numberRows();
  }
  setChanged(false);
  if (chosenRow > 0) requests_->setCurrentCell(chosenRow, column);
}

void RequestPage::showHistory(int row) {
  const QString student = requests_->rowKey(row);
  const QStringList whose = {requests_->text(row, "hoTen"), requests_->text(row, "lop"),
                             GetTenNganh(student)};
  const grid::Grid::Loading loading(*history_);
  history_->clear();
  history_->setTitle(kHistoryTitle + '\n' + whose.join(" - ").toUpper());
  for (const sql::Row step : requests::LoadQuaTrinhXuLy(requests_->rowId(row)))
    showHandling(*history_, history_->addRow(), step, "MaGV");
  history_->numberRows();
  showPhoto(QPixmap::fromImage(records::photoOf(student)), student);
}

requests::Handling RequestPage::handlingIn(int row) const {
  const sql::Row read = read_.row(read_.find("ID", requests_->rowId(row)));
  const auto changed = [&](const char* column) -> std::optional<QString> {
    const bool coded = requests_->columnAt(column).kind == Cell::List;
    const QString now = coded ? requests_->code(row, column) : requests_->text(row, column);
    if (now == read.text(column)) return {};
    return now;
  };
  return {requests_->rowId(row), read.dateTime("ngayxuly"), changed("TinhtrangTC"),
          changed("Tinhtrang"),  changed("Noidungxuly"),    changed("GhiChuxuly")};
}

void RequestPage::saveAll() {
  saveKinds();
  if (hasChanges()) save();
}

bool RequestPage::save() {
  QList<requests::Handling> handlings;
  for (int row = 1; row <= requests_->rowCount(); ++row)
    if (requests_->isRowChanged(row)) handlings += handlingIn(row);
  QDateTime saved;
  for (bool overNewer = false; !saved.isValid();) try {
      saved = requests::SaveXuLy(handlings, overNewer);
    } catch (const requests::HandledMeanwhile& newer) {
      const QString asked = QString::fromUtf8(newer.what()) + "\n\nVẫn lưu những ô bạn đã sửa?";
      const qsizetype others = handlings.size() - newer.requests.size();
      const std::optional<bool> over =
          others == 0 ? AskLoss(asked)
                      : AskLossOrCancel(asked + QString("\nNếu không, chỉ lưu %1 yêu cầu khác.").arg(others));
      if (!over || (!*over && others == 0)) return false;
      overNewer = *over;
      if (!overNewer)
        handlings.removeIf([&](const auto& handling) { return newer.requests.contains(handling.request); });
    }
  if (!savedFrom_.isValid()) savedFrom_ = saved;
  loadRequests();
  return true;
}

void RequestPage::sendMail() {
  QStringList students = selectedKeys(*requests_);
  students.removeDuplicates();
  if (students.isEmpty()) throw Refusal("Chọn các yêu cầu cần gửi email.");
  runCommand("clip_email", {"sv", students.join(',')});
}
