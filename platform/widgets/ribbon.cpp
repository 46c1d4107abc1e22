#include "widgets/ribbon.h"

#include <QEvent>
#include <QKeyEvent>
#include <QTabBar>

#include "widgets/keytips.h"
#include "widgets/ribbonpanel.h"
#include "widgets/style.h"

namespace ui {
namespace {

using Look = RibbonPanel::Look;

/// The groups of one tab side by side. Where they don't fit, those at the end get narrower first.
class RibbonPage : public QWidget {
 public:
  RibbonPage(const RibbonTab& tab, QWidget* parent) : QWidget(parent) {
    for (const RibbonGroup& group : tab.groups) panels.append(new RibbonPanel(group, this));
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Base);
  }

  QList<RibbonPanel*> panels;

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter(this).fillRect(0, height() - 1, width(), 1, palette().color(QPalette::Mid));
  }
  void resizeEvent(QResizeEvent*) override {
    QList<Look> looks(panels.size(), Look::Large);
    int width = 0;
    for (const RibbonPanel* panel : std::as_const(panels)) width += panel->widthFor(Look::Large);
    for (const Look narrower : {Look::Small, Look::Folded})
      for (qsizetype i = panels.size() - 1; i >= 0 && width > this->width(); --i) {
        const int saved = panels[i]->widthFor(looks[i]) - panels[i]->widthFor(narrower);
        if (saved <= 0) continue;
        looks[i] = narrower;
        width -= saved;
      }
    // The last one to shrink may have given more than was asked for.
    for (qsizetype i = 0; i < panels.size(); ++i)
      for (const Look wider : {Look::Large, Look::Small}) {
        const int cost = panels[i]->widthFor(wider) - panels[i]->widthFor(looks[i]);
        if (wider >= looks[i] || width + cost > this->width()) continue;
        looks[i] = wider;
        width += cost;
      }
    int x = 0;
    for (qsizetype i = 0; i < panels.size(); ++i) {
      panels[i]->setGeometry(x, 0, panels[i]->widthFor(looks[i]), height());
      panels[i]->setLook(looks[i]);
      x += panels[i]->width();
    }
  }
};

}  // namespace

struct Ribbon::Private {
  explicit Private(Ribbon& ribbon) : ribbon(ribbon), tips(&ribbon) {}

  Ribbon& ribbon;
  QList<RibbonTab> tabs;
  QList<RibbonPage*> pages;  ///< made when their tab is opened the first time
  QTabBar* bar = nullptr;
  QToolButton* foldButton = nullptr;
  QFrame* popup = nullptr;  ///< holds the page while the folded ribbon shows it
  KeyTips tips;
  QPointer<QWidget> focusBefore;
  bool folded = false, altAlone = false;

  int pageHeight() const { return RibbonPanel::heightFor(ribbon.fontMetrics()); }

  RibbonPage* page() {
    const int index = bar->currentIndex();
    if (index < 0) return nullptr;
    if (!pages[index]) {
      pages[index] = new RibbonPage(tabs[index], &ribbon);
      for (RibbonPanel* panel : std::as_const(pages[index]->panels))
        QObject::connect(panel, &RibbonPanel::triggered, &ribbon, [this](const Tool& tool) {
          leave();
          const Tool chosen = tool;
          emit ribbon.triggered(chosen);
        });
    }
    return pages[index];
  }

  void showPage() {
    for (RibbonPage* other : std::as_const(pages))
      if (other) other->hide();
    RibbonPage* shown = folded ? nullptr : page();
    if (!shown) return;
    shown->setParent(&ribbon);
    shown->setGeometry(0, bar->sizeHint().height(), ribbon.width(), pageHeight());
    shown->show();
  }

  /// The page of a folded ribbon, laid over the window until a tool is chosen or something else is clicked.
  void dropPage() {
    RibbonPage* shown = page();
    if (!shown) return;
    shown->setParent(popup);
    shown->setGeometry(1, 1, ribbon.width() - 2, pageHeight());
    shown->show();
    popup->setGeometry(
        QRect(ribbon.mapToGlobal(QPoint(0, bar->height())), QSize(ribbon.width(), pageHeight() + 2)));
    popup->show();
  }

  void leave() {
    tips.clear();
    popup->close();
    if (focusBefore) focusBefore->setFocus(Qt::OtherFocusReason);
    focusBefore = nullptr;
  }

  void showTabTips() {
    tips.clear();
    for (int i = 0; i < bar->count(); ++i) {
      const QRect tab = bar->tabRect(i);
      tips.add(QString::number((i + 1) % 10), {tab.center().x(), tab.bottom() - 2}, [this, i] {
        bar->setCurrentIndex(i);
        if (folded) ribbon.setFolded(false);
        showToolTips();
      });
    }
  }

  void showToolTips() {
    tips.clear();
    RibbonPage* shown = page();
    if (!shown) return;
    for (const RibbonPanel* panel : std::as_const(shown->panels))
      for (QToolButton* button : panel->buttons()) {
        if (!button->isEnabled()) continue;
        QString initials;
        for (const QString& word : button->text().split(QRegularExpression("\\s+"))) initials += word.left(1);
        const bool large = button->toolButtonStyle() == Qt::ToolButtonTextUnderIcon;
        const QPoint place = large ? QPoint(button->width() / 2, button->iconSize().height())
                                   : QPoint(10, button->height() / 2);
        tips.add(initials, button->mapTo(&ribbon, place), [this, button] {
          tips.clear();
          button->click();
        });
      }
  }
};

