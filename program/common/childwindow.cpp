#include "program/common/childwindow.h"

#include <QApplication>
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "program/common/audit.h"
#include "program/common/gridhelpers.h"
#include "program/common/gridmenu.h"
#include "program/common/listfonts.h"
#include "program/common/messages.h"

namespace {

/// A text that is still being typed in a cell counts, though neither tools nor their shortcuts take the
/// focus.
void finishTyping(const QWidget& window) {
  QWidget* place = QApplication::focusWidget();
  if (!place || !window.isAncestorOf(place)) return;
  while (place != &window && !qobject_cast<grid::Grid*>(place)) place = place->parentWidget();
  if (place != &window) place->setFocus();
}

}  // namespace

ChildWindow::ChildWindow(const QString& caption, int rights)
    : bar_(new ui::CommandBar(this)), rights_(rights) {
  setWindowTitle(caption);
  setAttribute(Qt::WA_DeleteOnClose);
  setAutoFillBackground(true);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(bar_);
  connect(bar_, &ui::CommandBar::triggered, this, [this](const ui::Tool& tool) { DoToolBar(tool.key); });
}

void ChildWindow::DoToolBar(const QString& key) {
  const auto action = actions_.constFind(key);
  if (action == actions_.constEnd()) return;
  finishTyping(*this);
  const auto tool =
      std::find_if(tools_.begin(), tools_.end(), [&](const ui::Tool& t) { return t.key == key; });
  WriteAudit(windowTitle() + " -> " + tool->caption);
  try {
    (*action)();
  } catch (const std::exception& failure) {
    ShowError(failure, metaObject()->className() + QString(")-dootoolbar"));
  }
}

void ChildWindow::addTool(ui::Tool tool, int rights, std::function<void()> run, bool separatorBefore) {
  if (!may(rights)) return;
  if (separatorBefore && !tools_.isEmpty()) tools_.append({.kind = ui::Tool::Kind::Separator});
  actions_.insert(tool.key, std::move(run));
  tools_.append(std::move(tool));
}

void ChildWindow::showTools() { bar_->setTools(tools_); }

QWidget* ChildWindow::addChoices(std::initializer_list<Choice> choices) {
  auto* line = new QWidget;
  auto* boxes = new QHBoxLayout(line);
  boxes->setContentsMargins(8, 4, 8, 4);
  for (const Choice& choice : choices) {
    if (boxes->count()) boxes->addSpacing(12);
    if (!choice.caption.isEmpty()) {
      auto* label = new QLabel(choice.caption);
      label->setBuddy(choice.box);
      boxes->addWidget(label);
    }
    boxes->addWidget(choice.box);
  }
  boxes->addStretch();
  layout()->addWidget(line);
  return line;
}

void ChildWindow::setContent(QWidget* content) {
  static_cast<QVBoxLayout*>(layout())->addWidget(content, 1);
  setFocusProxy(content);
}

grid::Grid* ChildWindow::addGrid(const QString& layoutName, std::span<const grid::Column> columns) {
  auto* grid = new grid::Grid(this);
  grid->setFont(listFont(ListFont::Rows));
  grid->setLayoutName(layoutName);
  grid->setColumns(columns);
  grid->setObjectName(grids_ == 0 ? QString("Grid") : QString("Grid%1").arg(grids_ + 1));
  ++grids_;
  LoadGridLayout(*grid);
  ApplyColCaptions(*grid, metaObject()->className());
  grid->setEditable(may(Right::Edit));
  grid->setCopyAllowed(may(Right::Print));
  connect(grid, &grid::Grid::changed, this, [this] { setChanged(true); });
  connect(grid, &grid::Grid::menuRequested, this, [this, grid](int, int column, QPoint at) {
    openGridMenu({.grid = *grid,
                  .column = column,
                  .rights = rights_,
                  .window = metaObject()->className(),
                  .at = at,
                  .tools = tools_,
                  .runTool = [this](const QString& key) { DoToolBar(key); }});
  });
  return grid;
}

bool ChildWindow::mayLeaveRows() {
  finishTyping(*this);
  if (!changed_ || !AskSaveChanges(changed_)) return true;
  try {
    changed_ = !save();
  } catch (...) {
    changed_ = true;
    throw;
  }
  return !changed_;
}

void ChildWindow::closeEvent(QCloseEvent* event) {
  finishTyping(*this);
  QString action = " -> Đóng cửa sổ";
  if (changed_) {
    const bool keep = AskSaveChanges(changed_);
    action += keep ? " -> Có lưu lại thay đổi" : " -> Không lưu";
    try {
      if (keep && !save()) {
        changed_ = true;
        return event->ignore();
      }
    } catch (const std::exception& failure) {
      changed_ = true;
      ShowError(failure, metaObject()->className() + QString(")-save"));
      return event->ignore();
    }
  }
  WriteAudit(windowTitle() + action);
  event->accept();
}
