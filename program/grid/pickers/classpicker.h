#pragma once
#include <QDialog>

#include "grid/grid.h"
#include "program/catalog/classdiagram.h"

/// "Sơ đồ ngành - lớp": ticks classes in the diagram of the school, for a common exam.
class udeKH_NganhLop : public QDialog {
  Q_OBJECT
 public:
  explicit udeKH_NganhLop(const QList<catalog::DiagramRow>& rows);

  QStringList ChonLop() const;  ///< codes of the ticked classes
  void tick(const QStringList& classes);
  grid::Grid& diagram() { return *grid_; }

 private:
  void spreadTick(int row);
  void tickHeadings();
  bool isClass(int row) const;
  int lastUnder(int row) const;
  grid::Grid* grid_;
};
