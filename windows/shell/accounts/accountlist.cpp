#include "windows/shell/accounts/accountlist.h"

#include "grid/listing.h"
#include "rules/administration/staffrights.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "windows/base/commands.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/shell/accounts/newpasswords.h"
#include "windows/shell/accounts/rightseditor.h"

using administration::Account;
using grid::Cell, grid::Names, grid::RowName;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",      "TT",                        30,  Cell::RowNumber, grid::Centred},
    {"mahs",     "Mã",                        70,  Cell::Text,  grid::Locked, Names(RowName::Code)},
    {"Hoten",    "Họ và Tên",                 150, Cell::Text,  grid::Locked, Names(RowName::Title)},
    {"chucvu",   "Chức vụ",                   90,  Cell::Text,  grid::Locked},
    {"account",  "Tài khoản",                 90,  Cell::Text,  grid::MaxLength(50)},
    {"matkhau",  "Mật khẩu Phần mềm",         90,  Cell::Text,  grid::Centred},
    {"pass",     "Mật khẩu Web nhập điểm",    90,  Cell::Text,  grid::Centred},
    {"nhapdiem", "Phân quyền nhập điểm",      70,  Cell::Check},
    {"phamvi",   "Phạm vi quản lý",           150, Cell::Text,  grid::Locked},
    {"TKB",      "Quyền đăng nhập qelTKB",    80,  Cell::Check},
};
// clang-format on

const QString kStored = "*****";
const QColor kRefused(255, 210, 210);

}  // namespace

// clang-format off
const ToolOf<sysGV> sysGV::kTools[] = {
    {"refresh",     "Dữ liệu",           "refresh", Right::None, &sysGV::refresh},
    {"init",        "Tạo tài khoản MÃ",  "user",    Right::Edit, &sysGV::initByCode},
    {"initten",     "Tạo tài khoản TÊN", "users",   Right::Edit, &sysGV::initByName},
    {"save",        "Lưu",               "save",    Right::Edit, &sysGV::saveList},
    {"password",    "Mật khẩu mới",      "key",     Right::Edit, &sysGV::newPasswords,    true},
    {"webpassword", "Mật khẩu Web mới",  "web",     Right::Edit, &sysGV::newWebPasswords},
    {"sysaccount",  "Cấp quyền",         "lock",    Right::Edit, &sysGV::openRights,      true},
    {"copy",        "Copy quyền",        "copy",    Right::Edit, &sysGV::copyRights},
    {"paste",       "Paste quyền",       "paste",   Right::Edit, &sysGV::PasteRights},
};
// clang-format on

sysGV::sysGV(const QString& unit) : ChildWindow("Quản trị người dùng", GetRight("sys_user")) {
  setTools(kTools);
  grid_ = addGrid("sysgv", kColumns);
  connect(grid_, &grid::Grid::changing, this, &sysGV::checkTyped);
  setContent(grid_);
  load(unit);
}

void sysGV::choose(const TreeChoice& choice) {
  const QString unit = choice.code.left(kUnitCode);
  if (unit != unit_ && mayLeaveRows()) load(unit);
}

void sysGV::refresh() {
  const QString unit = currentChoice().code.left(kUnitCode);
  if (unit.isEmpty()) return ShowErrorMsg("Phải xác định bộ phận cụ thể để đọc danh sách");
  if (mayLeaveRows()) load(unit);
}

void sysGV::load(const QString& unit) {
  unit_ = unit;
  const QList<Account> accounts = administration::loadAccounts(unit);
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  const QString name = GetTenDonViMa(unit);
  grid_->setTitle(name.isEmpty() ? "Toàn trường" : unit + ": " + name);
  for (const Account& person : accounts) {
    const int row = grid_->addRow(person.staff);
    grid_->setText(row, "mahs", person.staff);
    grid_->setText(row, "Hoten", person.name);
    grid_->setText(row, "chucvu", person.position);
    grid_->setText(row, "account", person.account);
    grid_->setText(row, "matkhau", person.hasPassword ? kStored : QString());
    grid_->setText(row, "pass", person.hasWebPassword ? kStored : QString());
    grid_->setChecked(row, "TKB", *person.timetable);
    grid_->setChecked(row, "nhapdiem", *person.entersMarks);
    noteStored(row);
    showScope(row, person.scope);
  }
  grid_->numberRows();
  setChanged(false);
}

void sysGV::showScope(int row, const QString& scope) {
  grid_->setCell(row, "phamvi", administration::scopeName(scope), scope);
}

void sysGV::showMarkEntry(int row, bool allowed) {
  grid_->setChecked(row, "nhapdiem", allowed);
  grid_->setCode(row, "nhapdiem", grid_->text(row, "nhapdiem"));
}

/// Codes keep what is stored, so that saving knows what the user changed.
void sysGV::noteStored(int row) {
  for (const char* column : {"account", "matkhau", "pass", "nhapdiem", "TKB"})
    grid_->setCode(row, column, grid_->text(row, column));
}

void sysGV::checkTyped(int row, int column, QString& text, bool& accept) {
  const QString& key = grid_->columnAt(column).key;
  // A password is only taken away here, so that nobody reads one over the administrator's shoulder.
  if (key == "matkhau" || key == "pass") {
    accept = text.isEmpty();
    if (!accept && text != kStored)
      ShowRefusal("Mật khẩu do chương trình tạo: bấm \"Mật khẩu mới\" hoặc \"Mật khẩu Web mới\"");
  }
  if (key != "account") return;
  text = text.trimmed().toUpper();
  grid_->setCellColours(row, "account", {});
  for (int other = 1; other <= grid_->rowCount() && !text.isEmpty(); ++other)
    if (other != row && grid_->text(other, "account") == text) {
      accept = false;
      return ShowRefusal("Trùng Account: " + grid_->text(other, "Hoten"));
    }
}

