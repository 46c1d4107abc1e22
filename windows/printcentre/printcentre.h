#pragma once
#include <QWidget>
#include <functional>

#include "grid/grid.h"
#include "rules/printcentre/catalogue.h"
#include "windows/base/commands.h"

class QGroupBox;
class QPushButton;

namespace printcentre {
class OptionPanel;
class StoredTextEditor;
class TargetPanel;
}  // namespace printcentre

/// "Danh sách mẫu biểu": every paper that can be printed for a class, a student or a list of students, with
/// the options of the chosen one. It stands above the main window and folds itself out of a preview's way.
class udeListReport : public QWidget, public TakesChoice {
  Q_OBJECT
 public:
  /// As `TreeChoice::kind`: a class that is meant, and not merely the tree's chosen node.
  static constexpr char kClassToPrint[] = "lop";

  explicit udeListReport(const TreeChoice& choice);

  /// The students, the staff or the class of the choice. Without any it stays with what it printed for last,
  /// also after it was closed, and else takes the tree's class. `print` may name an item, `unit` a course
  /// unit.
  void choose(const TreeChoice& choice) override;
  grid::Grid& catalogue() { return *grid_; }

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  QWidget* makeOptions();
  QLayout* makeButtons();
  bool run(const QString& caption, const std::function<void()>& action);
  bool safely(const std::function<void()>& action);

  void setTarget(const printcentre::Target& target);
  void FilterItems();
  void selectItem(const QString& key, qint64 list);
  void showItem();
  void takeEdit(int row, int column);
  void takeUnit();
  void luuIn();
  void print();
  void openLayout();
  void fold(bool folded);

  printcentre::Target target_;
  const printcentre::Item* item_ = nullptr;  ///< whose options are shown
  QSize unfolded_;

  QWidget* body_;
  printcentre::TargetPanel* who_;
  grid::Grid* grid_;
  ui::ComboList* units_;
  printcentre::OptionPanel *common_, *options_;
  printcentre::StoredTextEditor* texts_;
  QGroupBox* frame_;
  QPushButton *layout_, *unfold_;
};
