#pragma once
#include <QHash>
#include <functional>
#include <ranges>
#include <span>

#include "grid/rows.h"
#include "widgets/comboitem.h"

namespace grid {

/// A column with what the grid keeps about it.
struct ColumnData : Column {
  explicit ColumnData(const Column& column = {}) : Column(column) {}

  size_t keyHash = 0;  ///< of the key without letter case
  bool sized = false;  ///< by the user or a stored layout; free room doesn't widen it
  int place = 0;       ///< where the user sees it after moving columns, from 1, hidden columns counted
  ui::ComboItems items;
  std::function<ui::ComboItems(int row)> askItems;
  QStringList listCaptions;

  /// Namesakes have the same text in a list.
  bool offersItems() const {
    return kind == Cell::List || (kind == Cell::Button && (askItems || !items.isEmpty()));
  }
  ui::ComboItems itemsFor(int row) const { return askItems ? askItems(row) : items; }
};

struct CellAt {
  int row = 0, column = 0;
  bool operator==(const CellAt&) const = default;
};

/// The columns and rows of a grid, and how they belong together: in which order they stand, which rows lie
/// below a heading, which cells are merged or locked. Rows, columns and their places on the screen count from
/// 1; 0 means "none", and who reads a row or column that isn't there finds an empty one.
class Table {
 public:
  bool editable = true;  ///< by the user, whatever its cells say

  // --- Columns ------------------------------------------------------------------------------------------
  int columnCount() const { return int(columns_.size()); }
  const ColumnData& column(int number) const {
    return number >= 1 && number <= columnCount() ? columns_[number - 1] : kNoColumn;
  }
  int findColumn(const QString& key) const;                    ///< in any letter case
  int findColumn(Cell kind) const;                             ///< the first
  int findColumn(const ColumnData& before, int number) const;  ///< that has come in its place
  void setColumns(std::span<const Column> columns);
  void insertColumn(int before, const Column& column);
  void removeColumn(int number);
  void changeColumn(int number, const std::function<void(ColumnData&)>& change);

  int columnAt(int place) const { return order_[place - 1]; }
  const std::vector<int>& order() const { return order_; }  ///< the column at each place
  void moveColumn(int number, int before);                  ///< 0 is behind the last
  void setOrder(const QList<int>& columns);  ///< these take the places that they have among the others
  bool isShownPlace(int place) const { return !columns_[order_[place - 1] - 1].hidden; }
  int nextPlace(int place, int step) const;  ///< the next shown one, or 0

  // --- Rows ---------------------------------------------------------------------------------------------
  // What a row holds is written there; its key, its level and whether it is folded are set here.
  int rowCount() const { return int(rows_.size()); }
  bool isRow(int number) const { return number >= 1 && number <= rowCount(); }
  const Row& row(int number) const { return isRow(number) ? *rows_[number - 1] : kNoRow; }
  Row* writable(int number) { return isRow(number) ? rows_[number - 1].get() : nullptr; }
  auto rows() {
    return rows_ | std::views::transform([](auto& row) -> Row& { return *row; });
  }
  auto rows() const {
    return rows_ | std::views::transform([](auto& row) -> const Row& { return *row; });
  }
  int numberOf(const Row* row) const;  ///< behind the last when it has gone
  void addRow(const QString& key = {}, qint64 id = 0);
  void insertRow(int before, const QString& key, qint64 id);
  void removeRow(int number);
  void swapRows(int a, int b);
  /// With the columns as they are now. Those stay here, too, and whether it may be edited.
  Table takeRows();
  int findRow(const QString& key, int from) const;
  void setKey(int row, const QString& key);
  void keysChanged();  ///< after rows were put back as they were

  /// Each group of an outline by itself: every row takes those below it along. The first `frozen` ones stay.
  void reorder(int frozen, const std::function<bool(int row, int other)>& before);
  QList<int> rowsInOrder() const;  ///< as they stood before that
  bool isReordered() const { return reordered_; }
  void numberRows();  ///< counts those that aren't hidden in the `Cell::RowNumber` column

  // --- Outline ------------------------------------------------------------------------------------------
  bool hasOutline() const { return levelled_ > 0; }
  bool isHeading(int row) const { return row < rowCount() && rows_[row]->level > rows_[row - 1]->level; }
  bool isOpenHeading(int row, int column) const;  ///< the window gives its value to the rows below
  void setLevel(int row, int level);
  void setFolded(int row, bool folded);
  int outlinePlace() const;  ///< of the column that shows the fold marks
  /// Neither hidden nor below a folded heading. Inline, as each row is asked whenever they are arranged.
  bool isShown(const Row& row) const {
    if (foldsStale_) updateFolds();
    return !row.hidden && !row.underFold;
  }
  bool isShown(int row) const { return isRow(row) && isShown(*rows_[row - 1]); }
  int nextRow(int row, int step) const;  ///< the next shown one, or 0
  int hiddenLines() const;

  // --- Cells --------------------------------------------------------------------------------------------
  bool isCell(int row, int column) const { return isRow(row) && column >= 1 && column <= columnCount(); }
  bool isCellLocked(int row, int column) const;  ///< by itself, its row or its column
  bool isLocked(int row, int column) const;      ///< for the user
  bool isEmpty(int row) const;                   ///< of what he can type there
  QString shownText(int row, int column) const;  ///< numbers in the column's format
  Qt::Alignment alignment(int row, int column) const;
  const QFont* font(int row, int column) const;  ///< the cell's own or the row's; nothing for that of all
  /// The cell's own colour, else the row's, else the column's.
  std::optional<QColor> colour(int row, int column, std::optional<QRgb> Look::*part,
                               QColor Column::*ofColumn) const;

  // --- Merged cells (merging.cpp) -----------------------------------------------------------------------
  void merge(int row, int column, int rows, int columns);
  const Span* spanAt(int row, int place) const;  ///< nothing for a plain cell
  CellAt anchorOf(CellAt cell) const;            ///< the cell that holds the text shown there

 private:
  static const ColumnData kNoColumn;
  static const Row kNoRow;
  void indexColumns();
  void rowsMoved();  ///< put in, taken out or reordered
  void updateFolds() const;
  void setSpan(int top, int rows, const Span& shape);
  void stretchSpans(int newRow);
  void shrinkSpans(int goingRow);
  void dropTornSpans();

  std::vector<ColumnData> columns_;
  std::vector<int> order_;
  std::vector<std::unique_ptr<Row>> rows_;
  mutable QHash<QString, int> keys_;  ///< first row with each key among the first `indexed_` rows
  mutable int indexed_ = 0;
  int levelled_ = 0;  ///< rows with a level other than 0; none in a plain list
  int folded_ = 0;
  mutable bool foldsStale_ = false;  ///< until they are worked out
  bool anyTallSpan_ = false;         ///< a merged cell over several rows exists or existed
  bool reordered_ = false;           ///< the rows know their places of before
};

}  // namespace grid