Ribbon::Ribbon(QWidget* parent) : QWidget(parent), d(std::make_unique<Private>(*this)) {
  d->bar = new QTabBar(this);
  d->bar->setDrawBase(false);
  d->bar->setExpanding(false);
  d->bar->setFocusPolicy(Qt::NoFocus);
  d->foldButton = new QToolButton(this);
  d->foldButton->setAutoRaise(true);
  d->foldButton->setFocusPolicy(Qt::NoFocus);
  d->popup = new QFrame(this, Qt::Popup);
  d->popup->setFrameShape(QFrame::StyledPanel);
  setFocusPolicy(Qt::ClickFocus);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
  setAutoFillBackground(true);
  setFolded(false);

  connect(d->bar, &QTabBar::currentChanged, this, [this] { d->showPage(); });
  connect(d->bar, &QTabBar::tabBarClicked, this, [this](int index) {
    if (!d->folded || index < 0) return;
    d->bar->setCurrentIndex(index);
    d->dropPage();
  });
  // Queued, as the second click still counts as one of its own and would drop the page.
  connect(
      d->bar, &QTabBar::tabBarDoubleClicked, this, [this] { setFolded(!d->folded); }, Qt::QueuedConnection);
  connect(d->foldButton, &QToolButton::clicked, this, [this] { setFolded(!d->folded); });
  qApp->installEventFilter(this);
}

Ribbon::~Ribbon() = default;

void Ribbon::setTabs(const QList<RibbonTab>& tabs) {
  const QSignalBlocker quiet(d->bar);
  const QString shownBefore = d->bar->tabText(d->bar->currentIndex());
  for (RibbonPage* page : std::exchange(d->pages, {}))
    if (page) page->deleteLater();
  while (d->bar->count() > 0) d->bar->removeTab(0);
  d->tabs.clear();
  for (const RibbonTab& tab : tabs) {
    RibbonTab shown{tab.caption, {}};
    for (const RibbonGroup& group : tab.groups)
      if (!group.tools.isEmpty()) shown.groups.append(group);
    if (shown.groups.isEmpty()) continue;
    d->tabs.append(shown);
    d->bar->addTab(plainCaption(tab.caption));
  }
  for (int tab = 0; tab < d->bar->count(); ++tab)
    if (d->bar->tabText(tab) == shownBefore) d->bar->setCurrentIndex(tab);
  d->pages.resize(d->tabs.size());
  d->showPage();
}

const QList<RibbonTab>& Ribbon::tabs() const { return d->tabs; }

void Ribbon::setFolded(bool folded) {
  d->folded = folded;
  d->popup->close();
  d->foldButton->setArrowType(folded ? Qt::DownArrow : Qt::UpArrow);
  d->foldButton->setToolTip(folded ? "Luôn hiện thanh lệnh" : "Thu gọn thanh lệnh");
  d->showPage();
  updateGeometry();
}

void Ribbon::setColour(const QColor& colour) {
  QPalette tinted;
  if (colour.isValid())
    tinted.setColor(QPalette::Window, blend(colour, tinted.color(QPalette::Window), 0.18));
  setPalette(tinted);
}

QSize Ribbon::sizeHint() const {
  return {d->bar->sizeHint().width(), d->bar->sizeHint().height() + (d->folded ? 0 : d->pageHeight())};
}

QSize Ribbon::minimumSizeHint() const { return {40 * fontMetrics().averageCharWidth(), sizeHint().height()}; }

void Ribbon::resizeEvent(QResizeEvent*) {
  const QSize button = d->foldButton->sizeHint();
  const int height = d->bar->sizeHint().height();
  d->bar->setGeometry(0, 0, std::min(d->bar->sizeHint().width(), width() - button.width()), height);
  d->foldButton->setGeometry(width() - button.width(), 0, button.width(), height);
  d->showPage();
}

bool Ribbon::eventFilter(QObject* watched, QEvent* event) {
  // Alt, pressed and let go alone, shows the key tips.
  const auto type = event->type();
  if (type == QEvent::MouseButtonPress) {
    d->altAlone = false;
    if (d->tips.isShown()) d->tips.clear();
  } else if (type == QEvent::KeyPress || type == QEvent::ShortcutOverride) {
    d->altAlone = static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt;
  } else if (type == QEvent::KeyRelease && d->altAlone &&
             static_cast<QKeyEvent*>(event)->key() == Qt::Key_Alt) {
    auto* widget = qobject_cast<QWidget*>(watched);
    if (!widget || widget->window() != window()) return false;
    d->altAlone = false;
    if (d->tips.isShown()) {
      d->leave();
    } else {
      if (!hasFocus()) d->focusBefore = QApplication::focusWidget();
      setFocus(Qt::ShortcutFocusReason);
      d->showTabTips();
    }
    return true;
  }
  return false;
}

void Ribbon::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape) {
    d->leave();
    emit escaped();
  } else if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right) {
    const int step = event->key() == Qt::Key_Right ? 1 : -1;
    d->bar->setCurrentIndex(std::clamp(d->bar->currentIndex() + step, 0, d->bar->count() - 1));
    d->showTabTips();
  } else if (event->key() == Qt::Key_Down) {
    d->showToolTips();
  } else if (event->text().isEmpty() || !d->tips.type(event->text().front())) {
    QWidget::keyPressEvent(event);
  }
}

void Ribbon::focusOutEvent(QFocusEvent* event) {
  d->tips.clear();
  QWidget::focusOutEvent(event);
}

}  // namespace ui
