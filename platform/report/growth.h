#pragma once
#include "report/control.h"

namespace report {

/// Gives a section's growing texts the height that they need, moves down what stands below them, and makes
/// the section and its full-height controls as high as that comes out. The designed places and heights come
/// back at the end, so that the next record starts from them.
class Growth {
 public:
  explicit Growth(Section& section);
  ~Growth();
  Growth(const Growth&) = delete;

 private:
  struct Designed {
    Control* control;
    int top, height;
  };
  void set(Control& control, int top, int height);
  int growHeld(const QString& frame);

  Section& section_;
  const int height_;
  std::vector<Designed> designed_;
};

/// The height that a text needs at the width of its place; nothing for a blank one.
int neededHeight(const Control& control);

/// The distance that a text keeps from the sides of its place, for lines to run along them.
int textMargin(const Control& control);

}  // namespace report
