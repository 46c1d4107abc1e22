#pragma once
#include "report/control.h"

// Texts of a paper that stand one below the other.

/// A text may begin with marks in brackets for its letters: "[B]Danh sách", "[14,BC]DANH SÁCH". B bold, I
/// italic, U underlined, E not bold, C centred, R right, L left, and before a comma the size. Other brackets
/// are text.
void ApplyFontSpec(const QString& text, report::Control& control);

/// Sets lines into a section, each as wide as the column unless it says otherwise and as high as its text
/// needs.
class Lines {
 public:
  Lines(report::Section& section, int left, int width, int top = 0)
      : top(top), section_(section), left_(left), width_(width) {}

  /// `line` tells font and alignment, and its marks are obeyed.
  report::Control& add(report::Control line, const QString& text, int gap = 0);
  /// "|" and line ends separate the lines; an empty text adds none.
  void addAll(const report::Control& line, const QString& text, int gap = 0);

  int top;  ///< where the next line goes

 private:
  report::Section& section_;
  const int left_, width_;
};

/// The first line of a title without marks, as windows and files are named after it.
QString firstLine(const QString& text);

/// A text whose lines are separated by "|", as one text of several lines.
QString onLines(QString text);

/// The text with a line end wherever it would be broken at this width, so that it keeps its distance from the
/// lines of its cell even where it would just fit without. A text with a longer word stays as it is: its cell
/// sets it smaller.
QString brokenLines(const QString& text, const report::Font& font, int width);
