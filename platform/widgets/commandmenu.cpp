#include "widgets/commandbar.h"

#include <QAction>
#include <QMenu>
#include <QWidgetAction>
#include "widgets/icons.h"

namespace ui {
namespace {

using Run = std::function<void(const Tool&)>;

void addCommand(QMenu& menu, const Tool& tool, const Run& run) {
  QAction* action = menu.addAction(icon(tool.icon), plainCaption(tool.caption));
  action->setEnabled(tool.enabled);
  action->setToolTip(tool.tip);
  // Only shown here: the bar binds the keys, and keys that are bound twice do nothing.
  action->setShortcut(QKeySequence(tool.shortcut));
  action->setShortcutContext(Qt::WidgetShortcut);
  if (tool.kind == Tool::Kind::Tick) {
    action->setCheckable(true);
    action->setChecked(tool.ticked);
  }
  QObject::connect(action, &QAction::triggered, &menu, [tool, run](bool ticked) {
    Tool chosen = tool;
    chosen.ticked = ticked;
    run(chosen);
  });
}

void addTextBox(QMenu& menu, const Tool& tool, const Run& run) {
  auto* box = new QWidget(&menu);
  auto* line = new QLineEdit(tool.text, box);
  line->setEnabled(tool.enabled);
  auto* layout = new QHBoxLayout(box);
  layout->setContentsMargins(8, 2, 8, 2);
  layout->addWidget(new QLabel(tool.caption, box));
  layout->addWidget(line, 1);
  auto* action = new QWidgetAction(&menu);
  action->setDefaultWidget(box);
  menu.addAction(action);
  QObject::connect(line, &QLineEdit::returnPressed, &menu, [tool, run, line] {
    Tool chosen = tool;
    chosen.text = line->text();
    while (QWidget* open = QApplication::activePopupWidget()) open->close();
    run(chosen);
  });
}

}  // namespace

void CommandBar::fill(QMenu& menu, const QList<Tool>& tools, const Run& run) {
  for (const Tool& tool : tools) {
    switch (tool.kind) {
      case Tool::Kind::Button:
      case Tool::Kind::Tick:
        addCommand(menu, tool, run);
        break;
      case Tool::Kind::Separator:
        menu.addSeparator();
        break;
      case Tool::Kind::Menu: {
        QMenu* inner = menu.addMenu(icon(tool.icon), plainCaption(tool.caption));
        inner->setEnabled(tool.enabled);
        fill(*inner, tool.tools, run);
        break;
      }
      case Tool::Kind::List: {
        QMenu* inner = menu.addMenu(icon(tool.icon), plainCaption(tool.caption));
        inner->setEnabled(tool.enabled);
        for (const QString& item : tool.items) {
          Tool choice = tool;
          choice.text = item;
          QAction* action = inner->addAction(plainCaption(item), &menu, [choice, run] { run(choice); });
          action->setCheckable(true);
          action->setChecked(item == tool.text);
        }
        break;
      }
      case Tool::Kind::TextBox:
        addTextBox(menu, tool, run);
        break;
      case Tool::Kind::Label:
        menu.addAction(plainCaption(tool.caption))->setEnabled(false);
        break;
    }
  }
}

QString plainCaption(QString caption) { return caption.replace(u'&', "&&"); }

std::unique_ptr<QMenu> CommandBar::menu(const QList<Tool>& tools, const Run& run) {
  auto menu = std::make_unique<QMenu>();
  menu->setToolTipsVisible(true);
  fill(*menu, tools, run);
  return menu;
}

void CommandBar::popup(const QList<Tool>& tools, QPoint globalPos, const Run& run) {
  if (tools.isEmpty()) return;
  QMenu* menu = CommandBar::menu(tools, run).release();
  menu->setAttribute(Qt::WA_DeleteOnClose);
  menu->popup(globalPos);
}

}  // namespace ui
