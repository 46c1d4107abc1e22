#include "windows/records/stafflist.h"

#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/replacing.h"
#include "rules/common/session.h"
#include "rules/common/texts/dates.h"
#include "rules/records/access.h"
#include "rules/records/staff.h"
#include "system/clock.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"

using grid::Cell;

namespace {

// clang-format off
const QList<grid::Column> kFirstColumns = {
    {"~tt",   "TT",        32,  Cell::RowNumber, grid::Centred, grid::Back(224, 233, 233)},
    {"mahs",  "Mã",        70,  Cell::Text,      grid::Tag("202"), grid::Names(grid::RowName::Given)},
    {"Hoten", "Họ và Tên", 170, Cell::Text,      grid::Tag("202"), grid::Names(grid::RowName::Title)},
};
const QList<grid::Column> kLastColumns = {
    {"zTuoi",     "Tuổi",      45, Cell::Number, grid::Locked, grid::Centred, grid::Back(224, 224, 224)},
    {"zThamnien", "Thâm niên", 55, Cell::Number, grid::Locked, grid::Centred, grid::Back(224, 224, 224)},
};
// clang-format on

constexpr int kRecode = Right::Edit | Right::Delete;

QString yearsSince(QDate day) {
  return day.isValid() ? QString::number(sys::today().year() - day.year()) : QString();
}

QString codeAndName(const QString& code) { return code + "::" + GetHoTenGV(code); }

}  // namespace

// clang-format off
const ToolOf<udeListHosoGV> udeListHosoGV::kTools[] = {
    {"refresh",    "Đọc lại dữ liệu",                              "refresh", Right::None,   &udeListHosoGV::reload},
    {"new",        "Thêm hồ sơ mới",                               "add",     Right::Edit,   &udeListHosoGV::addStaff, true},
    {"edit",       "Xem - Hiệu chỉnh hồ sơ",                       "edit",    Right::None,   &udeListHosoGV::openRecord},
    {"del",        "Xóa hồ sơ",                                    "delete",  Right::Delete, &udeListHosoGV::deleteSelected},
    {"save",       "Lưu danh sách hồ sơ",                          "save",    Right::Edit,   &udeListHosoGV::saveList, true},
    {"up",         "Chuyển vị trí hồ sơ lên trên",                 "up",      Right::Edit,   &udeListHosoGV::moveUp, true},
    {"down",       "Chuyển vị trí hồ sơ xuống dưới",               "down",    Right::Edit,   &udeListHosoGV::moveDown},
    {"sort",       "Sắp xếp thứ tự họ tên theo bảng chữ cái",      "sort",    Right::Edit,   &udeListHosoGV::sortByName},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",                     "user",    Right::Print,  &udeListHosoGV::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard",              "users",   Right::Print,  &udeListHosoGV::clipAll},
    {"clipmove",   "Chuyển hồ sơ trong Clipboard vào bộ phận này", "swap",    kRecode,       &udeListHosoGV::moveClipboardHere},
    {"chuyenma",   "Chuyển Mã hồ sơ cũ về mã hồ sơ này",           "right",   kRecode,       &udeListHosoGV::takeOverOldCode, true},
    {"excel",      "Cập nhật dữ liệu từ Windows Clipboard",        "excel",   Right::Edit,   &udeListHosoGV::importStaff, true},
    {"inten",      "In thẻ giáo viên",                             "card",    Right::Print,  &udeListHosoGV::printCards},
};
// clang-format on

udeListHosoGV::udeListHosoGV(const TreeChoice& unit)
    : PersonList("Danh sách giảng viên", GetRight(records::kStaffList), records::kStaffTable) {
  setTools(kTools);
  if (gIsAdmin) {
    addTool(
        {.key = "sysaccount", .caption = "Tài khoản và quyền truy cập", .icon = "key"}, Right::None,
        [this] { openAccount(); }, true);
    showTools();
  }
  gClipGV.clear();
  connect(&recordNews(), &RecordNews::staffChanged, this, &udeListHosoGV::UpdateMotHoso);
  udeListHosoGV::choose(unit);
}

void udeListHosoGV::choose(const TreeChoice& unit) {
  const QString code = records::staffUnit(unit.kind, unit.code);
  if (!mayLeaveRows()) return;
  listed_ = records::staffOfUnit(code);
  BoPhanma_ = code;
  BoPhanten_ = unit.kind == "bm" ? unit.name : GetTenDonViMa(code);
  LoadDataGV();
}

