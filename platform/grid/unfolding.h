#pragma once
#include <QEvent>

namespace grid {

/// Sent to a grid once a heading has been unfolded. An owner who filters it can leave the rows of a large
/// outline unmade until they are looked at; one row must stand in for them, or there is nothing to unfold.
class Unfolded : public QEvent {
 public:
  static constexpr Type kType = Type(User + 1);
  explicit Unfolded(int heading) : QEvent(kType), row(heading) {}
  const int row;
};

}  // namespace grid
