#pragma once
#include <QBasicTimer>
#include <QPointer>
#include <QScopedValueRollback>

#include "grid/answer.h"
#include "grid/grid.h"
#include "grid/history.h"
#include "grid/selection.h"
#include "grid/view.h"
#include "widgets/halt.h"
#include "widgets/soughttext.h"

namespace grid {

struct Pasted;

/// What makes a widget of the parts below, which know nothing of it: it asks and tells the window, follows
/// keys, mouse and scroll bars, and lays controls over cells. Rows, columns and places are numbers from 1; 0
/// means "none".
struct Grid::Private {
  explicit Private(Grid* grid);
  Grid* const q;

  Table table;
  View view{table};
  Selection selection{table};
  History history;

  // --- The whole grid (grid.cpp) ---
  QString layoutName, printInfo;
  int loading = 0;
  int failures = 0;  ///< exceptions under way when the loading began
  bool silent() const { return loading > 0; }
  int columnNumber(const Col& column) const;
  Row* rowToChange(int row);  ///< so that it can be taken back; nothing where there is no such row
  void forgetRow(int row);    ///< before it goes

  // --- Cells (cells.cpp) ---
  template <class Change>
  void changeCell(int row, const Col& column, Change change);
  void show(Row& row, int column, const QString& text);

  // --- What is seen (scrolling.cpp) ---
  bool arrangeAsked = false, repaintAsked = false;
  bool seen = false;               ///< painted once
  bool showsCurrentLater = false;  ///< asked for while loading
  void measureFont();
  void repaint();
  void askArrange(bool columnsToo);
  void arrange();  ///< brings the places and the scroll bars up to date
  void ensureVisible(CellAt cell);
  void showBegin();
  void setWidth(int column, int width);

  // --- The current cell (cursor.cpp) ---
  void moveTo(CellAt cell, bool extend = false);  ///< ends the word beside it, and tells the window
  void goTo(CellAt cell, bool extend = false);    ///< and scrolls there
  void tellCurrent();
  void followRows(int from, int steps);  ///< the selection stays with its rows
  void keepSelected(const QList<int>& rows);
  void leaveHidden();  ///< keys and tools act on the current cell, so it never stays where nobody sees it
  bool leavesByItself() const { return keepers > 0 && !left; }  ///< a row that goes now
  void lose(CellAt below);

  // --- Told to those who type from paper (cursor.cpp) ---
  void tellLost(ui::Halt::Told told);  ///< he who has typed in vain stays stopped
  void endList(int step);
  int endReached() const;  ///< 1 while the cursor waits behind the last row, -1 above the first
  bool waitAtEnd(const QKeyEvent& event);
  bool isForOthers(const QKeyEvent& event) const;
  bool stopsAtNews(const QEvent& event);
  bool holdsAtNews(int last);

  // --- Keyboard (keyboard.cpp) ---
  ui::SoughtText sought;  ///< in a list that takes no typing
  int soughtFrom = 0;     ///< row in which that began
  bool runCommand(const QKeyEvent* event);
  bool navigate(const QKeyEvent* event, bool mayExtend = true);
  void goOn(int column, int step);
  void enter(bool back);
  bool tab(bool back);                          ///< false behind the last cell
  bool goInSelection(bool alongRow, int step);  ///< false where no other cell is selected
  /// False where typing opens an editor. A text that is still being composed comes again, longer.
  bool typeBesideEditor(const QString& text, bool complete = true);
  void findTyped(const QString& text, bool complete);

  // --- Clipboard (clipboard.cpp) ---
  bool copyAllowed = true;
  std::function<QSet<QString>(const QStringList& columns)> leftOut;
  void takePasted(const Pasted& pasted);

  // --- Filled anew (refilling.cpp) ---
  /// How the user had the list.
  struct Places {
    Table table;
    Cursor cursor;
    bool emptied = false;  ///< the user has emptied his row, which goes by that
    ui::Halt::Told told;
    int scrolled = 0;
    bool isSame = true;  ///< the list isn't read as if it had just been opened
  };
  std::unique_ptr<Places> left;                  ///< while others come into the place of its rows
  inline static int keepers = 0;                 ///< works that leave who was chosen, one inside the other
  inline static int arrangers = 0;               ///< those of them that leave the whole lists as they stand
  inline static QList<QPointer<Grid>> refilled;  ///< what they have filled anew
  int refills = 0;
  void leaveRows();  ///< where others may come in their place
  std::vector<const Row*> arrangeAs(const Places& before);
  bool chooseAgain(const Places& before, const std::vector<const Row*>& now);
  void returnToPlaces();
  void giveBackRows();

