#include "windows/online/quizzes/accountpage.h"

#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/listedstudents.h"

// clang-format off
const ToolOf<AccountPage> AccountPage::kTools[] = {
    {"students", "Đọc danh sách",    "refresh", Right::None,   &AccountPage::loadStudents, false,
     "Danh sách sinh viên theo lựa chọn trên cây tổ chức."},
    {"accounts", "Đọc tài khoản",    "users",   Right::None,   &AccountPage::loadAccounts, false,
     "Danh sách tài khoản trên Moodle theo lựa chọn trên cây tổ chức."},
    {"push",     "Chuyển tài khoản", "right",   Right::Edit,   &AccountPage::push, false,
     "Đăng ký mã sinh viên làm tài khoản đăng nhập trên hệ thống thi trắc nghiệm Moodle.\n"
     "Mật khẩu khởi động ban đầu là mật khẩu web ban đầu của sinh viên."},
    {"delete",   "Xóa tài khoản",    "delete",  Right::Delete, &AccountPage::deleteAccounts, false,
     "Xóa danh sách tài khoản trên Moodle theo lựa chọn trong danh sách Tài khoản."},
    {"reset",    "Reset Pass",       "key",     Right::Edit,   &AccountPage::ResetTickedPasswords},
};
// clang-format on

AccountPage::AccountPage()
    : SitePage(online::kTestsCommand),
      students_(new AccountList(
          addList("frmAdmin_TracNghiem10", AccountList::columns(GetMaSVCaption()), "Danh sách sinh viên"))),
      accounts_(new AccountList(
          addList("frmAdmin_TracNghiem11", AccountList::columns(), "Tài khoản trên Moodle"))) {
  setTools(kTools);
  setContent(split(Qt::Horizontal, {{students_, 1}, {accounts_, 1}}));
}

void AccountPage::start() {
  accounts_->clear();
  studentsNode_ = {};
}

void AccountPage::enter() {
  if (!studentsNode_.code.isEmpty() || currentChoice().code.isEmpty()) return;
  loadStudents();
  loadAccounts();
}

void AccountPage::loadStudents() {
  studentsNode_ = currentChoice();
  QList<moodle::Account> lines;
  for (const ListedStudent& student : listStudents(studentsNode_.code))
    lines.append({.student = student.code, .username = student.number, .name = student.name});
  students_->fill(lines, studentsNode_.name);
}

void AccountPage::showAccounts(const TreeChoice& node) {
  accounts_->fill(moodle::accountsUnder(node.code, node.classes), node.name);
  accountsNode_ = node;
}

void AccountPage::push() {
  const QStringList students = students_->tickedStudents();
  if (!AskYesNo("Chắc chắn chuyển sang MOODLE danh sách Acc đã chọn?")) return;
  QStringList renamed;
  for (const moodle::Account& account : moodle::PushStudentAccounts(students))
    renamed += account.student + ' ' + account.name + ": " + account.username;
  showAccounts(studentsNode_);
  if (!renamed.isEmpty())
    ShowInfoMsg("Tên tài khoản đã có người khác dùng trên Moodle, nên những sinh viên này nhận tên khác:\n" +
                renamed.join('\n'));
}

void AccountPage::deleteAccounts() {
  const QList<qint64> accounts = accounts_->tickedAccounts();
  if (!AskLoss("Chắc chắn xóa Acc đã chọn trong MOODLE?" + accounts_->tickedNames())) return;
  moodle::DeleteMoodleAccounts(accounts);
  showAccounts(accountsNode_);
}

void AccountPage::ResetTickedPasswords() {
  const QList<qint64> accounts = accounts_->tickedAccounts();
  if (!AskYesNo("Chắc chắn Reset Pass những Acc đã chọn trong MOODLE?")) return;
  moodle::resetPasswords(accounts);
  ShowInfoMsg("Đã reset các ACC đã chọn ở cột CHỌN.\nMật khẩu mới trên moodle: " + moodle::firstPassword());
}
