#include "widgets/commandbar.h"

#include <QContextMenuEvent>
#include <QEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QShortcut>
#include <QToolButton>

#include "widgets/combolist.h"
#include "widgets/icons.h"

namespace ui {
namespace {

constexpr int kEdge = 2;

/// The keys that clerks know, so that two hundred windows need not name them.
constexpr const char* kUsualShortcuts[][2] = {{"save", "Ctrl+S"},  {"refresh", "F5"},
                                              {"print", "Ctrl+P"}, {"search", "Ctrl+F"},
                                              {"add", "Ctrl+N"},   {"delete", "Ctrl+Delete"}};

QString usualShortcut(const QString& icon) {
  for (const auto& [picture, keys] : kUsualShortcuts)
    if (icon == QLatin1String(picture)) return QString::fromLatin1(keys);
  return {};
}

}  // namespace

struct CommandBar::Private {
  Private(CommandBar& bar, QWidget* window) : bar(bar), window(window) {}

  CommandBar& bar;
  QWidget* window;  ///< where the shortcuts work; may be none
  QList<Tool> tools;
  QList<QWidget*> widgets;  ///< one for each tool
  QSet<QString> hidden;
  QList<QShortcut*> shortcuts;
  QToolButton* more = nullptr;
  QPointer<QWidget> focusBefore;
  int wantedWidth = 0;  ///< with all captions

  Tool* find(const QString& key, QList<Tool>& among) {
    for (Tool& tool : among) {
      if (tool.key == key) return &tool;
      if (Tool* inner = find(key, tool.tools)) return inner;
    }
    return nullptr;
  }
  Tool* find(const QString& key) { return find(key, tools); }

  QWidget* widgetOf(const QString& key) const {
    for (qsizetype i = 0; i < tools.size(); ++i)
      if (tools[i].key == key) return widgets[i];
    return nullptr;
  }

  /// Menus work on copies; what was ticked or typed there comes back into the band.
  void run(const Tool& chosen) {
    Tool* tool = find(chosen.key);
    if (!tool || !tool->enabled) return;
    tool->ticked = chosen.ticked;
    tool->text = chosen.text;
    show(*tool);
    const Tool copy = *tool;  // the window may set new tools meanwhile
    emit bar.triggered(copy);
  }

  /// Brings the widget of a tool up to date.
  void show(const Tool& tool) {
    QWidget* widget = widgetOf(tool.key);
    if (!widget) return;
    const QSignalBlocker quiet(widget);
    widget->setEnabled(tool.enabled);
    if (auto* button = qobject_cast<QToolButton*>(widget)) {
      button->setText(plainCaption(tool.caption));
      button->setChecked(tool.ticked);
      button->setToolTip(hint(tool));
    } else if (auto* list = qobject_cast<ComboList*>(widget)) {
      list->selectText(tool.text);
    } else if (auto* line = qobject_cast<QLineEdit*>(widget)) {
      if (line->text() != tool.text) line->setText(tool.text);
    } else if (auto* label = qobject_cast<QLabel*>(widget)) {
      label->setText(tool.caption);
    }
  }

  static QString hint(const Tool& tool) {
    const QString text = tool.tip.isEmpty() ? tool.caption : tool.tip;
    return tool.shortcut.isEmpty()
               ? text
               : text + " (" + QKeySequence(tool.shortcut).toString(QKeySequence::NativeText) + ')';
  }

  QWidget* make(const Tool& tool) {
    const QString key = tool.key;
    switch (tool.kind) {
      case Tool::Kind::Separator: {
        auto* line = new QFrame(&bar);
        line->setFrameShape(QFrame::VLine);
        line->setForegroundRole(QPalette::Midlight);
        line->setFrameShadow(QFrame::Plain);
        line->setFixedWidth(7);
        return line;
      }
      case Tool::Kind::Label:
        return new QLabel(&bar);
      case Tool::Kind::List: {
        auto* list = new ComboList(&bar);
        for (const QString& item : tool.items) list->addItem({item});
        list->setPlaceholderText(tool.caption);
        QObject::connect(list, &ComboList::chosen, &bar, [this, key](const ComboItem& item) {
          Tool chosen = *find(key);
          chosen.text = item.text;
          run(chosen);
        });
        return list;
      }
      case Tool::Kind::TextBox: {
        auto* line = new QLineEdit(&bar);
        line->setPlaceholderText(tool.caption);
        line->setFixedWidth(24 * line->fontMetrics().averageCharWidth());
        QObject::connect(line, &QLineEdit::textChanged, &bar,
                         [this, key](const QString& text) { find(key)->text = text; });
        QObject::connect(line, &QLineEdit::returnPressed, &bar, [this, key] { run(*find(key)); });
        return line;
      }
      default: {
        auto* button = new QToolButton(&bar);
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        button->setIcon(icon(tool.icon));
        button->setToolButtonStyle(button->icon().isNull() ? Qt::ToolButtonTextOnly
                                                           : Qt::ToolButtonTextBesideIcon);
        button->setCheckable(tool.kind == Tool::Kind::Tick);
        if (tool.kind == Tool::Kind::Menu) {
          button->setPopupMode(QToolButton::InstantPopup);
          offer(button, [this, key] { return find(key)->tools; });
        } else {
          QObject::connect(button, &QToolButton::clicked, &bar, [this, key](bool ticked) {
            Tool chosen = *find(key);
            chosen.ticked = ticked;
            run(chosen);
          });
        }
        return button;
      }
    }
  }

