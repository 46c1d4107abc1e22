#include "widgets/windowarea.h"

#include <QEvent>
#include <QMouseEvent>
#include <QScrollArea>
#include <QShortcut>
#include <QStackedWidget>
#include <QTabBar>

#include "widgets/commandbar.h"

namespace ui {
namespace {

/// Where the tabs don't fit they become narrower only while one can still tell what they hold; then they
/// scroll.
class WindowTabs : public QTabBar {
 protected:
  QSize minimumTabSizeHint(int tab) const override {
    constexpr int kReadable = 24;  // characters
    const int text = fontMetrics().size(Qt::TextShowMnemonic, tabText(tab)).width();
    const int spare = std::max(0, text - kReadable * fontMetrics().averageCharWidth());
    return tabSizeHint(tab) - QSize(spare, 0);
  }
};

}  // namespace

QWidget* keyTaker(QWidget& window) {
  QWidget* place = window.focusWidget() ? window.focusWidget() : &window;
  while (place->focusProxy()) place = place->focusProxy();
  if (place->focusPolicy() != Qt::NoFocus) return place;
  const auto takesKeys = [&](const QWidget* part) {
    return place->isAncestorOf(part) && !qobject_cast<const QScrollArea*>(part) &&
           part->focusPolicy() & Qt::TabFocus && part->isEnabledTo(place) && part->isVisibleTo(place);
  };
  for (QWidget* next = place->nextInFocusChain(); next != place; next = next->nextInFocusChain())
    if (takesKeys(next)) return next;
  return place;
}

struct WindowArea::Private {
  explicit Private(WindowArea& area) : area(area) {}

  WindowArea& area;
  QTabBar* tabs = nullptr;
  QStackedWidget* stack = nullptr;
  std::function<void(QPainter&, const QRect&)> paint;
  std::function<bool(const QWidget&)> mayAsk = [](const QWidget&) { return false; };
  QSet<QObject*> closing;  ///< windows that are being asked just now

  QWidget* windowAt(int tab) const { return tabs->tabData(tab).value<QWidget*>(); }
  int tabOf(const QObject* window) const {
    for (int tab = 0; tab < tabs->count(); ++tab)
      if (windowAt(tab) == window) return tab;
    return -1;
  }

  void showTitle(QWidget* window) {
    const int tab = tabOf(window);
    if (tab < 0) return;
    const QString title = window->windowTitle();
    tabs->setTabText(tab, plainCaption(title));
    tabs->setTabToolTip(tab, title);
    if (window->testAttribute(Qt::WA_SetWindowIcon)) tabs->setTabIcon(tab, window->windowIcon());
  }

  void show(int tab) {
    QWidget* window = tab < 0 ? nullptr : windowAt(tab);
    stack->setVisible(window);
    tabs->setVisible(window);
    if (window) {
      // The stack, too, moves the keyboard, but to the first box.
      QWidget* focus = keyTaker(*window);
      stack->setCurrentWidget(window);
      focus->setFocus(Qt::OtherFocusReason);
    }
    emit area.currentChanged(window);
  }

  void forget(QWidget* window) {
    const int tab = tabOf(window);
    if (tab < 0) return;
    window->removeEventFilter(&area);
    window->disconnect(&area);
    stack->removeWidget(window);
    {
      const QSignalBlocker quiet(tabs);
      tabs->removeTab(tab);
    }
    emit area.windowRemoved(window);
    show(tabs->currentIndex());
  }

