#pragma once
#include <QAbstractScrollArea>
#include <QSet>
#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "grid/column.h"
#include "grid/rowkinds.h"
#include "widgets/combolist.h"

namespace grid {

/// The spreadsheet-like list that every window shows its rows in.
///
/// Rows and columns count from 1, as the row numbers on the screen do; 0 means "none". A column can be named
/// by number or by key. A cell has a text to show and may have a code and a number behind it. What a program
/// writes is never a user's edit: only typing, pasting and clearing send the edit signals.
///
/// Users work in it as in a spreadsheet: typing replaces, F2 changes, F4 opens the list or calendar, Enter
/// and Tab go on. Ctrl+Z takes back what one action changed, with all that the window filled in beside it.
///
/// People type down a column from paper. They are stopped at the first line that doesn't follow on the one
/// before as it did when they had the list before their eyes. Nobody else is.
class Grid : public QAbstractScrollArea {
  Q_OBJECT
 public:
  explicit Grid(QWidget* parent = nullptr);
  ~Grid() override;

  /// A column named by number or by key; an unknown key is 0, which every reader answers with "nothing" and
  /// every writer ignores, since layouts and options may leave a column out.
  class Col {
   public:
    Col(int number) : number_(number) {}
    Col(const char* key) : key_(QString::fromUtf8(key)) {}
    Col(const QString& key) : key_(key) {}

   private:
    friend class Grid;
    int number_ = 0;
    QString key_;
  };

  // --- Columns ------------------------------------------------------------------------------------------
  void setColumns(std::span<const Column> columns);  ///< also clears all rows
  int addColumn(const Column& column);
  void insertColumn(int before, const Column& column);
  void removeColumn(Col column);
  int columnCount() const;
  int column(const QString& key) const;  ///< number of the column with this key in any letter case, or 0
  const Column& columnAt(Col column) const;
  void changeColumn(Col column, const std::function<void(Column&)>& change);
  void setColumnVisible(Col column, bool visible);
  /// On the screen, as the user does by dragging; 0 is behind the last.
  void moveColumn(Col column, Col before);
  /// Numbers of all columns as they stand on the screen, hidden ones in their places.
  QList<int> columnOrder() const;
  /// These take, in this order, the places that they have among the others.
  void setColumnOrder(const QList<int>& columns);
  void fitColumn(Col column);  ///< as wide as its widest text
  /// Columns with these keys are never narrower than their texts, even if the list must scroll: a name that
  /// is cut reads as another one. Only the user's own widths may cut them.
  void showWhole(const QStringList& keys);
  int shownWidth(Col column) const;  ///< with what its texts were given
  /// Wider where a wrapped text of the cell has a word that would be cut.
  void fitWords(int row, Col column);
  /// Rows and columns that stay in place while the rest scrolls: up to this column, wherever the user puts
  /// it.
  void setFrozen(int rows, int lastColumn);
  /// All measures are pixels at the standard font and grow with the user's. 0 makes the header as high as its
  /// captions.
  void setHeaderHeight(int pixels);
  int headerHeight() const;
  void setHeaderColour(const QColor& colour);
  void setVerticalLines(bool drawn);  ///< between the columns; kept in the layout file
  bool hasVerticalLines() const;
  /// Where a column stands on the screen after the user moved columns, from 1; 0 while hidden.
  int visualColumn(Col column) const;

  // --- Rows ---------------------------------------------------------------------------------------------
  int rowCount() const;
  void setRowCount(int rows);
  int addRow(const QString& key = {}, qint64 id = 0);
  void insertRow(int before, const QString& key = {}, qint64 id = 0);
  void removeRow(int row);
  void swapRows(int a, int b);  ///< with everything that belongs to them
  void clear();                 ///< all rows; the columns stay

