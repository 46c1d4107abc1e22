#pragma once
#include "grid/axis.h"
#include "grid/table.h"

namespace grid {

/// Where the rows and columns of a table stand on the screen, and how much room their texts need. What
/// windows measure in pixels at the standard font grows with the user's.
class View {
 public:
  explicit View(const Table& table) : table_(table) {}

  // What the window asks for.
  QString title;                          ///< a line over the captions
  int headerHeight = 0;                   ///< 0: as high as the captions
  int frozenRows = 0, frozenColumns = 0;  ///< that stay in place while the rest scrolls
  QStringList wholeColumns;               ///< by their keys: never narrower than their texts
  QColor headerColour;
  bool verticalLines = true;

  void setFont(const QFont& font);
  int scaled(int pixels) const { return qRound(pixels * scale_); }
  int unscaled(int pixels) const { return qRound(pixels / scale_); }

  // --- Places -------------------------------------------------------------------------------------------
  Axis down, across;
  void outdate(bool columnsToo);  ///< until all is arranged anew
  bool hasStaleColumns() const { return columnsStale_; }
  bool arrange(QSize room);  ///< false where nothing was out of date
  CellAt cellAt(QPoint at) const;
  QRect cellRect(int row, int column) const;  ///< the whole merged cell where there is one
  QRect captionRect(int column) const;
  int columnEdgeAt(QPoint at) const;  ///< place whose right edge can be dragged here, or 0
  QRect buttonRect(const QRect& cell) const;
  QRect tickRect(const QRect& cell) const;
  QRect foldMark(int row, const QRect& cell) const;

  /// Neighbours with a caption of their own over them.
  struct Group {
    int first, last;  ///< places
    QString caption;
  };
  const std::vector<Group>& groups() const { return groups_; }
  int titleBottom() const { return titleBottom_; }
  int groupsBottom() const { return groupsBottom_; }

  // --- Room for texts -----------------------------------------------------------------------------------
  static constexpr int kTextPadding = 4;                 ///< beside a text, at the standard font
  const QFont& font(int row = 0, int column = 0) const;  ///< of a cell, or of all that have no other
  int lineHeight() const { return lineHeight_; }
  int plainRowHeight() const;
  int rowHeight(int row) const;
  int widthFor(int row, int column) const;
  int widthForAll(int column) const;  ///< its caption, too
  int heightFor(int row) const;       ///< where texts wrap
  bool isCut(int row, int column) const;
  bool isWholeCut() const;  ///< one of the whole columns has got a longer text

 private:
  bool isWhole(int column) const;
  int widthOfLongest(int column) const;
  void arrangeColumns(int room);
  void shareFreeRoom(std::vector<int>& widths, int room) const;
  void arrangeHeader();
  int heightOf(const Row& row) const;  ///< that is shown
  int heightFor(int row, int column) const;
  /// Left and right of a cell, or of the merged one that it is part of. Needs no arranged rows.
  std::pair<int, int> edgesOf(int row, int column) const;

  const Table& table_;
  QFont font_;
  double scale_ = 1;  ///< the user's font against the standard font
  int lineHeight_ = 0;
  bool rowsStale_ = true, columnsStale_ = true;
  std::vector<Group> groups_;
  int titleBottom_ = 0, groupsBottom_ = 0;
  mutable QFont measuredFont_;
  mutable int measuredHeight_ = 0;
};

}  // namespace grid
