#pragma once
#include "rules/administration/accounts.h"
#include "windows/base/childwindow.h"

class sysRights;

/// "Quản trị người dùng": the logins of a unit's staff. Passwords are never shown: new ones are made by the
/// program and handed over on a list.
class sysGV : public ChildWindow {
  Q_OBJECT
 public:
  explicit sysGV(const QString& unit);
  void choose(const TreeChoice& unit) override;
  grid::Grid& accounts() { return *grid_; }

 private:
  void load(const QString& unit);
  void refresh();
  void saveList() { save(); }
  bool save() override;
  void initByCode();
  void initByName();
  void fillAccounts(const std::function<QString(int row)>& accountOf, bool entersMarks);
  void newPasswords() { replace(administration::PasswordFor::Program); }
  void newWebPasswords() { replace(administration::PasswordFor::WebPortal); }
  void replace(administration::PasswordFor where);
  void openRights();
  void copyRights();
  void PasteRights();
  void checkTyped(int row, int column, QString& text, bool& accept);
  void showScope(int row, const QString& scope);
  void showMarkEntry(int row, bool allowed);
  void noteStored(int row);

  static const ToolOf<sysGV> kTools[];
  QString unit_;
  grid::Grid* grid_;
  sysRights* rights_ = nullptr;
  QString copied_;  ///< staff code of the person whose rights are pasted
};
