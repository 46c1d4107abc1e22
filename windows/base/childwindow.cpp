#include "windows/base/childwindow.h"

#include <QAbstractButton>
#include <QApplication>
#include <QButtonGroup>
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "grid/listing.h"
#include "rules/common/audit.h"
#include "rules/common/cachedtable.h"
#include "rules/common/currentuser.h"
#include "rules/common/foreword.h"
#include "rules/common/messages.h"
#include "sql/action.h"
#include "widgets/combolist.h"
#include "widgets/datebox.h"
#include "widgets/flowlayout.h"
#include "widgets/progress.h"
#include "windows/base/closingquestion.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/base/listfonts.h"
#include "windows/base/retypedcells.h"
#include "windows/base/shownresults.h"

namespace {

// The icons of the tools that store a list, and that read it.
constexpr char kSaving[] = "save", kReading[] = "refresh";

/// A text that is still being typed in a cell counts, though neither tools nor their shortcuts take the
/// focus. False where it is refused.
bool finishTyping(const QWidget& window) {
  return std::ranges::all_of(window.findChildren<grid::Grid*>(), &grid::Grid::takeTyped);
}

bool isDisabled(const QList<ui::Tool>& tools, const QString& key) {
  return std::ranges::any_of(tools, [&](const ui::Tool& tool) {
    return tool.key == key ? !tool.enabled : isDisabled(tool.tools, key);
  });
}

/// Of several options the chosen one; nothing for a box that stands by itself.
QAbstractButton* chosenBeside(const QAbstractButton& option) {
  if (option.group()) return option.group()->checkedButton();
  if (!option.autoExclusive()) return nullptr;
  const QList<QAbstractButton*> options = option.parentWidget()->findChildren<QAbstractButton*>();
  const auto chosen =
      std::ranges::find_if(options, [](auto* one) { return one->autoExclusive() && one->isChecked(); });
  return chosen == options.end() ? nullptr : *chosen;
}

/// Shows again what a box shows now; empty for what isn't one in which something is chosen.
std::function<void()> restorerOf(QWidget& box) {
  if (auto* list = qobject_cast<ui::ComboList*>(&box))
    return [list, ticked = list->tickedKeys(), shown = list->currentIndex()] {
      list->setTickedKeys(ticked);
      list->setCurrentIndex(shown);
    };
  if (auto* date = qobject_cast<ui::DateBox*>(&box))
    return [date, shown = date->date()] { date->setDate(shown); };
  auto* button = qobject_cast<QAbstractButton*>(&box);
  if (!button || !button->isCheckable()) return {};
  // An option only goes when another one is chosen.
  if (QAbstractButton* chosen = chosenBeside(*button)) return [chosen] { chosen->setChecked(true); };
  return [button, shown = button->isChecked()] { button->setChecked(shown); };
}

}  // namespace

ChildWindow::ChildWindow(const QString& caption, int rights)
    : bar_(new ui::CommandBar(this)), rights_(rights), results_(std::make_unique<ShownResults>()) {
  setWindowTitle(caption);
  setAttribute(Qt::WA_DeleteOnClose);
  setAutoFillBackground(true);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(bar_);
  connect(bar_, &ui::CommandBar::triggered, this, [this](const ui::Tool& tool) { DoToolBar(tool.key); });
}

ChildWindow::~ChildWindow() = default;

