#pragma once
#include <QWidget>
#include <functional>
#include <memory>
#include <span>

#include "grid/grid.h"
#include "rules/common/messages.h"
#include "widgets/commandbar.h"
#include "windows/base/commands.h"
#include "windows/base/menucall.h"

class ShownResults;

/// Base of every window inside the main window: its tools and their rights, its unsaved changes, its audit
/// rows.
///
/// A window names its tools in a table, in the order of the screen; a tool whose rights the user lacks is
/// left out:
///
///     const ToolOf<TKB_Phong> kTools[] = {
///         {"load", "Đọc danh sách phòng",  "refresh", Right::None, &TKB_Phong::LoadPhong},
///         {"save", "Lưu Danh sách phòng", "save",    Right::Edit, &TKB_Phong::SavePhong},
///     };
///
/// Every tool runs inside one guard: the failure of its action is shown once and the window stays open.
template <class Window>
struct ToolOf {
  const char* key;
  const char* caption;
  const char* icon;
  int rights;
  void (Window::*run)();
  bool separatorBefore = false;
  const char* tip = "";  ///< shown in place of the caption when the mouse rests on the tool
};

class ChildWindow : public QWidget, public TakesChoice {
  Q_OBJECT
 public:
  /// `rights` is what the user may do here, usually `GetRight` of the window's command key.
  ChildWindow(const QString& caption, int rights);
  ~ChildWindow() override;

  /// Runs one of the window's tools by its key, as a click does. Unknown keys do nothing.
  void DoToolBar(const QString& key);
  const QList<ui::Tool>& tools() const { return tools_; }
  int rights() const { return rights_; }
  bool may(int bits) const { return allows(rights_, bits); }
  virtual bool hasChanges() const { return changed_ || isEntryChanged(); }

  /// How results are read anew; see `followResults`.
  enum class Reading : quint8 {
    Whole,
    Elsewhere,    ///< from another program's database, of which nobody knows when something is stored there
    AroundTyped,  ///< joins what is stored with what was typed, as saving does then
    OnReturn,     ///< a list to type and paste in: only when the window comes back, and nothing typed waits
  };

  /// A window that shows the rows of a node reads them anew here, after `mayLeaveRows`.
  void choose(const TreeChoice&) override {}
  /// The same for what was just chosen in the main window's tree, which goes back where the rows stay.
  void followTree(const TreeChoice& choice);

 protected:
  /// Shows the window's tools but those `leftOut`. Those named in `ticks` stay down when they are clicked.
  template <class Window, size_t N>
  void setTools(const ToolOf<Window> (&table)[N], const QStringList& ticks = {},
                const QStringList& leftOut = {}) {
    for (const ToolOf<Window>& tool : table)
      if (!leftOut.contains(tool.key))
        addTool(
            {.kind = ticks.contains(tool.key) ? ui::Tool::Kind::Tick : ui::Tool::Kind::Button,
             .key = tool.key,
             .caption = tool.caption,
             .icon = tool.icon,
             .tip = tool.tip},
            tool.rights, [this, run = tool.run] { (static_cast<Window*>(this)->*run)(); },
            tool.separatorBefore);
    showTools();
  }
  void addTool(ui::Tool tool, int rights, std::function<void()> run, bool separatorBefore = false);
  void showTools();
  ui::CommandBar& toolBar() { return *bar_; }

  struct Choice {
    QString caption;  ///< may be empty
    QWidget* box;
  };
  /// A line of boxes between the toolbar and the content, which choose what is shown; it breaks where the
  /// window is narrow. The line can be hidden.
  QWidget* addChoices(std::initializer_list<Choice> choices);
  /// Puts a widget under the toolbar; it takes the room that is left.
  void setContent(QWidget* content);
  /// A grid that follows the window's rights, marks the window as changed when edited, and offers the grid
  /// menu and the window's tools on a right click. Ctrl+F finds in it and Ctrl+P prints it, unless the window
  /// has tools of its own for that.
  grid::Grid* addGrid(const QString& layoutName, std::span<const grid::Column> columns);
  /// Gives such a grid its columns, or others in their place: in the layout and with the captions that are
  /// kept for this window, which are seen when it is shown.
  void setColumns(grid::Grid& grid, std::span<const grid::Column> columns) const;

  /// For whatever reads results that follow from other records, before it does: how to read once more what is
  /// chosen now. It happens when the window comes back and before its tools and buttons run, if something may
  /// have been stored since, and always before what stores. `mayLeaveRows` then asks nothing, since what was
  /// typed stays, as do the rows that the user hid.
  void followResults(std::function<void()> read, Reading kind = Reading::Whole);
  bool isReadingAnew() const;
  /// Only then do others come to a list: one that was in front all the time keeps its people, so that a
  /// column which was copied from it finds them.
  bool hasReturned() const { return returned_; }
  /// To be called by a filter of the window's own, which works again then.
  void noteFiltered(grid::Grid& grid);
  /// Counts the rows that are shown.
  virtual void renumber();
  /// For a button beside the rows that works with them, as tools do.
  bool press(const std::function<void()>& action);

  /// For windows that show lists with rights of their own; tools that are shown already stay.
  void setRights(int rights) { rights_ = rights; }
  /// False says that all stands as it is stored: then Ctrl+Z takes nothing back any more.
  void setChanged(bool changed);
  /// What is entered in this box, or in those of a form, is stored with the window: it is a change as soon as
  /// it differs from what the window has shown there. Boxes for searching, filtering or numbering aren't
  /// meant.
  void countEntry(const QWidget& form);
  /// To be called when the window has filled them, or stored what they hold; `setChanged(false)` says it,
  /// too.
  void entryShown();
  bool isEntryChanged() const;
  /// What the audit row of a command names besides the window, such as the chosen record.
  virtual QString auditSubject() const { return {}; }
  /// Before other rows take the place of changed ones: asks whether to save and does it. False when they
  /// stay, since the user cancelled or has to mend something first; then the box that asked shows again what
  /// it did.
  bool mayLeaveRows(const QString& question = kSaveQuestion);
  /// For what a box or a grid sets off, as tools have it: a failure is shown, and false comes back.
  bool safely(const std::function<void()>& action);
  /// Saves and clears the changed mark; false, with a message shown, when something must be mended first.
  virtual bool save() { return true; }
  bool event(QEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  bool focusNextPrevChild(bool next) override;

 private:
  void renewResults(bool storing);
  bool saveInPlace();
  GridMenuCall menuCall(grid::Grid& grid, int column, QPoint at = {});
  void applyChoices(grid::Grid& grid) const;
  void noteChoices();

  QList<ui::Tool> tools_;
  QHash<QString, std::function<void()>> actions_;
  QSet<QString> storing_;  ///< the tools that may store something
  ui::CommandBar* bar_;
  QWidget* content_ = nullptr;
  int rights_;
  QList<grid::Grid*> grids_;
  const std::unique_ptr<ShownResults> results_;
  bool stands_ = false;  ///< it is about to be shown for the first time, or was
  bool wasShown_ = false;
  bool returned_ = false;  ///< to news, and hasn't been read anew since
  bool changed_ = false;
  bool stays_ = false;  ///< the user was asked last, and wasn't done with the rows

  QList<const QWidget*> entryForms_;
  QList<QVariantList> entered_;  ///< as the window has shown it

  // How the boxes and the main window's tree stood when the rows began to change.
  QHash<QObject*, std::function<void()>> boxes_;
  TreeChoice node_;
};
