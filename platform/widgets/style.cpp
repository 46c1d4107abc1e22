#include "widgets/style.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QProxyStyle>
#include <QRadioButton>
#include <QStyleOption>
#include <QTabBar>
#include <QToolButton>

#include "widgets/combolist.h"
#include "widgets/composedtext.h"
#include "widgets/composing.h"
#include "widgets/icons.h"
#include "widgets/keysback.h"
#include "widgets/vietnamese.h"

namespace ui {
namespace {

const QColor kCalmBlue(0x2b, 0x74, 0xc4);
const QColor kInk(0x1f, 0x2a, 0x37);
constexpr double kCorner = 3;

QColor accent = kCalmBlue;

QPalette lightPalette() {
  QPalette palette;
  const QColor window = blend(accent, QColor(0xf4, 0xf5, 0xf7), 0.04);
  const auto set = [&](QPalette::ColorRole role, const QColor& colour) { palette.setColor(role, colour); };
  set(QPalette::Window, window);
  set(QPalette::WindowText, kInk);
  set(QPalette::Base, Qt::white);
  set(QPalette::AlternateBase, blend(accent, Qt::white, 0.04));
  set(QPalette::Text, kInk);
  set(QPalette::Button, blend(accent, QColor(0xfc, 0xfc, 0xfd), 0.02));
  set(QPalette::ButtonText, kInk);
  set(QPalette::BrightText, Qt::white);
  set(QPalette::Light, Qt::white);
  set(QPalette::Midlight, blend(kInk, window, 0.08));
  set(QPalette::Mid, blend(kInk, window, 0.25));
  set(QPalette::Dark, blend(kInk, window, 0.45));
  set(QPalette::Highlight, accent);
  set(QPalette::HighlightedText, accent.lightnessF() > 0.7 ? kInk : QColor(Qt::white));
  set(QPalette::Link, accent);
  set(QPalette::PlaceholderText, blend(kInk, Qt::white, 0.5));
  set(QPalette::ToolTipBase, QColor(0xff, 0xfb, 0xe8));
  set(QPalette::ToolTipText, kInk);
  for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
    palette.setColor(QPalette::Disabled, role, blend(kInk, window, 0.45));
  palette.setColor(QPalette::Disabled, QPalette::Base, window);
  palette.setColor(QPalette::Disabled, QPalette::Highlight, blend(kInk, window, 0.3));
  return palette;
}

/// Boxes that XFCE and GNOME let Enter press. Our own lists see to it themselves, and in a cell, as among a
/// printer's options, it ends the entry.
bool isPressedByEnter(const QWidget* widget) {
  const QWidget* holder = widget->parentWidget();
  if (holder && qobject_cast<const QAbstractItemView*>(holder->parentWidget())) return false;
  return qobject_cast<const QCheckBox*>(widget) || qobject_cast<const QRadioButton*>(widget) ||
         qobject_cast<const QGroupBox*>(widget) ||
         (qobject_cast<const QComboBox*>(widget) && !qobject_cast<const ComboList*>(widget));
}

/// Fusion with flat surfaces and thin lines. Everything else, and every measure that isn't named here, is
/// Fusion's.
class CalmStyle : public QProxyStyle {
 public:
  CalmStyle() : QProxyStyle("Fusion") {}

  int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
    const int line = (widget ? widget->fontMetrics() : QFontMetrics(QApplication::font())).height();
    switch (metric) {
      case PM_SmallIconSize:
      case PM_ButtonIconSize:
      case PM_ListViewIconSize:
      case PM_TabBarIconSize:
        return line + line / 8;
      case PM_ToolBarIconSize:
        return line + line / 4;
      case PM_LargeIconSize:
        return 2 * line;
      case PM_ScrollBarExtent:
        return line * 7 / 8;
      case PM_IndicatorWidth:
      case PM_IndicatorHeight:
      case PM_ExclusiveIndicatorWidth:
      case PM_ExclusiveIndicatorHeight:
        return line - 1;
      case PM_TabBarTabHSpace:
        return line;
      case PM_TreeViewIndentation:  // six levels down stand the classes, whose names are long
        return line * 3 / 4;
      case PM_SplitterWidth:
        return std::max(5, line / 3);
      default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
  }