void ChildWindow::DoToolBar(const QString& key) {
  const auto action = actions_.constFind(key);
  if (action == actions_.constEnd() || isDisabled(bar_->tools(), key)) return;
  const sql::Action reading;
  followCurrentUser();
  if (!finishTyping(*this)) return;
  ui::showWaiting();
  const auto tool = std::ranges::find(tools_, key, &ui::Tool::key);
  const QString subject = auditSubject();
  const QString row = windowTitle() + " -> " + (subject.isEmpty() ? "" : subject + " -> ") + tool->caption;
  try {
    // Others read their results anew when they find it, so what it tells of must be stored by then.
    const auto audit = qScopeGuard([&] { WriteAudit(row); });
    const bool saves = tool->icon == kSaving, reads = tool->icon == kReading;
    if (reads) LoadLookupCaches();  // a right that he was just given counts, too
    const RetypedCells retyped(saves ? findChildren<grid::Grid*>() : QList<grid::Grid*>());
    if (!reads && !(saves && results_->areJoined())) renewResults(storing_.contains(key));
    const Foreword news([this] { return results_->takeNews(); });
    // Whoever was chosen stays so, and nobody takes his place.
    const auto keep = saves ? &grid::Grid::keepPlaces : reads ? &grid::Grid::keepChosen : nullptr;
    keep ? keep(*action) : (*action)();
    if (returned_) renewResults(false);  // what was typed is stored now
    retyped.compare();
  } catch (const std::exception& failure) {
    ShowError(failure, metaObject()->className() + QString("-dootoolbar"));
  }
}

/// Where it is refused, its user goes on in the same cell.
bool ChildWindow::saveInPlace() {
  bool saved = false;
  const RetypedCells retyped(findChildren<grid::Grid*>());
  if (!results_->areJoined()) renewResults(true);
  const Foreword news([this] { return results_->takeNews(); });
  grid::Grid::keepPlaces([&] { saved = save(); });
  retyped.compare();
  return saved;
}

void ChildWindow::followResults(std::function<void()> read, Reading kind) {
  results_->readBy(std::move(read), kind);
  if (!isReadingAnew()) returned_ = false;
}

bool ChildWindow::isReadingAnew() const { return results_->isReading(); }

void ChildWindow::noteFiltered(grid::Grid& grid) { results_->noteFiltered(grid); }

void ChildWindow::renewResults(bool storing) {
  // What was typed and taken back doesn't wait.
  const auto isTyped = [](const grid::Grid* grid) { return !grid::changedRows(*grid).isEmpty(); };
  const bool waits = hasChanges() && (isEntryChanged() || std::ranges::any_of(grids_, isTyped));
  if (results_->waitForReturn() && (!returned_ || waits)) return;
  const bool wasChanged = changed_;
  const QPointer<QWidget> focus = focusWidget();
  const auto keepMark = qScopeGuard([&] { changed_ = changed_ || wasChanged; });  // also where that fails
  results_->renew(storing, [this] { renumber(); });
  returned_ = returned_ && std::ranges::any_of(grids_, &grid::Grid::isCellOpen);  // it waits then
  if (focus && focus != focusWidget()) focus->setFocus();
}

void ChildWindow::renumber() {
  for (grid::Grid* grid : std::as_const(grids_))
    if (grid::countsRows(*grid)) grid->numberRows();
}

bool ChildWindow::press(const std::function<void()>& action) {
  return finishTyping(*this) && safely([&] {
           renewResults(true);
           const Foreword news([this] { return results_->takeNews(); });
           action();
         });
}

void ChildWindow::addTool(ui::Tool tool, int rights, std::function<void()> run, bool separatorBefore) {
  if (!may(rights)) return;
  if (separatorBefore && !tools_.isEmpty()) tools_.append({.kind = ui::Tool::Kind::Separator});
  actions_.insert(tool.key, std::move(run));
  if (rights & (Right::Edit | Right::Delete)) storing_ += tool.key;
  tools_.append(std::move(tool));
}

void ChildWindow::showTools() { bar_->setTools(tools_); }

