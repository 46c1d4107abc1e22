#pragma once
#include "windows/online/quizzes/accountlist.h"
#include "windows/online/sitewindow.h"

/// "Đăng ký Account": the students of the tree's node beside their accounts.
class AccountPage : public SitePage {
  Q_OBJECT
 public:
  AccountPage();
  void start() override;
  void enter() override;

 private:
  static const ToolOf<AccountPage> kTools[];
  void loadStudents();
  void loadAccounts() { showAccounts(currentChoice()); }
  void showAccounts(const TreeChoice& node);
  void push();
  void deleteAccounts();
  void ResetTickedPasswords();

  AccountList *students_, *accounts_;
  TreeChoice studentsNode_, accountsNode_;  ///< that the lists were read for
};