  QString rowKey(int row) const;
  void setRowKey(int row, const QString& key);
  int findRow(const QString& key, int from = 1) const;  ///< first row with this key, or 0
  qint64 rowId(int row) const;                          ///< the data row's own number, such as its ID
  void setRowId(int row, qint64 id);
  int rowLevel(int row) const;
  void setRowLevel(int row, int level);
  /// A line set aside takes no typing, pasted rows pass over it, and sorting leaves it in its place. One that
  /// goes with the row above isn't copied among others, so that what is copied can be pasted back.
  void setRowAside(int row, Aside aside);
  bool isRowAside(int row) const;
  /// A heading or sum: only cells that are opened by themselves take typing, and Enter passes over the
  /// others. The open ones stand for the rows below, to which the window gives what they take: Enter and Tab
  /// lead from them to the next heading of that level, and from other rows past them. What is given to
  /// several rows at once leaves them out.
  void setRowLocked(int row);
  bool isRowLocked(int row) const;
  bool isRowVisible(int row) const;  ///< neither hidden nor below a folded heading
  void setRowVisible(int row, bool visible);
  bool isRowHidden(int row) const;         ///< by a filter or the window; one below a folded heading isn't
  void setRowHeight(int row, int pixels);  ///< 0 is the height of its lines
  int rowHeight(int row) const;
  void fitRow(int row);  ///< as high as its longest wrapped text; merged rows share what their cell needs
  void setRowColours(int row, QColor back, QColor fore = {});
  void setRowFont(int row, const QFont& font);
  /// Set by every user edit of the row, cleared by the owner after saving.
  bool isRowChanged(int row) const;
  void setRowChanged(int row, bool changed);
  /// What a cell showed before the user typed or chose something there; nothing where he hasn't since the row
  /// was read or saved.
  std::optional<QString> textBefore(int row, Col column) const;
  quint64 actionAt(int row, Col column) const;  ///< in which he did so last; later ones have larger numbers
  /// Where he has typed or chosen what stood there already. That is an entry, too: a colleague may have
  /// stored something else by now. A tick that was set and taken back is none.
  QList<int> retypedColumns(int row) const;
  /// What was changed until now is stored: Ctrl+Z doesn't take it back any more.
  void forgetChanges();
  void setFolded(int row, bool folded);  ///< hides or shows the rows of lower levels below a heading row
  bool isFolded(int row) const;
  /// Adds up a column over the rows of one level and writes each sum other than 0 into the heading row above
  /// them. A deeper outline is summed from its lowest level up.
  void sumIntoHeadings(Col column, int level);

  // --- Cells --------------------------------------------------------------------------------------------
  QString text(int row, Col column) const;
  void setText(int row, Col column, const QString& text);
  QString shownText(int row, Col column) const;  ///< as painted: numbers in the column's format
  QString code(int row, Col column) const;       ///< the code behind a shown name
  void setCode(int row, Col column, const QString& code);
  /// Of the list item that the cell shows. Some lists know theirs by number.
  QString itemCode(int row, Col column) const;
  double number(int row, Col column) const;  ///< the number behind the cell; else its text read as one
  /// In a `Cell::Number` column the number is what the cell shows; elsewhere it stays behind the text.
  void setNumber(int row, Col column, double number);
  void setCell(int row, Col column, const QString& text, const QString& code);
  /// Whether the cell holds this already, in whatever form it is written.
  bool hasValue(int row, Col column, const QString& text) const;
  bool isChecked(int row, Col column) const { return text(row, column) == QLatin1String("1"); }
  void setChecked(int row, Col column, bool on) {
    setText(row, column, on ? QStringLiteral("1") : QStringLiteral("0"));
  }
  QString note(int row, Col column) const;  ///< shown as a corner mark and a tooltip
  void setNote(int row, Col column, const QString& note);
  void setSecondLine(int row, Col column, const QString& text);
  QString secondLine(int row, Col column) const;
  void setCellColours(int row, Col column, QColor back, QColor fore = {});
  /// As shown: the cell's own, else the row's, else the column's.
  QColor cellBack(int row, Col column) const;
  QColor cellFore(int row, Col column) const;
  /// Fills a share of the cell, 0 to 1 from its left edge, behind the text: how far something has got.
  void setCellBar(int row, Col column, double share, QColor colour);
  void setCellFont(int row, Col column, const QFont& font);
  QFont cellFont(int row, Col column) const;
  void setCellAlign(int row, Col column, Align align);
  Align cellAlign(int row, Col column) const;            ///< as shown, so never `Default`
  void setCellLocked(int row, Col column, bool locked);  ///< whatever the column says
  bool isCellLocked(int row, Col column) const;          ///< by itself or with its column
  /// One cell over several rows and columns; it shows what its top left cell holds.
  void merge(int row, Col column, int rows, int columns);
  /// Columns x rows; (1, 1) for a plain cell, (0, 0) for a covered one.
  QSize spanAt(int row, Col column) const;
  void setBorder(int row, Col column, Qt::Edges edges, Border border);
  Border border(int row, Col column, Qt::Edge edge) const;