void sysGV::initByCode() {
  fillAccounts([this](int row) { return grid_->rowKey(row); }, true);
}

void sysGV::initByName() {
  QStringList taken = administration::knownAccounts();
  for (int row = 1; row <= grid_->rowCount(); ++row) taken += grid_->text(row, "account");
  fillAccounts(
      [&](int row) {
        taken += administration::accountFromName(grid_->text(row, "Hoten"), taken);
        return taken.last();
      },
      false);
}

void sysGV::fillAccounts(const std::function<QString(int row)>& accountOf, bool entersMarks) {
  const grid::Grid::Loading loading(*grid_);
  for (const int row : shownRows(*grid_)) {
    if (!grid_->text(row, "account").isEmpty()) continue;
    grid_->setText(row, "account", accountOf(row));
    grid_->setText(row, "matkhau", {});
    grid_->setChecked(row, "nhapdiem", entersMarks);
    grid_->setRowChanged(row, true);
    setChanged(true);
  }
}

bool sysGV::save() {
  QList<Account> changed;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!grid_->isRowChanged(row)) continue;
    const auto isChanged = [&](const char* column) {
      return grid_->text(row, column) != grid_->code(row, column);
    };
    // A password can only be taken away here; one that wasn't shown may have been made elsewhere meanwhile.
    Account person{.staff = grid_->rowKey(row),
                   .account = grid_->text(row, "account"),
                   .seenAccount = grid_->code(row, "account"),
                   .hasPassword = !isChanged("matkhau"),
                   .hasWebPassword = !isChanged("pass")};
    if (isChanged("TKB")) person.timetable = grid_->isChecked(row, "TKB");
    if (isChanged("nhapdiem")) person.entersMarks = grid_->isChecked(row, "nhapdiem");
    changed.append(person);
  }
  QList<administration::NewPassword> made;
  try {
    made = administration::saveAccounts(changed);
  } catch (const administration::AccountTaken& taken) {
    const int row = grid_->findRow(taken.staff);
    grid_->setCellColours(row, "account", kRefused);
    grid_->setCurrentCell(row, "account");
    ShowErrorMsg(QString::fromUtf8(taken.what()));
    return false;
  } catch (const Overtaken&) {
    for (const Account& person : std::as_const(changed))
      grid_->setCell(grid_->findRow(person.staff), "account", person.account, person.seenAccount);
    throw;
  }
  for (const Account& person : std::as_const(changed)) {
    const int row = grid_->findRow(person.staff);
    const bool known = !person.account.isEmpty();
    grid_->setText(row, "account", person.account);
    grid_->setText(row, "matkhau", known ? kStored : QString());
    if (!known) grid_->setText(row, "pass", {});
    noteStored(row);
    grid_->setCellColours(row, "account", {});
    grid_->setRowChanged(row, false);
  }
  setChanged(false);
  shell::showNewPasswords(made);
  return true;
}

void sysGV::replace(administration::PasswordFor where) {
  if (hasChanges() && !save()) return;
  QStringList staff;
  for (int row : grid_->selectedRows())
    if (!grid_->text(row, "account").isEmpty()) staff += grid_->rowKey(row);
  if (staff.isEmpty()) return ShowErrorMsg("Chọn cán bộ đã có tài khoản để cấp mật khẩu mới");
  if (!AskLoss(QString("Chắc chắn thay mật khẩu của %1 cán bộ đang chọn?").arg(staff.size()))) return;
  const QList<administration::NewPassword> made = administration::replacePasswords(staff, where);
  for (const administration::NewPassword& password : made)
    grid_->setCell(grid_->findRow(password.staff),
                   where == administration::PasswordFor::Program ? "matkhau" : "pass", kStored, kStored);
  shell::showNewPasswords(made);
}

void sysGV::openRights() {
  const int row = chosenRow(*grid_);
  if (!rights_) {
    rights_ = new sysRights(this);
    connect(rights_, &sysRights::Phamvi, this,
            [this](const QString& staff, const QString& scope, bool entersMarks) {
              const int changed = grid_->findRow(staff);
              if (changed == 0) return;
              showScope(changed, scope);
              showMarkEntry(changed, entersMarks);
            });
  }
  if (!rights_->CheckUser(grid_->rowKey(row), grid_->text(row, "account"), grid_->text(row, "Hoten"))) return;
  rights_->show();
  rights_->activateWindow();
}

void sysGV::copyRights() {
  const int row = grid_->currentRow();
  if (row == 0) return ShowErrorMsg("Chọn cán bộ để COPY");
  copied_ = grid_->rowKey(row);
}

void sysGV::PasteRights() {
  const int row = grid_->currentRow();
  if (copied_.isEmpty() || row == 0) return ShowErrorMsg("Cần chọn cán bộ đã phân quyền để copy");
  const QString staff = grid_->rowKey(row);
  if (!AskLoss("Chắc chắn cập nhật quyền của <<" + GetHoTenGV(staff).toUpper() + ">> giống quyền của <<" +
               GetHoTenGV(copied_).toUpper() + ">>"))
    return;
  administration::copyRights(copied_, staff);
  const administration::StaffRights rights = administration::loadRights(staff);
  showScope(row, rights.scope);
  showMarkEntry(row, rights.enteredMarks.contains(EntryRight::kOwnClasses));
}