  void step(int direction) {
    if (const int count = tabs->count(); count > 0)
      tabs->setCurrentIndex((tabs->currentIndex() + direction + count) % count);
  }
};

WindowArea::WindowArea(QWidget* parent) : QWidget(parent), d(std::make_unique<Private>(*this)) {
  d->tabs = new WindowTabs;
  d->tabs->setDocumentMode(true);
  d->tabs->setDrawBase(false);
  d->tabs->setExpanding(false);
  d->tabs->setElideMode(Qt::ElideMiddle);  // the end names the class
  d->tabs->setMovable(true);
  d->tabs->setTabsClosable(true);
  d->tabs->setSelectionBehaviorOnRemove(QTabBar::SelectPreviousTab);  // from a preview back to its list
  d->tabs->setFocusPolicy(Qt::NoFocus);
  d->tabs->setContextMenuPolicy(Qt::CustomContextMenu);
  d->tabs->installEventFilter(this);
  d->stack = new QStackedWidget;
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(d->tabs);
  layout->addWidget(d->stack, 1);
  d->tabs->hide();
  d->stack->hide();

  connect(d->tabs, &QTabBar::currentChanged, this, [this](int tab) { d->show(tab); });
  connect(d->tabs, &QTabBar::tabCloseRequested, this, [this](int tab) { close(d->windowAt(tab)); });
  connect(d->tabs, &QTabBar::customContextMenuRequested, this, [this](QPoint pos) {
    if (const int tab = d->tabs->tabAt(pos); tab >= 0)
      emit tabMenuRequested(d->windowAt(tab), d->tabs->mapToGlobal(pos));
  });
  const auto bind = [this](const QKeySequence& keys, auto run) {
    connect(new QShortcut(keys, this), &QShortcut::activated, this, run);
  };
  bind(QKeySequence("Ctrl+Tab"), [this] { d->step(1); });
  bind(QKeySequence("Ctrl+Shift+Tab"), [this] { d->step(-1); });
  for (const char* keys : {"Ctrl+F4", "Ctrl+W"})  // some desktops keep the first for themselves
    bind(QKeySequence(keys), [this] {
      if (current()) close(current());
    });
}

WindowArea::~WindowArea() {
  for (QWidget* window : windows()) window->disconnect(this);
}

void WindowArea::add(QWidget* window) {
  if (d->tabOf(window) >= 0) {
    activate(window);
    return;
  }
  window->setAttribute(Qt::WA_DeleteOnClose);
  window->setAutoFillBackground(true);  // or the picture behind it shines through
  window->installEventFilter(this);
  d->stack->addWidget(window);
  connect(window, &QObject::destroyed, this, [this, window] { d->forget(window); });
  int tab;
  {
    const QSignalBlocker quiet(d->tabs);
    tab = d->tabs->addTab({});
    d->tabs->setTabData(tab, QVariant::fromValue(window));
    d->tabs->setCurrentIndex(tab);
  }
  d->showTitle(window);
  emit windowAdded(window);
  d->show(tab);
}

QList<QWidget*> WindowArea::windows() const {
  QList<QWidget*> result;
  for (int tab = 0; tab < d->tabs->count(); ++tab) result.append(d->windowAt(tab));
  return result;
}

QWidget* WindowArea::current() const {
  return d->tabs->currentIndex() < 0 ? nullptr : d->windowAt(d->tabs->currentIndex());
}

void WindowArea::activate(QWidget* window) {
  const int tab = d->tabOf(window);
  if (tab >= 0) d->tabs->setCurrentIndex(tab);
}

bool WindowArea::close(QWidget* window) { return d->tabOf(window) < 0 || window->close(); }

bool WindowArea::closeAll() {
  for (QWidget* window : windows())
    if (!close(window)) return false;
  return true;
}

void WindowArea::setMayAsk(std::function<bool(const QWidget&)> mayAsk) { d->mayAsk = std::move(mayAsk); }

void WindowArea::setBackground(std::function<void(QPainter&, const QRect&)> paint) {
  d->paint = std::move(paint);
  update();
}

void WindowArea::paintEvent(QPaintEvent*) {
  if (!d->paint || d->tabs->count() > 0) return;
  QPainter painter(this);
  d->paint(painter, rect());
}

bool WindowArea::eventFilter(QObject* watched, QEvent* event) {
  if (watched == d->tabs) {
    if (event->type() == QEvent::MouseButtonRelease) {
      const auto* mouse = static_cast<QMouseEvent*>(event);
      const int tab = mouse->button() == Qt::MiddleButton ? d->tabs->tabAt(mouse->pos()) : -1;
      if (tab >= 0) close(d->windowAt(tab));
    }
    return false;
  }
  auto* window = static_cast<QWidget*>(watched);
  if (event->type() == QEvent::WindowTitleChange || event->type() == QEvent::WindowIconChange)
    d->showTitle(window);
  if (event->type() != QEvent::Close || d->closing.contains(window)) return false;
  // The window decides first; only then does its tab go.
  if (d->mayAsk(*window)) activate(window);
  d->closing.insert(window);
  QCoreApplication::sendEvent(window, event);
  d->closing.remove(window);
  if (event->isAccepted()) d->forget(window);
  return true;
}

}  // namespace ui