  // --- Mouse (mouse.cpp) ---
  enum class Drag { None, Select, Resize, PressHeader, MoveColumn };
  Drag drag = Drag::None;
  int dragPlace = 0, dragWidth = 0, dropPlace = 0;
  QPoint dragAt;
  QBasicTimer dragScroll;
  bool pressInside(int row, int column, QPoint at);  ///< a mark, tick or button in the cell took the click
  void dragSelection(QPoint at);
  void pressHeader(const QMouseEvent* event);
  void dragHeader(QPoint at);
  void releaseHeader();
  void goToColumn(int column);

  // --- Editing (editing.cpp) ---
  bool manyAtOnce = false;  ///< a range is written: no editor opens
  /// What is typed or chosen by hand counts though the cell shows it already: something else may be stored by
  /// now.
  enum class Same : quint8 { IsNoEdit, Counts };
  struct Outcome {
    int taken = 0;
    QList<qsizetype> refused;     ///< their places among the edits
    std::optional<QString> word;  ///< of the first
  };
  bool mayEdit(int row, int column);  ///< asks the window, too
  Answer askToEdit(int row, int column);
  Refusal take(int row, int column, const QString& typed, const QString& code = {},
               Same same = Same::IsNoEdit);
  Refusal takeItem(int row, int column, const ui::ComboItem& item, Same same = Same::IsNoEdit);
  void write(int row, int column, const QString& text, const ui::ComboItem* item, Same same = Same::IsNoEdit);
  /// What the user does to cells by hand: what is refused is told beside the current one.
  Answer give(int row, int column, const std::function<Refusal()>& change);
  Outcome give(const QList<Edit>& edits);
  Outcome editCells(const QList<Edit>& edits);
  Outcome recounted(const QList<Edit>& edits, const Outcome& before, const QString& why);
  Refusal takeEdit(int row, int column, const Edit& edit);
  Answer answerTo(int row, int column, const std::function<Refusal()>& change);
  Answer answerToHand(int row, int column, const std::function<Refusal()>& change);
  void tell(const QString& word, Refusal refusal);
  void tellRefusal(const QString& why, const QString& key = ui::Halt::onward());
  bool remarked = false;  ///< the word is about a taken value, which the cursor leaves with it
  void toggle(int row, int column);
  void clearSelected();

  /// Runs what one action of the user changes, and tells the window when all of it is done.
  template <class Work>
  auto userAction(Work work) {
    decltype(work()) result;
    keepPlaces([&] {
      result = history.during(work);
      if (history.isDone()) finishAction();
    });
    return result;
  }
  void finishAction();
  void undo();

  // --- Controls over a cell (editors.cpp) ---
  struct Editor {
    QPointer<QWidget> widget;
    int row = 0, column = 0;
    QSize least;
    bool foreign = false;           ///< the window's own control
    bool replaces = false;          ///< opened by typing: the arrow keys leave it
    std::function<QString()> text;  ///< nothing where choosing writes the cell
    std::function<bool()> isTyped;  ///< and not only looked at
  } editor;
  enum class Close { Drop, Take, TakeOrStay };
  bool openEditor(int row, int column, const std::optional<QString>& typed);
  void openLine(int row, int column, const std::optional<QString>& typed);
  void openMemo(int row, int column, const std::optional<QString>& typed);
  bool openList(int row, int column, const std::optional<QString>& typed);
  void openChooser();  ///< the list or calendar of the current cell
  void openCalendar(int row, int column);
  QPointer<QWidget> calendar;  ///< goes when the rows do that it was opened over
  void placeOver(QWidget* widget, int row, int column, QSize least = {0, 0});
  void layEditor();
  bool closeEditor(Close how);  ///< false when the text was refused
  bool leaveEditor();           ///< before the user goes on elsewhere; false where a refused text waits
  bool handOn(QKeyEvent* event);
  bool editorKey(const QKeyEvent* event);
  bool refusesPad(const QKeyEvent& deletion);  ///< the number pad's
  void focusMoved(const QWidget* now);

  /// A refused text, a locked cell and the end of the list stop who types without looking.
  ui::Halt halt;

  QObject alive;  ///< takes the signals of objects that may outlive the grid; the first member to go
};

}  // namespace grid
