#pragma once
#include <QDialog>

#include "grid/grid.h"
#include "rules/catalog/classdiagram.h"

/// "Sơ đồ ngành - lớp": ticks classes in the diagram of the school. With student numbers for those who plan
/// teaching hours, without them for common exams.
class udeKH_NganhLop : public QDialog {
  Q_OBJECT
 public:
  enum class Numbers : bool { Hidden, Shown };
  explicit udeKH_NganhLop(const QList<catalog::DiagramRow>& rows, Numbers numbers = Numbers::Hidden);

  struct Choice {
    QStringList codes, names;
    int students = 0;
  };
  Choice ChonLop() const;
  void tick(const QStringList& classes);
  grid::Grid& diagram() { return *grid_; }

 private:
  void spreadTick(int row);
  bool isClass(int row) const;
  grid::Grid* grid_;
};
