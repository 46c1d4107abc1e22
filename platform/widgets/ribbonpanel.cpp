#include "widgets/ribbonpanel.h"

#include "widgets/icons.h"
#include "widgets/style.h"

namespace ui {
namespace {

constexpr int kRows = 3;  ///< of small tools; a large one is as high
constexpr int kEdge = 5;

int rowHeight(const QFontMetrics& metrics) { return metrics.height() + 7; }

/// Breaks a caption where its two lines come out narrow. Most Vietnamese words have two syllables, so a break
/// behind an even number of them reads better and may cost some width.
QString inTwoLines(const QString& caption, const QFontMetrics& metrics) {
  const int letter = metrics.averageCharWidth();
  qsizetype best = -1, syllables = 0;
  int narrowest = std::max(metrics.horizontalAdvance(caption), 8 * letter);
  for (qsizetype blank = caption.indexOf(u' '); blank > 0; blank = caption.indexOf(u' ', blank + 1)) {
    const int width = std::max(metrics.horizontalAdvance(caption.left(blank)),
                               metrics.horizontalAdvance(caption.mid(blank + 1))) +
                      (++syllables % 2 == 0 ? 0 : 4 * letter);
    if (width < narrowest) narrowest = width, best = blank;
  }
  return best < 0 ? caption + "\n " : caption.left(best) + u'\n' + caption.mid(best + 1);
}

}  // namespace

int RibbonPanel::heightFor(const QFontMetrics& metrics) {
  return kRows * rowHeight(metrics) + metrics.height() + 2 * kEdge;
}

RibbonPanel::RibbonPanel(const RibbonGroup& group, QWidget* parent) : QWidget(parent), group_(group) {
  for (const Tool& tool : group_.tools)
    if (tool.kind != Tool::Kind::Separator) tools_.append(makeButton(tool));
  folded_ = makeButton({.kind = Tool::Kind::Menu,
                        .caption = group.caption,
                        .icon = group.tools.value(0).icon,
                        .tools = group.tools});
  for (const Look look : {Look::Large, Look::Small, Look::Folded})
    widths_[size_t(look)] = arrange(look, true);
}

QToolButton* RibbonPanel::makeButton(const Tool& tool) {
  auto* button = new QToolButton(this);
  button->setAutoRaise(true);
  button->setFocusPolicy(Qt::NoFocus);
  button->setIcon(icon(tool.icon));
  button->setEnabled(tool.enabled);
  button->setToolTip(tool.tip);
  button->setCheckable(tool.kind == Tool::Kind::Tick);
  button->setChecked(tool.ticked);
  button->setProperty("caption", tool.caption);
  if (tool.kind == Tool::Kind::Menu) {
    QMenu* menu =
        CommandBar::menu(tool.tools, [this](const Tool& chosen) { emit triggered(chosen); }).release();
    menu->setParent(button, menu->windowFlags());
    button->setMenu(menu);
    button->setPopupMode(QToolButton::InstantPopup);
  } else {
    connect(button, &QToolButton::clicked, this, [this, tool](bool ticked) {
      Tool chosen = tool;
      chosen.ticked = ticked;
      emit triggered(chosen);
    });
  }
  return button;
}

void RibbonPanel::dress(QToolButton* button, const QString& caption, bool large) const {
  const int small = style()->pixelMetric(QStyle::PM_SmallIconSize);
  const int size = large ? 2 * fontMetrics().height() : small;
  button->setIconSize({size, size});
  button->setToolButtonStyle(large ? Qt::ToolButtonTextUnderIcon : Qt::ToolButtonTextBesideIcon);
  button->setText(plainCaption(large ? inTwoLines(caption, fontMetrics()) : caption));
}

int RibbonPanel::arrange(Look look, bool measureOnly) {
  const int row = rowHeight(fontMetrics());
  const bool large = look != Look::Small;
  const QList<QToolButton*> shown = look == Look::Folded ? QList<QToolButton*>{folded_} : tools_;
  int x = kEdge, column = 0;
  for (qsizetype i = 0; i < shown.size(); ++i) {
    dress(shown[i], shown[i]->property("caption").toString(), large);
    const int width = shown[i]->sizeHint().width();
    if (large) {
      if (!measureOnly) shown[i]->setGeometry(x, kEdge, width, kRows * row);
      x += width;
      continue;
    }
    // Small tools stand in columns, each as wide as its longest caption.
    const qsizetype place = i % kRows;
    column = std::max(place == 0 ? 0 : column, width);
    if (!measureOnly) shown[i]->setGeometry(x, kEdge + int(place) * row, width, row);
    if (place == kRows - 1 || i + 1 == shown.size()) x += column;
  }
  const int caption = fontMetrics().horizontalAdvance(group_.caption) + 2 * kEdge;
  return std::max(x + kEdge, look == Look::Folded ? 0 : caption);
}

void RibbonPanel::setLook(Look look) {
  arrange(look, false);
  for (QToolButton* tool : std::as_const(tools_)) tool->setVisible(look != Look::Folded);
  folded_->setVisible(look == Look::Folded);
}

QList<QToolButton*> RibbonPanel::buttons() const {
  return folded_->isHidden() ? tools_ : QList<QToolButton*>{folded_};
}

void RibbonPanel::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  const QColor window = palette().color(QPalette::Window), ink = palette().color(QPalette::WindowText);
  painter.setPen(blend(ink, window, 0.15));
  painter.drawLine(width() - 1, kEdge, width() - 1, height() - kEdge);
  if (!folded_->isHidden()) return;
  painter.setPen(blend(ink, window, 0.6));
  painter.drawText(rect().adjusted(0, 0, 0, -2), Qt::AlignHCenter | Qt::AlignBottom, group_.caption);
}

}  // namespace ui