  /// Tips are labels, too.
  void polish(QWidget* widget) override {
    QProxyStyle::polish(widget);
    composeLetters(widget);
    if (isPressedByEnter(widget)) widget->installEventFilter(this);
    // KDE names some buttons in words of its own, which it has in English only.
    if (const auto* box = qobject_cast<QDialogButtonBox*>(widget))
      for (QAbstractButton* button : box->buttons())
        button->setText(QCoreApplication::translate("", button->text().toUtf8()));
    auto* label = qobject_cast<QLabel*>(widget);
    if (!label) return;
    // Strangers write names and addresses: only a label that says so takes its text for HTML, which can open
    // any file.
    if (label->textFormat() == Qt::AutoText) label->setTextFormat(Qt::PlainText);
    // Many fonts leave no room over a capital with two accents, and a label would cut them off.
    if (label->frameWidth() > 0 || !label->contentsMargins().isNull()) return;
    const QFontMetrics font = label->fontMetrics();
    label->setContentsMargins(0, std::max(0, -font.tightBoundingRect("Ẩ").top() - font.ascent()), 0, 0);
  }
  using QProxyStyle::polish;

  /// Enter is the dialog's, as on KDE, unless a list takes what is typed.
  bool eventFilter(QObject* box, QEvent* event) override {
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    const auto* list = qobject_cast<QComboBox*>(box);
    if ((key != Qt::Key_Return && key != Qt::Key_Enter) || (list && list->isEditable())) return false;
    event->ignore();
    return true;
  }

  QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                         const QWidget* widget) const override {
    QSize result = QProxyStyle::sizeFromContents(type, option, size, widget);
    const int line = option->fontMetrics.height();
    if (type == CT_ItemViewItem) result.rheight() = std::max(result.height(), line * 7 / 5);
    if (type == CT_PushButton) result.rwidth() = std::max(result.width(), size.width() + line * 3 / 2);
    return result;
  }

  /// Boxes and file lists show the program's own pictures.
  QIcon standardIcon(StandardPixmap picture, const QStyleOption* option,
                     const QWidget* widget) const override {
    static const std::map<StandardPixmap, const char*> own = {
        {SP_MessageBoxQuestion, "help"},  {SP_MessageBoxInformation, "info"},
        {SP_MessageBoxCritical, "error"}, {SP_MessageBoxWarning, "warning"},
        {SP_DirIcon, "folder"},           {SP_DirClosedIcon, "folder"},
        {SP_DirOpenIcon, "folder"},       {SP_FileDialogBack, "left"},
        {SP_FileDialogToParent, "up"},    {SP_ArrowBack, "left"},
        {SP_ArrowForward, "right"},       {SP_ArrowUp, "up"},
        {SP_LineEditClearButton, "clear"}};
    const auto found = own.find(picture);
    return found == own.end() ? QProxyStyle::standardIcon(picture, option, widget) : icon(found->second);
  }

  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* data) const override {
    switch (hint) {
      case SH_Menu_KeyboardSearch:  // typing goes to the item that begins so
        return 1;
      case SH_Widget_Animate:
      case SH_Widget_Animation_Duration:
      case SH_EtchDisabledText:
      case SH_DialogButtonBox_ButtonsHaveIcons:
        return 0;
      case SH_DialogButtonLayout:  // the same on every desktop
        return QDialogButtonBox::WinLayout;
      case SH_TabBar_ElideMode:
        return Qt::ElideNone;
      default:
        return QProxyStyle::styleHint(hint, option, widget, data);
    }
  }