QWidget* ChildWindow::addChoices(std::initializer_list<Choice> choices) {
  auto* line = new QWidget;
  auto* places = new ui::FlowLayout(line);
  places->setContentsMargins(8, 4, 8, 4);
  places->setSpacing(14);
  for (const Choice& choice : choices) {
    if (choice.caption.isEmpty()) {
      places->addWidget(choice.box);
      continue;
    }
    auto* captioned = new QWidget;
    auto* parts = new QHBoxLayout(captioned);
    parts->setContentsMargins({});
    auto* label = new QLabel(choice.caption);
    label->setBuddy(choice.box);
    parts->addWidget(label);
    parts->addWidget(choice.box);
    places->addWidget(captioned);
  }
  auto* column = static_cast<QVBoxLayout*>(layout());
  column->insertWidget(content_ ? column->indexOf(content_) : -1, line);
  return line;
}

/// A panel that closes with the keys in it gives them to the rows, not to what comes next in the main window.
bool ChildWindow::focusNextPrevChild(bool next) {
  const QWidget* focus = QApplication::focusWidget();
  const bool wasClosed = isVisible() && focus && !focus->isVisible();
  if (!wasClosed || !content_ || content_->isAncestorOf(focus)) return QWidget::focusNextPrevChild(next);
  setFocus();
  return true;
}

void ChildWindow::setContent(QWidget* content) {
  content_ = content;
  static_cast<QVBoxLayout*>(layout())->addWidget(content, 1);
  setFocusProxy(content);
}

grid::Grid* ChildWindow::addGrid(const QString& layoutName, std::span<const grid::Column> columns) {
  auto* grid = new grid::Grid(this);
  grid->setFont(listFont(ListFont::Rows));
  grid->setLayoutName(layoutName);
  grids_ << grid;
  showNamesWhole(*grid);
  grid->setObjectName(grids_.size() == 1 ? QString("Grid") : QString("Grid%1").arg(grids_.size()));
  setColumns(*grid, columns);
  grid->setEditable(may(Right::Edit));
  grid->setCopyAllowed(may(Right::Print));
  results_->watch(*grid);
  connect(grid, &grid::Grid::changing, this, [this] {
    if (!changed_) noteChoices();
  });
  connect(grid, &grid::Grid::changed, this, [this] { setChanged(true); });
  connect(grid, &grid::Grid::menuRequested, this, [this, grid](int, int column, QPoint at) {
    safely([this] { renewResults(false); });
    openGridMenu(menuCall(*grid, std::min(column, grid->columnCount()), at));
  });
  return grid;
}

void ChildWindow::setColumns(grid::Grid& grid, std::span<const grid::Column> columns) const {
  grid.setColumns(columns);
  LoadGridLayout(grid);
  if (stands_) applyChoices(grid);
}

void ChildWindow::applyChoices(grid::Grid& grid) const {
  ApplyColCaptions(grid, metaObject()->className());
  ApplyColVisibility(grid, metaObject()->className());
}

/// What is kept for a window is known by its class, and that is not settled while its base is being built.
bool ChildWindow::event(QEvent* event) {
  if (event->type() == QEvent::Polish && !std::exchange(stands_, true)) {
    const sql::Action reading;
    try {
      for (grid::Grid* grid : std::as_const(grids_)) applyChoices(*grid);
    } catch (const std::exception& failure) {
      ShowError(failure, metaObject()->className() + QString("-columns"));
    }
  }
  const bool comes = event->type() == QEvent::Show && !event->spontaneous();
  if (comes && std::exchange(wasShown_, true))
    safely([this] {
      returned_ = results_->mayBeOld();
      if (returned_) renewResults(false);
    });
  return QWidget::event(event);
}

GridMenuCall ChildWindow::menuCall(grid::Grid& grid, int column, QPoint at) {
  QList<ui::Tool> tools = tools_;
  for (ui::Tool& tool : tools) tool.enabled = !isDisabled(bar_->tools(), tool.key);
  return {.grid = grid,
          .column = column,
          .rights = rights_,
          .window = metaObject()->className(),
          .at = at,
          .tools = tools,
          .runTool = [this](const QString& key) { DoToolBar(key); }};
}