  /// Gives a button a menu that is made anew each time it opens.
  void offer(QToolButton* button, std::function<QList<Tool>()> tools) {
    auto* menu = new QMenu(button);
    button->setMenu(menu);
    QObject::connect(menu, &QMenu::aboutToShow, menu, [this, menu, tools = std::move(tools)] {
      qDeleteAll(menu->findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
      menu->clear();
      fill(*menu, tools(), [this](const Tool& tool) { run(tool); });
    });
  }

  void bindShortcuts() {
    if (!window) return;
    qDeleteAll(shortcuts);
    shortcuts.clear();
    QSet<QKeySequence> taken;
    for (Tool& tool : tools) {
      if (tool.shortcut.isEmpty() && tool.kind == Tool::Kind::Button)
        tool.shortcut = usualShortcut(tool.icon);
      const QKeySequence keys(tool.shortcut);
      if (keys.isEmpty()) continue;
      if (taken.contains(keys)) {
        tool.shortcut.clear();
        continue;
      }
      taken.insert(keys);
      const QString key = tool.key;
      auto* shortcut = new QShortcut(keys, window, nullptr, nullptr, Qt::WidgetWithChildrenShortcut);
      QObject::connect(shortcut, &QShortcut::activated, &bar, [this, key] {
        if (hidden.contains(key)) return;
        Tool chosen = *find(key);
        if (chosen.kind == Tool::Kind::Tick) chosen.ticked = !chosen.ticked;
        run(chosen);
      });
      shortcuts.append(shortcut);
    }
    auto* enter = new QShortcut(Qt::Key_F10, window, nullptr, nullptr, Qt::WidgetWithChildrenShortcut);
    QObject::connect(enter, &QShortcut::activated, &bar, [this] {
      focusBefore = QApplication::focusWidget();
      step(nullptr, 1);
    });
    shortcuts.append(enter);
  }

  /// Moves the keyboard to the next tool.
  void step(QWidget* from, int direction) {
    QList<QWidget*> row;
    for (QWidget* widget : widgets + QList<QWidget*>{more})
      if (!widget->isHidden() && widget->isEnabled() &&
          (qobject_cast<QToolButton*>(widget) || widget->focusPolicy()))
        row.append(widget);
    if (row.isEmpty()) return;
    const qsizetype next = from ? row.indexOf(from) + direction : 0;
    row[(next + row.size()) % row.size()]->setFocus(Qt::OtherFocusReason);
  }

  QList<Tool> leftOver() const {
    QList<Tool> result;
    for (qsizetype i = 0; i < tools.size(); ++i)
      if (widgets[i]->isHidden() && !hidden.contains(tools[i].key)) result.append(tools[i]);
    return result;
  }

  int neededWidth() const {
    int needed = kEdge;
    for (qsizetype i = 0; i < tools.size(); ++i)
      if (!hidden.contains(tools[i].key)) needed += widgets[i]->sizeHint().width() + kEdge;
    return needed;
  }

  /// The buttons that have a picture, in the order in which they give up their captions: first those whose
  /// picture says all, since a window saves, reads and prints in one way only; last those that share theirs.
  QList<QToolButton*> pictureButtons() const {
    QList<QToolButton*> ranks[3];
    for (qsizetype i = tools.size() - 1; i >= 0; --i) {
      auto* button = qobject_cast<QToolButton*>(widgets[i]);
      if (!button || button->icon().isNull()) continue;
      const QString& picture = tools[i].icon;
      const bool shared = std::ranges::count(tools, picture, &Tool::icon) > 1;
      const bool plain =
          picture == "save" || picture == "refresh" || picture == "print" || picture == "excel";
      ranks[shared ? 2 : plain ? 0 : 1].append(button);
    }
    return ranks[0] + ranks[1] + ranks[2];
  }

  /// Puts the tools side by side, as many without captions as the room asks for; those that still don't fit
  /// hide and stand in the menu of the last button.
  void arrange() {
    const int height = bar.height() - 2 * kEdge, end = bar.width() - kEdge;
    const int moreWidth = more->sizeHint().width();
    const QList<QToolButton*> pictured = pictureButtons();
    for (QToolButton* button : pictured) button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    wantedWidth = neededWidth();
    for (QToolButton* button : pictured)
      if (neededWidth() > end + kEdge) button->setToolButtonStyle(Qt::ToolButtonIconOnly);
    const bool all = neededWidth() <= end + kEdge;
    int x = kEdge;
    bool room = true, afterTool = false;
    for (qsizetype i = 0; i < tools.size(); ++i) {
      const int width = widgets[i]->sizeHint().width();
      const bool separator = tools[i].kind == Tool::Kind::Separator;
      if (!separator && !hidden.contains(tools[i].key))
        room = room && (all || x + width + moreWidth + kEdge <= end);
      const bool shown = !hidden.contains(tools[i].key) && room && (!separator || afterTool);
      widgets[i]->setVisible(shown);
      if (!shown) continue;
      const int tall = separator ? height - 8 : std::min(height, widgets[i]->sizeHint().height());
      widgets[i]->setGeometry(x, kEdge + (height - tall) / 2, width, tall);
      x += width + kEdge;
      afterTool = !separator;
    }
    more->setVisible(!all);
    more->setGeometry(end - moreWidth, kEdge, moreWidth, height);
  }
};

CommandBar::CommandBar(QWidget* parent) : QWidget(parent), d(std::make_unique<Private>(*this, parent)) {
  d->more = new QToolButton(this);
  d->more->setAutoRaise(true);
  d->more->setFocusPolicy(Qt::NoFocus);
  d->more->setText("Khác");
  d->more->setToolTip("Các lệnh không đủ chỗ hiện");
  d->more->setPopupMode(QToolButton::InstantPopup);
  d->more->installEventFilter(this);
  d->offer(d->more, [this] { return d->leftOver(); });
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

CommandBar::~CommandBar() = default;

void CommandBar::setTools(const QList<Tool>& tools) {
  // The old tools may be in the middle of their own click.
  for (QWidget* widget : std::exchange(d->widgets, {})) {
    widget->hide();
    widget->deleteLater();
  }
  d->tools = tools;
  d->hidden.clear();
  d->bindShortcuts();
  for (const Tool& tool : std::as_const(d->tools)) {
    QWidget* widget = d->make(tool);
    widget->installEventFilter(this);
    d->widgets.append(widget);
  }
  for (const Tool& tool : std::as_const(d->tools)) d->show(tool);
  updateGeometry();
  d->arrange();
}

const QList<Tool>& CommandBar::tools() const { return d->tools; }

void CommandBar::setEnabled(const QString& key, bool enabled) {
  if (Tool* tool = d->find(key)) {
    tool->enabled = enabled;
    d->show(*tool);
  }
}

void CommandBar::setTicked(const QString& key, bool ticked) {
  if (Tool* tool = d->find(key)) {
    tool->ticked = ticked;
    d->show(*tool);
  }
}

void CommandBar::setVisible(const QString& key, bool visible) {
  if (visible == !d->hidden.contains(key)) return;
  if (visible) {
    d->hidden.remove(key);
  } else {
    d->hidden.insert(key);
  }
  updateGeometry();
  d->arrange();
}

void CommandBar::setCaption(const QString& key, const QString& caption) {
  if (Tool* tool = d->find(key)) {
    tool->caption = caption;
    d->show(*tool);
    updateGeometry();
    d->arrange();
  }
}

QString CommandBar::text(const QString& key) const {
  const Tool* tool = d->find(key);
  return tool ? tool->text : QString();
}

void CommandBar::setText(const QString& key, const QString& text) {
  if (Tool* tool = d->find(key)) {
    tool->text = text;
    d->show(*tool);
  }
}

QSize CommandBar::sizeHint() const {
  int height = d->more->sizeHint().height();
  for (qsizetype i = 0; i < d->widgets.size(); ++i)
    if (d->tools[i].kind != Tool::Kind::Separator && !d->hidden.contains(d->tools[i].key))
      height = std::max(height, d->widgets[i]->sizeHint().height());
  return {d->wantedWidth, height + 2 * kEdge};
}

QSize CommandBar::minimumSizeHint() const {
  return {d->more->sizeHint().width() + 2 * kEdge, sizeHint().height()};
}

void CommandBar::resizeEvent(QResizeEvent*) { d->arrange(); }

void CommandBar::changeEvent(QEvent* event) {
  if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange) {
    updateGeometry();
    d->arrange();
  }
  QWidget::changeEvent(event);
}

bool CommandBar::eventFilter(QObject* watched, QEvent* event) {
  auto* widget = static_cast<QWidget*>(watched);
  if (event->type() == QEvent::ContextMenu) {
    const qsizetype place = d->widgets.indexOf(widget);
    if (place < 0 || !qobject_cast<QToolButton*>(widget)) return false;
    emit menuRequested(Tool(d->tools[place]), static_cast<QContextMenuEvent*>(event)->globalPos());
    return true;
  }
  if (event->type() != QEvent::KeyPress || !qobject_cast<QToolButton*>(widget)) return false;
  switch (static_cast<QKeyEvent*>(event)->key()) {
    case Qt::Key_Left:
      d->step(widget, -1);
      return true;
    case Qt::Key_Right:
      d->step(widget, 1);
      return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Down:
      static_cast<QToolButton*>(widget)->click();
      return true;
    case Qt::Key_Escape:
      if (d->focusBefore) d->focusBefore->setFocus(Qt::OtherFocusReason);
      return true;
    default:
      return false;
  }
}

}  // namespace ui