  void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override {
    const QPalette& palette = option->palette;
    const bool enabled = option->state & State_Enabled;
    const bool hover = enabled && (option->state & State_MouseOver);
    const bool down = option->state & (State_Sunken | State_On);
    const bool focus = option->state & State_HasFocus;
    const QColor line = palette.color(QPalette::Mid), back = palette.color(QPalette::Button);
    switch (element) {
      case PE_PanelButtonCommand: {
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
        const bool leads = button && (button->features & QStyleOptionButton::DefaultButton);
        QColor fill = down ? blend(accent, back, 0.22) : hover ? blend(accent, back, 0.1) : back;
        if (leads && !down && !hover) fill = blend(accent, back, 0.06);
        box(painter, option->rect, enabled ? fill : palette.color(QPalette::Window),
            (focus || leads) && enabled ? accent : line);
        return;
      }
      case PE_PanelButtonTool:
        if (!(option->state & State_AutoRaise) || down || hover || focus)
          box(painter, option->rect,
              down    ? blend(accent, back, 0.22)
              : hover ? blend(accent, back, 0.12)
                      : back,
              down || hover || focus ? blend(accent, back, 0.5) : line);
        return;
      case PE_FrameLineEdit:
        box(painter, option->rect, Qt::transparent, focus && enabled ? accent : line);
        return;
      case PE_PanelLineEdit: {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        if (frame && frame->lineWidth > 0) {
          box(painter, option->rect, palette.color(QPalette::Base), focus && enabled ? accent : line);
        } else {
          painter->fillRect(option->rect, palette.brush(QPalette::Base));
        }
        return;
      }
      case PE_Frame:
      case PE_FrameMenu:
        painter->save();
        painter->setPen(line);
        painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
        painter->restore();
        return;
      case PE_IndicatorCheckBox:
        drawTick(option, painter);
        return;
      case PE_IndicatorArrowDown:
        if (const auto* button = qobject_cast<const QToolButton*>(widget);
            button && button->toolButtonStyle() != Qt::ToolButtonTextUnderIcon) {
          QStyleOption arrow(*option);
          arrow.rect.moveTop((button->height() - arrow.rect.height()) / 2);  // not below the caption
          return QProxyStyle::drawPrimitive(element, &arrow, painter, widget);
        }
        break;
      case PE_IndicatorTabClose:
        if (hover) box(painter, option->rect, blend(accent, back, 0.2), Qt::transparent);
        icon("clear").paint(painter, option->rect.adjusted(1, 1, -1, -1));
        return;
      case PE_IndicatorToolBarSeparator:
        painter->fillRect(
            QRect(option->rect.center().x(), option->rect.top() + 3, 1, option->rect.height() - 6),
            palette.color(QPalette::Midlight).darker(108));
        return;
      default:
        break;
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
  }

  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override {
    switch (element) {
      case CE_HeaderSection:
        drawHeader(option, painter);
        return;
      case CE_TabBarTabShape:
        if (const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option)) {
          drawTab(*tab, painter);
          return;
        }
        break;
      case CE_ProgressBarGroove:
        box(painter, option->rect, option->palette.color(QPalette::Base),
            option->palette.color(QPalette::Mid));
        return;
      case CE_ProgressBarContents:
        if (const auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option);
            bar && bar->maximum > bar->minimum) {
          QRect done = option->rect.adjusted(1, 1, -1, -1);
          done.setWidth(
              int(qint64(done.width()) * (bar->progress - bar->minimum) / (bar->maximum - bar->minimum)));
          painter->fillRect(done, blend(accent, Qt::white, 0.35));
          return;
        }
        break;
      case CE_ProgressBarLabel:
        if (const auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option)) {
          drawItemText(painter, option->rect, Qt::AlignCenter, option->palette, true, bar->text,
                       QPalette::Text);
          return;
        }
        break;
      case CE_Splitter: {
        const QPoint middle = option->rect.center();
        const bool upright = option->rect.height() > option->rect.width();
        painter->fillRect(
            upright ? QRect(middle.x(), middle.y() - 12, 2, 24) : QRect(middle.x() - 12, middle.y(), 24, 2),
            option->state & State_MouseOver ? accent : option->palette.color(QPalette::Mid));
        return;
      }
      default:
        break;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
  }

 private:
  static void box(QPainter* painter, const QRect& rect, const QColor& fill, const QColor& line,
                  double corner = kCorner) {
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(line);
    painter->setBrush(fill);
    painter->drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), corner, corner);
    painter->restore();
  }

  static void drawTick(const QStyleOption* option, QPainter* painter) {
    const bool enabled = option->state & State_Enabled, set = option->state & (State_On | State_NoChange);
    const QRectF rect(option->rect);
    const QColor line = option->palette.color(QPalette::Dark);
    const QColor fill = !set ? option->palette.color(QPalette::Base) : enabled ? accent : line;
    // Rounder ones would look like radio buttons.
    box(painter, option->rect, fill, set ? fill : option->state & State_MouseOver ? accent : line, 1.5);
    if (!set) return;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(Qt::white, rect.width() / 7, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    const auto at = [&](double x, double y) {
      return QPointF(rect.left() + x * rect.width(), rect.top() + y * rect.height());
    };
    if (option->state & State_NoChange) {
      painter->drawLine(at(0.25, 0.5), at(0.75, 0.5));
    } else {
      const QPointF tick[] = {at(0.24, 0.52), at(0.43, 0.71), at(0.77, 0.3)};
      painter->drawPolyline(tick, 3);
    }
    painter->restore();
  }

  static void drawHeader(const QStyleOption* option, QPainter* painter) {
    const QColor window = option->palette.color(QPalette::Window);
    const bool marked = option->state & (State_Sunken | State_On), hover = option->state & State_MouseOver;
    const QRect& rect = option->rect;
    painter->fillRect(rect, blend(accent, window, marked ? 0.2 : hover ? 0.12 : 0.06));
    painter->fillRect(QRect(rect.right(), rect.top(), 1, rect.height()), blend(kInk, window, 0.15));
    painter->fillRect(QRect(rect.left(), rect.bottom(), rect.width(), 1), blend(kInk, window, 0.25));
  }

  static void drawTab(const QStyleOptionTab& tab, QPainter* painter) {
    const bool chosen = tab.state & State_Selected, hover = tab.state & State_MouseOver;
    const QColor window = tab.palette.color(QPalette::Window);
    const bool under = tab.shape == QTabBar::RoundedSouth || tab.shape == QTabBar::TriangularSouth;
    const QRect& rect = tab.rect;
    if (chosen || hover)
      painter->fillRect(rect, chosen ? tab.palette.color(QPalette::Base) : blend(accent, window, 0.08));
    if (chosen)
      painter->fillRect(QRect(rect.left(), under ? rect.bottom() - 1 : rect.top(), rect.width(), 2), accent);
    painter->fillRect(QRect(rect.right(), rect.top() + 5, 1, rect.height() - 10), blend(kInk, window, 0.12));
  }
};

}  // namespace