  // --- Current cell and selection -----------------------------------------------------------------------
  int currentRow() const;
  int currentColumn() const;
  /// A hidden row is never the current one: a shown one beside it is, or none.
  void setCurrentCell(int row, Col column);
  bool isLedOn() const;  ///< Enter or a typed value brought the user to the current cell
  /// Its left and right column are those at the edges on the screen, also where the user moved columns.
  struct Range {
    int top = 0, left = 0, bottom = 0, right = 0;
    bool isEmpty() const { return top == 0; }
  };
  Range selection() const;  ///< the current cell when nothing more is selected
  void select(const Range& range);
  /// The visible rows of the selection, or those that were picked one by one with Ctrl and the mouse.
  QList<int> selectedRows() const;
  bool isRowSelected(int row) const;
  void setRowSelected(int row, bool selected);  ///< picks a row beside the others
  QRect cellRect(int row, Col column) const;    ///< in the viewport; empty for an unknown or hidden cell
  QRect headerRect(Col column) const;           ///< of the column's caption

  // --- Editing ------------------------------------------------------------------------------------------
  void setEditable(bool editable);  ///< rights bit 2
  bool isEditable() const;
  void setCopyAllowed(bool allowed);  ///< rights bit 8
  /// Items of a `Cell::List` column. With a function the list is asked for at each opening.
  void setListItems(Col column, ui::ComboItems items);
  void setListItems(Col column, std::function<ui::ComboItems(int row)> items);
  void setListCaptions(Col column, const QStringList& captions);  ///< over the columns of its open list
  /// Lays a control of the window's own over a cell, gives it the focus, and takes it away with the focus,
  /// with Esc and with scrolling. The window writes the cell itself.
  void placeEditor(int row, Col column, QWidget* editor);
  void closeEditor();
  bool isCellOpen() const;  ///< to be typed or chosen, wherever the keyboard is
  /// Takes what the user is typing, before a tool works with the rows. False where it was refused: the text
  /// waits in its cell until he mends it.
  bool takeTyped();
  /// Says beside the cell why it doesn't take what the user gives it there. It is for what he sets off by
  /// that, from `editing` to `changesFinished`. The old value comes back, unless the window then shows what
  /// it finds stored. A typed text stays open. Without a reason the user himself has decided for the old
  /// value.
  ///
  /// False when nobody gives a cell anything, or a modal window lies over it: then a box has to tell.
  static bool refuse(const QString& why);
  /// The same for what he should know about a value that is taken.
  static bool remark(const QString& word);
  /// What typing would do: checks, signals, then the change. False when it was refused.
  bool editCell(int row, Col column, const QString& text);
  bool chooseItem(int row, Col column, const ui::ComboItem& item);
  struct Edit {
    int row;
    Col column;
    QString text;
    QString code = {};     ///< of a copied item, which may have namesakes
    bool retyped = false;  ///< counts though the cell shows it already
  };
  /// The same for many cells as one action: one `changesFinished`, taken back by one Ctrl+Z. The number of
  /// cells that took their text; `refused` gets the places of the others in the list.
  int editCells(const QList<Edit>& edits, QList<qsizetype>* refused = nullptr);

