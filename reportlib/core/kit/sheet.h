#pragma once
#include <deque>
#include <functional>

#include "report/control.h"

// The page kit, for papers that are written from top to bottom about one student: transcripts, record sheets,
// certificates.
//
//     studentpaper.h  walks a list of students and gives each a fresh sheet
//     sheet.h         the sheet, of as many pages as it needs
//     blocks.h        heading, particulars, summary lines, signatures
//     tables.h        tables in one column, in two halves, or side by side
//     marktexts.h     marks as they are printed
//
// reportlib/transcripts/transcript.cpp puts a whole paper together from them.

namespace kit {

inline const QString kSignHere = QStringLiteral("(Ký và ghi rõ họ tên)");

/// Controls that stay together on one page, placed from its own top. Its height is what `Sheet::add`
/// reserves.
struct Block : report::Section {
  Block() : Section(report::SectionKind::Detail, 0) {}
};

/// Moves what a block holds into another, with its corner at a place; that one gets as high as it must.
void place(Block& into, Block block, int left, int top);

/// One paper while it is written. Places count from the corner of the page's margins.
class Sheet {
 public:
  /// `height`: of a page between its margins.
  explicit Sheet(int height);

  int top = 0;                         ///< where the next thing goes
  std::function<Block()> runningHead;  ///< what each further page begins with

  /// The page that is being written, for controls with places of their own. They don't move `top`.
  report::Section& page() { return pages_.back(); }
  int height() const { return height_; }
  int room() const { return height_ - top; }
  void turn();       ///< to a new page
  void goOn();       ///< the same, because this one is full
  void nextPaper();  ///< the same, for what isn't to stand on the back of this one: somebody else's letter
  /// At `top`, or on a new page when the rest of this one is too small for it.
  void add(Block block);
  /// When the paper has several pages, each tells at its foot whose it is: "`owner`; Trang:1/2". To be called
  /// last.
  void numberPages(const QString& owner, int width);
  /// A line at the foot of every page, by its number; `look` tells width, font and alignment. To be called
  /// last.
  void addFeet(const std::function<QString(int number)>& line, report::Control look);

  std::deque<Block> takePages() { return std::move(pages_); }

 private:
  const int height_;
  std::deque<Block> pages_;
};

/// Gives a text the room that it needs, so that nothing is cut: one that is a little too long for one line is
/// set smaller, a longer one takes more lines. Its height only grows, and is returned.
int makeRoom(report::Control& text);

}  // namespace kit
