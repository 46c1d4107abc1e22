#pragma once
#include <QEvent>

#include "grid/grid.h"

namespace grid {

/// Where a line stands that is no record of its own, such as a sum or what goes with the record above it.
enum class Aside : quint8 { No, Last, WithRowAbove };

/// Sent to a grid to set such a line aside: it takes no typing, pasted rows pass over it, and sorting leaves
/// it in its place. One that goes with the row above isn't copied among others, so that what is copied can be
/// pasted back.
class SetAside : public QEvent {
 public:
  static constexpr Type kType = Type(User + 2);
  SetAside(int row, Aside aside) : QEvent(kType), row(row), aside(aside) {}
  const int row;
  const Aside aside;
};
void setRowAside(Grid& grid, int row, Aside aside);

}  // namespace grid