  // --- Services over all rows ---------------------------------------------------------------------------
  void numberRows();  ///< counts the visible rows in the `Cell::RowNumber` column
  struct SortKey {
    Col column;
    bool descending = false;
  };
  using TextOrder = std::function<QString(const QString&)>;
  /// Stable; frozen rows stay, and rows without a text in the first key stand last. `order` gives the text to
  /// compare (Vietnamese names).
  void sort(const QList<SortKey>& keys, const TextOrder& order = {});
  /// Numbers of the rows in the order that is to be kept: as the window has put them, whatever they are
  /// sorted by to look at them. Once some of them are moved, all count as they stand.
  QList<int> rowsInOrder() const;
  void copySelection() const;  ///< to the clipboard as spreadsheets take it
  void paste();                ///< from the current cell on, through the same checks as typing
  /// Tells the keys of those rows that a list on paper or in a file may lack, from which somebody pastes into
  /// the columns with these keys. Without names beside it such a column would give every row below one of
  /// them its neighbour's value, so it goes in only where that can't be.
  void setLeftOut(std::function<QSet<QString>(const QStringList& columns)> leftOut);

  // --- Layout -------------------------------------------------------------------------------------------
  QString layoutName() const;  ///< names the layout file "<name>.bml" and the report template "<name>.brt"
  void setLayoutName(const QString& name);
  /// Order, widths, visibility and lines. Throws std::runtime_error.
  void saveLayout(const QString& path) const;
  /// Columns missing in the file keep their place. False, with everything left as it was, when the file is
  /// damaged.
  bool loadLayout(const QString& path);
  QString title() const;  ///< a line over the column captions; empty takes no room
  void setTitle(const QString& title);
  QString printInfo() const;  ///< handed on to the report that prints this grid
  void setPrintInfo(const QString& info);

  /// Runs what may fill lists anew though nobody went elsewhere, such as a save. Each then stands as its user
  /// had it: in the same order, with the same rows hidden, selected and current. Rows are known by their
  /// keys, else by their ids. What the user does in a grid runs like this by itself.
  ///
  /// Nobody takes the place of a chosen row that is removed, hidden or missing by then: others who were
  /// selected stay so, or there is no current row, and typing says so. Without this the next row becomes the
  /// current one, as is right where the user himself deletes or filters.
  static void keepPlaces(const std::function<void()>& work);
  /// The same for what reads anew what stands there. Where that fails, the lists stay as they were.
  static void readAnew(const std::function<void()>& read);
  /// The same for what reads a list as if it were opened: in its own order, without a filter, and with nobody
  /// chosen but who was. Where none of its rows is left it is another list, and stands as its window put it.
  static void keepChosen(const std::function<void()>& work);

  /// While it lives nothing is drawn and no signal is sent: for filling many rows, and for hiding them. At
  /// its end the current cell leaves a row that was hidden, of which the window hears then, once.
  class Loading {
   public:
    explicit Loading(Grid& grid);
    ~Loading() noexcept(false);  ///< a window may fail to read what goes with the new current row
    Loading(const Loading&) = delete;

   private:
    Grid& grid_;
  };

 signals:
  /// Before an editor opens; set `allow` to false to keep the cell as it is, or place an editor of your own.
  /// Pasting, clearing and ticking ask, too, and pasting also for rows that get nothing; `placeEditor` does
  /// nothing then.
  void editing(int row, int column, bool& allow);
  /// Before a typed or pasted text is taken; it can be replaced or refused (`refuse` tells why).
  void changing(int row, int column, QString& text, bool& accept);
  void changed(int row, int column);
  /// After all changes of one action, such as a pasted range: the place to save them in one transaction. Also
  /// after an action was taken back, without `changed` before it, so that sums follow.
  void changesFinished();
  void currentChanged(int row, int column);
  void activated(int row, int column);  ///< double click, or Enter on a locked cell
  void headerClicked(int column);
  void columnResized(int column);
  void buttonClicked(int row, int column);
  void menuRequested(int row, int column, QPoint globalPos);  ///< row 0 over the header
  void deletePressed();
  void undoPressed();  ///< Ctrl+Z, when there is nothing that the grid itself could take back

 public:
  QSize sizeHint() const override;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

 protected:
  bool event(QEvent* event) override;
  bool viewportEvent(QEvent* event) override;
  bool eventFilter(QObject* object, QEvent* event) override;
  bool focusNextPrevChild(bool next) override;
  void changeEvent(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void timerEvent(QTimerEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;

 private:
  struct Private;
  std::unique_ptr<Private> d;
  friend struct Private;
};

}  // namespace grid
