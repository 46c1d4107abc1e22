#pragma once
#include <QWidget>
#include <array>
#include <functional>

#include "rules/administration/staffrights.h"
#include "widgets/combolist.h"

class QCheckBox;
class QLabel;
namespace grid {
class Grid;
}

/// "Phân quyền truy cập": what one person may reach. The commands stand in the order of the ribbon; one
/// window serves all accounts of its owner, one after the other.
class sysRights : public QWidget {
  Q_OBJECT
 public:
  explicit sysRights(QWidget* owner);
  /// Shows a person, after asking about unsaved rights of the one before. False when these stay.
  bool CheckUser(const QString& staff, const QString& account, const QString& name);

  grid::Grid& commands() { return *grid_; }
  ui::ComboList& scopes() { return *scope_; }
  QCheckBox& markOption(const QString& key);

 signals:
  /// After the rights were saved.
  void Phamvi(const QString& staff, const QString& scope, bool entersMarks);

 private:
  QWidget* buildOptions();
  QWidget* buildButtons();
  void run(const QString& caption, const std::function<void(sysRights&)>& action);
  void closeEvent(QCloseEvent* event) override;

  /// False when the user wants to save what is shown and something must be mended first.
  bool mayLeave();
  void save();
  void tickAll() { tick(true); }
  void clearAll();
  void tick(bool on);
  void showAll();
  void showGranted();
  void switchScopeMode();

  administration::StaffRights entered() const;
  void showScope(const AccountScope& scope);
  void LoadRights(const administration::StaffRights& rights);
  void copyTickDown(int row);
  void chooseScope();
  void limitToTeaching();
  void enableMarkOptions(int row);
  QString chosenScope() const;

  QString staff_;
  administration::StaffRights read_;    ///< as the database had it
  administration::StaffRights stored_;  ///< as the window showed it before the first change
  /// Rights on commands that the grid doesn't list, such as those of another version.
  QHash<QString, int> unlisted_;
  bool severalScopes_ = false;
  bool cleared_ = false;  ///< the chosen scope has taken rights away
  QLabel* who_;
  ui::ComboList* scope_;
  grid::Grid* grid_;
  std::array<QCheckBox*, 6> options_{};
};
