#pragma once
#include "rules/plans/markcolumns.h"
#include "windows/base/childwindow.h"

class QCheckBox;

/// "Quản lý view web": which mark columns of each class and course unit the web portal shows.
class udeKeHoach_view : public ChildWindow {
  Q_OBJECT
 public:
  explicit udeKeHoach_view(const TreeChoice& node);
  void choose(const TreeChoice& node) override;
  grid::Grid& grid() { return *grid_; }

 private:
  /// A cell that can be ticked. The lines of a row's several teachers have the same ones.
  struct Tick {
    qint64 line = 0;  ///< the id of its grid row
    QString column;   ///< of the grid
    plans::Publication stored;
    bool ticked = false;
  };
  static const ToolOf<udeKeHoach_view> kTools[];
  template <bool byClass>
  void open();
  void offerUnits();
  void load();
  void showColumns(const QHash<qint64, QList<plans::MarkColumn>>& columns);
  QString keyOf(const QString& classCode, const QString& unit) const;
  int addTickingRow(int level, const QString& text);
  void spreadTick(int row, int column);
  void showTicks();
  void savePublished() { save(); }
  bool save() override;
  void help();

  ui::ComboList *plans_, *units_;
  QCheckBox* byTeacher_;
  grid::Grid* grid_;
  TreeChoice node_;
  bool byClass_ = false;
  QList<Tick> ticks_;
};
