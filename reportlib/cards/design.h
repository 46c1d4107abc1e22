#pragma once
#include "report/report.h"

// How a card looks: a table of boxes. `CardSheet` (cardsheet.h) prints any of them.
namespace cards {

using enum report::Kind;

enum Style : quint8 {
  Plain = 0,
  Bold = 1,
  Italic = 2,
  Centred = 4,
  Top = 8,  ///< texts stand in the middle of their box's height otherwise
  Bottom = 16,
  OneLine = 32,
  Boxed = 64,
  Unstretched = 128,  ///< of a picture
};

/// A text of more than `letters` is set in `size`. Whatever is still too long for its box is set smaller yet.
struct SizeStep {
  int letters;
  double size;
};

inline constexpr char kTimes[] = "Times New Roman", kArial[] = "Arial";

struct Look {
  double size = 9;
  int style = Plain;
  QColor colour = Qt::black;
  const char* face = kTimes;
  std::vector<SizeStep> steps;  ///< from the shortest text up
  QColor back;
  int highest = 0;  ///< height that the place may reach when its text needs more lines; 0: it keeps its own
};

inline Look filled(const QColor& back) { return {.back = back}; }
inline Look heading(double size, const QColor& colour, int style = Plain) {
  return {size, Bold | Centred | OneLine | style, colour, kArial};
}
/// A school's name, which may be long.
inline Look inLines(Look look, int highest) {
  look.highest = highest;
  return look;
}
inline Look nameLook(double size, std::vector<SizeStep> steps = {}, int style = Centred) {
  return {.size = size, .style = Bold | style, .steps = std::move(steps)};
}

/// In twips from the corner of a row of cards.
struct Place {
  int left = 0, top = 0, width = 0, height = 0;
  /// Of the right card's box, where that isn't the left one's moved by `Design::step`.
  int rightLeft = 0, rightWidth = 0, rightTop = 0, rightHeight = 0;
};

struct Box {
  report::Kind kind;
  /// "{name}" stands for a text of `Content`; a box with a tag that has none stays empty, words and all. Of a
  /// picture, its name there.
  QString text;
  Look look;
  /// One for all variants of a design, or one for each, empty where a variant has no such box.
  std::vector<Place> places;
};

struct Design {
  report::PageSetup page;
  int rowHeight = 0;
  int step = 0;  ///< from one card of a row to the next
  int variant = 0;
  int cardsInRow = 2;
  bool fillsRow = true;  ///< with cards of nobody
  /// The sheet is the other side of one with the same page and frames: each card lies behind its front when
  /// that is turned over from left to right.
  bool isBack = false;
  int bodyTop = 0;  ///< what begins here or lower makes way for a head of more lines; 0: the head has room
  std::vector<Box> boxes;  ///< the frame first; later ones lie over earlier ones

  const Place& placeOf(const Box& box) const {
    return box.places.at(box.places.size() == 1 ? 0 : size_t(variant));
  }
  int foot() const { return placeOf(boxes.front()).top + placeOf(boxes.front()).height; }
};

}  // namespace cards