/// Only keys arrive here that neither a tool nor the grid takes.
void ChildWindow::keyPressEvent(QKeyEvent* event) {
  auto* grid = qobject_cast<grid::Grid*>(focusWidget());
  const char* command = event->matches(QKeySequence::Find)    ? "g_find"
                        : event->matches(QKeySequence::Print) ? "g_print"
                                                              : nullptr;
  if (!grid || !command) return QWidget::keyPressEvent(event);
  safely([this] { renewResults(false); });
  runGridMenu(menuCall(*grid, grid->currentColumn()), command);
}

void ChildWindow::setChanged(bool changed) {
  if (changed && !changed_) noteChoices();
  changed_ = changed;
  for (grid::Grid* grid : std::as_const(grids_))
    if (!changed) grid->forgetChanges();
  if (!changed && !isReadingAnew()) entryShown();
}

void ChildWindow::countEntry(const QWidget& form) {
  entryForms_ += &form;
  entryShown();
}

void ChildWindow::entryShown() {
  if (entryForms_.isEmpty()) return;
  entered_.clear();
  for (const QWidget* form : std::as_const(entryForms_)) entered_ += enteredIn(*form);
  if (!changed_) noteChoices();
}

bool ChildWindow::isEntryChanged() const {
  if (!may(Right::Edit)) return false;
  for (qsizetype i = 0; i < entryForms_.size(); ++i)
    if (enteredIn(*entryForms_[i]) != entered_[i]) return true;
  return false;
}

bool ChildWindow::safely(const std::function<void()>& action) {
  return guarded(metaObject()->className(), action);
}

void ChildWindow::noteChoices() {
  boxes_.clear();
  for (QWidget* box : findChildren<QWidget*>())
    if (std::function<void()> putBack = restorerOf(*box)) boxes_.insert(box, std::move(putBack));
  node_ = currentChoice();
}

bool ChildWindow::mayLeaveRows(const QString& question) {
  if (isReadingAnew()) return true;
  const bool taken = finishTyping(*this);
  if (taken && !hasChanges()) return true;
  const bool wasChanged = changed_;
  QObject* const asking = sender();
  const std::function<void()> putBack = boxes_.value(asking);
  stays_ = true;
  guarded(metaObject()->className() + QString("-save"), [&] {
    if (taken)
      stays_ = !AskSaveChanges(
          true, [this] { return saveInPlace(); }, question);
  });
  if (!stays_) {
    setChanged(false);
    return true;
  }
  changed_ = changed_ || wasChanged;
  if (putBack) {
    const QSignalBlocker quiet(asking);
    putBack();
  }
  return false;
}

void ChildWindow::followTree(const TreeChoice& choice) {
  const TreeChoice chosen = currentChoice();
  const bool followsTree = chosen.kind == choice.kind && chosen.code == choice.code;
  stays_ = false;
  const auto stay = qScopeGuard([this, followsTree, node = node_] {
    if (stays_ && followsTree) showInTree(node);
  });
  grid::Grid::keepChosen([&] { choose(choice); });
}

void ChildWindow::closeEvent(QCloseEvent* event) {
  const sql::Action reading;
  // What was opened from this window goes with it, and may have something to save.
  for (QWidget* part : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
    if (part->isWindow() && part->isVisible() && !part->close()) return event->ignore();
  if (!finishTyping(*this)) return event->ignore();
  const bool asks = hasChanges(), wasChanged = changed_;
  bool saved = false, leaves = false;
  guarded(metaObject()->className() + QString("-save"),
          [&] { leaves = AskSaveChanges(asks, [&] { return saved = saveInPlace(); }); });
  changed_ = wasChanged && !leaves;
  if (!leaves) return event->ignore();
  const char* outcome = !asks ? "" : saved ? " -> Có lưu lại thay đổi" : " -> Không lưu";
  WriteAudit(windowTitle() + " -> Đóng cửa sổ" + outcome);
  event->accept();
}
