#pragma once
#include "rules/marksheet/conductlocks.h"
#include "rules/marksheet/lockplan.h"
#include "windows/base/childwindow.h"

class QCheckBox;

/// "Kế hoạch nhập điểm": the locks of a plan's mark columns, assignment by assignment; or, in the same grid,
/// the locks of the classes' conduct and graduation marks.
class udeKeHoach_Diem : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeKeHoach_Diem(const TreeChoice& node);
  void choose(const TreeChoice& node) override;
  grid::Grid& grid() { return *grid_; }

 private:
  enum class Mode : quint8 { ByUnit, ByClass, Conduct };

  template <Mode mode>
  void open() {
    load(mode);
  }
  void load(Mode mode);
  void listUnits();
  void loadMarkLocks();
  QList<grid::Column> markColumns() const;
  void addAssignment(qsizetype index, int number);
  void showEntries(int row, const marksheet::Assignment& one);
  void loadConductLocks();
  int addHeading(int level, const QString& number, const QString& text);
  void spread(int row, int column);
  void tick(int row, int column, bool on);
  void tickSelected(bool on);
  void tickRows() { tickSelected(true); }
  void untickRows() { tickSelected(false); }
  void copyTick();
  void saveConduct();
  void saveAssignments();
  bool save() override;
  void saveAndShow();
  void help();

  static const ToolOf<udeKeHoach_Diem> kTools[];

  QString node_;
  Mode mode_ = Mode::ByClass;
  grades::Study study_ = grades::Study::First;  ///< that the rows were read for
  QList<marksheet::Assignment> assignments_;    ///< a row's id is its place here, from 1
  QList<marksheet::ClassLocks> classes_;        ///< likewise
  ui::ComboList *cboKH_, *cboMon_;
  QCheckBox *byTeacher_, *restudy_;
  grid::Grid* grid_;
};