QColor blend(const QColor& over, const QColor& under, double share) {
  const auto mix = [share](int one, int other) {
    return int(std::lround(one * share + other * (1 - share)));
  };
  return {mix(over.red(), under.red()), mix(over.green(), under.green()), mix(over.blue(), under.blue())};
}

QColor accentColour() { return accent; }

void applyStyle(const QColor& colour) {
  accent = colour.isValid() ? colour : kCalmBlue;
  speakVietnamese();
  followComposing();
  bringKeysBack();
  QApplication::setKeyboardInputInterval(1000);  // who looks for a line has to look for the keys, too
  QApplication::setStyle(new CalmStyle);
  // As compact as a desktop's usual font; each of these has all Vietnamese letters. Set behind the style,
  // which brings the desktop's own fonts for buttons and menus.
  QApplication::setFont(QFont(QStringList{"Segoe UI", "Arimo"}, 9));
  // Or KDE would put its colours over these when the user changes them. The windows' frames still follow it.
  qApp->setProperty("KDE_COLOR_SCHEME_PATH", "kdeglobals");
  QPalette palette = lightPalette();
  QApplication::setPalette(palette);
  // In lists and menus the chosen line is tinted, so that pictures and colours on it stay what they are.
  palette.setColor(QPalette::Highlight, blend(accent, Qt::white, 0.22));
  palette.setColor(QPalette::HighlightedText, kInk);
  for (const char* views : {"QAbstractItemView", "QMenu"}) QApplication::setPalette(palette, views);
}

}  // namespace ui
