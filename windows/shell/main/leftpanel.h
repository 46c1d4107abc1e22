#pragma once
#include <QWidget>
#include <array>
#include <memory>

#include "rules/common/lookups/orgtree.h"
#include "widgets/combolist.h"
#include "widgets/tree.h"
#include "windows/base/commands.h"

class QStackedWidget;
namespace grid {
class Grid;
}
namespace ui {
class TabStrip;
}

/// The main window's left side: the organisation tree, the admissions tree and the study groups, with the
/// filters that all lists of records follow.
class LeftPanel : public QWidget {
  Q_OBJECT
 public:
  LeftPanel();

  /// Reads both trees within the user's scope; open and chosen nodes stay so.
  void UpdateTree();
  /// See `updateTrees` and `recountInTrees` in windows/base/commands.h.
  void rereadTrees();
  void recount(const QStringList& codes);
  /// The node chosen last, also while the study groups are in front.
  TreeChoice choice() const;
  /// The same for a command, but the study group in front if it can take one.
  TreeChoice choiceFor(const QString& command) const;
  /// Chooses again what `choice` once gave.
  void choose(const TreeChoice& node);
  void LoadTreeNhom();

  ui::Tree& tree(lookups::OrganisationTree::What what) { return *trees_[int(what)]; }
  bool isAdmissionsShown() const;
  void showAdmissions(bool shown);
  /// See mainwindow.h.
  void FindTreeNode(const QString& code);
  /// Keeps the chosen nodes for the next start.
  void saveChosenNodes() const;

 signals:
  /// `trains` is false for a unit that has no students.
  void nodeChosen(bool trains);
  /// The user has asked for all that he may reach, which includes his commands.
  void scopeRead();

 private:
  QWidget* buildRecordFilters();
  QWidget* buildGroupFilters();
  ui::Tree* buildTree(lookups::OrganisationTree::What what);
  grid::Grid* buildGroups();
  void showTrees(const QList<lookups::OrganisationTree::What>& which);
  void fillTree(lookups::OrganisationTree::What what);
  void fillFilters();
  void showTab(const QString& key);
  void takeFilters();
  void announceChoice();
  void refresh();
  TreeChoice groupIn(int row) const;
  void showGroupMenu(int row, int column, QPoint at);

  ui::TabStrip* tabs_;
  QStackedWidget* filters_;
  QStackedWidget* pages_;
  std::array<ui::Tree*, 2> trees_{};
  std::array<std::unique_ptr<lookups::OrganisationTree>, 2> models_;
  ui::ComboList *cboKetqua_, *cboKhoa_, *CboNhom_, *cboKhoaNhom_;
  grid::Grid* GridNhom_;
  int lastTree_ = 0;
};
