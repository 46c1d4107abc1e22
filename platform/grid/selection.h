#pragma once
#include "grid/table.h"

namespace grid {

/// Where the user is, and how he came there.
struct Cursor {
  struct Block {
    int top = 0, bottom = 0, firstPlace = 0, lastPlace = 0;
  };

  CellAt current, corner;  ///< the selected range lies between them
  /// Corners of the selected range, while Enter and Tab lead through it.
  std::optional<std::pair<CellAt, CellAt>> typedInto;
  std::optional<CellAt> lost;  ///< nobody is chosen, since his row has left the list: it stood below this one
  int sureRow = 0;             ///< the last in which he has typed, or which he has looked for
  /// Where the row's first value was typed, if Tab led on from there: Enter returns there, also in the
  /// following rows.
  int tabColumn = 0;
  bool filled = false;  ///< the current cell has got a value since the cursor came
  bool ledOn = false;   ///< Enter or a typed value brought the cursor here

  std::pair<CellAt, CellAt> corners() const { return typedInto.value_or(std::pair(current, corner)); }
  std::vector<int*> rowNumbers();
  std::vector<int*> columnNumbers();
};

/// The current cell, the cells and rows selected with it, and where keys lead from there. Only shown rows and
/// columns count. Whoever moves it tells the window.
class Selection : public Cursor {
 public:
  explicit Selection(Table& table) : table_(table) {}

  // --- What is selected ---------------------------------------------------------------------------------
  Block block() const;
  bool isSeveral() const { return typedInto || current != corner; }
  bool isWholeRows() const;                   ///< begun at a row number
  bool opensList(int row, int column) const;  ///< or a calendar, from the current cell
  bool isSelected(int row) const;
  QList<int> rows() const;
  QList<int> rowsOf(const Block& block) const;  ///< without those that came between the selected ones
  QList<int> columnsOf(const Block& block) const;
  /// Rows picked one by one stand in place of the range.
  bool isPicked() const { return picked_ > 0; }
  void pick(int row, bool selected);
  void pickBeside(int row, bool selected);  ///< what was selected as a range stays so, now row by row
  void dropPicked();
  void countPicked();  ///< after other rows have come

  // --- Moving -------------------------------------------------------------------------------------------
  bool moveTo(CellAt cell, bool extend = false);  ///< true where another one is the current cell
  /// The cell itself, or one beside it where its row or column isn't shown; none in a list without any.
  CellAt shownBeside(CellAt cell) const;
  /// Rows are selected, not places: when others go, these stay selected, and nobody joins them. True where
  /// another row is the current one.
  bool keep(const QList<int>& rows);
  /// As many of the others as that takes: the first, the next one from the current row on, and the last. Who
  /// takes out thousands of rows would wait for all.
  QList<int> selectedBeside(int row) const;
  bool follow(int from, int steps);  ///< stays with its rows; true where the current one has another number
  void stayInside();  ///< when the last rows or columns have gone; the current cell has to be moved

  // --- Where keys lead ----------------------------------------------------------------------------------
  bool leadsOn = false;  ///< a key leads to the line that comes next on paper, too
  CellAt first() const;
  CellAt besideLost(int step) const;  ///< on paper the next one, or the one before; 0: whoever is near
  CellAt stepped(int rowSteps, int placeSteps, bool extend) const;
  /// Who types and goes back for a slip wants what he has typed, and not the heading between. 0 where only
  /// headings are left.
  int stepsPastHeadings(int step) const;
  int nextLine(int column, int step) const;  ///< row of the next one that a paper has, too, or 0
  int lineStart() const { return tabColumn || !filled ? tabColumn : current.column; }
  CellAt tabbed(int step) const;  ///< none behind the last cell
  /// With several cells selected, from the last to the first. None where no cell takes the cursor.
  CellAt nextInside(bool alongRow, int step) const;

  // --- For those who type from paper (news.cpp) ---------------------------------------------------------
  // They are told once where a line doesn't follow any more on the one above, as others have come or gone.
  void markNews(const Table& before, const std::vector<const Row*>& now, bool isSame);
  void markBelow(int row);  ///< who has stood above this one is gone
  void keepSure();   ///< before others come or go: what does so above him is no news to who keeps his row
  bool meetsNews();  ///< he types in the current row
  bool pastesOverNews(int last);

 private:
  bool cameBetween(int row) const;  ///< the selected ones, and isn't selected itself
  bool isOtherKind(int row, int column) const;
  bool isPassedOver(int row, int column) const;
  int newsBelow(int row, int last) const;
  std::vector<Row*> newsSince(const Table& before, const QList<int>& lines,
                              const std::vector<const Row*>& now);

  Table& table_;
  int picked_ = 0;
};

}  // namespace grid
