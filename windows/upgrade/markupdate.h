#pragma once
#include "rules/upgrade/recomputation.h"
#include "widgets/combolist.h"
#include "windows/base/childwindow.h"
#include "windows/base/commands.h"

class QButtonGroup;
class QCheckBox;
class QLabel;

/// "Cập nhật điểm học tập": lists course units of classes in one of four ways and computes the marks of the
/// ticked ones anew. ADMIN also finds the repairs of marks, birth dates and lesson plans here.
class udeCapNhat : public ChildWindow {
  Q_OBJECT
 public:
  enum class List : quint8 { Plan, Term, Curriculum, Online };

  explicit udeCapNhat(const TreeChoice& choice);
  /// Opens for the marks that came in over the web.
  void showOnlineEntries();
  void choose(const TreeChoice& choice) override;
  void choose(List list);
  void choosePlan(const QString& plan);
  grid::Grid& candidates() { return *grid_; }

 private:
  QWidget* makeChoices();
  void showList();
  void show(const upgrade::ClassUnitList& list);
  void recompute();
  void finish() { close(); }
  void tickAll();
  void untickAll();
  void tick(bool on);
  bool backUp();  ///< false when it failed and the user stops there
  void XoadienNienChe();
  void fixBirthDates();
  void NhanBiaGiang();
  void showLastRun();

  static const ToolOf<udeCapNhat> kTools[];
  static const ToolOf<udeCapNhat> kAdminTools[];

  TreeChoice choice_;  ///< whose classes are listed; follows the main window's tree
  grid::Grid* grid_;
  QButtonGroup* lists_;
  ui::ComboList* plans_;
  QCheckBox* withFinished_;
  QCheckBox* withSetAside_;
  QLabel* scope_;
  QLabel* lastRun_;
  QDateTime onlineReadAt_;  ///< when the online list in the grid was read; invalid for other lists
};