void udeListHosoGV::reload() {
  if (!mayLeaveRows()) return;
  listed_ = records::staffOfUnit(BoPhanma_);
  LoadDataGV();
}

void udeListHosoGV::LoadDataGV() {
  layOut(BoPhanma_, kFirstColumns, kLastColumns);
  grid_->changeColumn("account", [](grid::Column& login) { login.locked = true; });
  grid_->setTitle(withRecordKinds(BoPhanma_ + ": " + BoPhanten_));
  load();
}

sql::Recordset udeListHosoGV::read() { return records::loadStaff(listed_); }

bool udeListHosoGV::isListed(const RecordField& field) const {
  return !isField(field.name, {"mahs", "Hoten", "accountRight"}) && !isSecretField(field.name) &&
         fieldKind(field.kind) != FieldKind::Memo;
}

void udeListHosoGV::dress(int row, const sql::Row& person) {
  PersonList::dress(row, person);
  grid_->setText(row, "zTuoi", yearsSince(DateFromText(person.text("ngaySinh")).date()));
  grid_->setText(row, "zThamnien", yearsSince(person.date("ngayvaoCQ")));
}

void udeListHosoGV::storeEdits(const records::Edits& edits) {
  records::saveStaff(BoPhanma_, edits, records::Order::Store);
}

void udeListHosoGV::addStaff() { addPerson(PadBoPhanMa(BoPhanma_, unsavedCodes())); }

void udeListHosoGV::deleteSelected() {
  QString question = "Chắc chắn xóa hồ sơ đang chọn?" + RowNames(*grid_, chosenRows(*grid_), "Hoten");
  if (const QStringList teaching = teachingLeftBy(selectedCodes()); !teaching.isEmpty())
    question += "\nSẽ còn lại dưới mã cũ, không cấp lại cho người khác: " + teaching.join(", ");
  if (!AskLoss(question)) return;
  DeleteHoSoGV(selectedCodes());
  dropRows(grid_->selectedRows());
}

void udeListHosoGV::clipSelected() { AddClipList2(selectedCodes()); }

void udeListHosoGV::clipAll() { AddClipList2(shownCodes()); }

void udeListHosoGV::moveClipboardHere() {
  if (gClipGV.isEmpty()) throw Refusal("Trong Clipboard không có mã cán bộ giảng viên nào!");
  if (!mayLeaveRows() ||
      !AskYesNo("Khi chuyển (các) hồ sơ này sang bộ phận khác, hệ thống sẽ tự động chuyển toàn "
                "bộ dữ liệu liên quan theo mã mới được phát sinh tự động.\nChắc chắn chưa?"))
    return;
  const MoveResult result = records::ChuyenBoPhanGV(gClipGV, BoPhanma_);
  gClipGV.clear();
  LoadDataGV();
  ShowInfoMsg(QString("%1 hồ sơ được chuyển vào bộ phận mới").arg(result.moved));
  if (!result.failed.isEmpty()) ShowErrorMsg(result.failed.join('\n'));
}

void udeListHosoGV::takeOverOldCode() {
  const QString current = chosenCode();
  const QString old =
      ui::dialogs()
          .input("Thông báo", "Nhập mã hồ sơ (cũ) cần chuyển cho:\n" + codeAndName(current), {})
          .value_or(QString())
          .trimmed();
  const QString both = "<<" + codeAndName(old) + ">> thành dữ liệu GV: <<" + codeAndName(current) + ">>";
  if (old.isEmpty() ||
      !askBeforeJoining("Chắc chắn chuyển dữ liệu GV: " + both, records::movableData(current)))
    return;
  records::ChuyenMaGV(old, current);
  ShowInfoMsg("Đã chuyển xong!!!.\n\nDữ liệu GV: " + both);
}

void udeListHosoGV::importStaff() {
  if (!grid_->isEditable()) throw Refusal("Không có quyền thêm hồ sơ");
  if (gListChoice.recordKinds.isEmpty()) return importCells();
  importPeople([this] { reload(); });
}

void udeListHosoGV::openAccount() {
  const QString code = chosenCode();
  runCommand("sysaccount", {.kind = "gv", .code = code, .name = GetHoTenGV(code)});
  follow();
}

void udeListHosoGV::printCards() { runCommand("the_gv", {.staff = chosenCodes()}); }
