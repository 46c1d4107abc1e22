#include "widgets/combolist.h"

#include <QEvent>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QStylePainter>
#include <QToolTip>
#include <QWheelEvent>

#include "widgets/combomodel.h"
#include "widgets/combopopup.h"
#include "widgets/composing.h"
#include "widgets/progress.h"

namespace ui {
namespace {

/// Codes of the database compare without regard to letter case and the blanks that pad them.
bool sameCode(QStringView one, QStringView other) {
  const auto trimmedEnd = [](QStringView code) {
    while (code.endsWith(u' ')) code.chop(1);
    return code;
  };
  return trimmedEnd(one).compare(trimmedEnd(other), Qt::CaseInsensitive) == 0;
}

}  // namespace

ComboList::ComboList(QWidget* parent) : QComboBox(parent), model_(new ComboModel(this)) {
  setModel(model_);
  setInsertPolicy(NoInsert);
  setFocusPolicy(Qt::StrongFocus);  // the wheel over a form doesn't enter its boxes
  setAttribute(Qt::WA_InputMethodEnabled);
  connect(this, &QComboBox::activated, this, [this](int row) {
    showWaiting();
    emit chosen(model_->items().value(row));
  });
}

ComboList::~ComboList() = default;

void ComboList::setItems(const ComboItems& items) {
  hidePopup();
  const int before = currentIndex();
  {
    const QSignalBlocker quiet(this);  // the base class chooses the first line by itself
    model_->setItems(items);
    setCurrentIndex(-1);
  }
  if (before != -1) emit currentIndexChanged(-1);
  updateGeometry();
}

void ComboList::addItem(const ComboItem& item) {
  const int chosenRow = currentIndex();
  const QSignalBlocker quiet(this);
  model_->append(item);
  setCurrentIndex(chosenRow);
  updateGeometry();
}

const ComboItems& ComboList::items() const { return model_->items(); }

void ComboList::setHeader(const QStringList& captions) { model_->header = captions; }

ComboItem ComboList::current() const { return model_->items().value(currentIndex()); }

bool ComboList::select(int row) {
  setCurrentIndex(row);
  return row >= 0;
}

bool ComboList::selectKey(const QString& key) {
  const ComboItems& all = items();
  const auto found = std::find_if(all.begin(), all.end(), [&](const ComboItem& item) {
    return !item.heading && sameCode(item.key, key);
  });
  return select(found == all.end() ? -1 : int(found - all.begin()));
}

bool ComboList::selectNumber(int number) {
  const ComboItems& all = items();
  const auto found = std::find_if(
      all.begin(), all.end(), [&](const ComboItem& item) { return !item.heading && item.number == number; });
  return select(found == all.end() ? -1 : int(found - all.begin()));
}

bool ComboList::selectText(const QString& text, bool wholeText) {
  if (!wholeText) return select(model_->best(text));
  const ComboItems& all = items();
  const auto found = std::find_if(all.begin(), all.end(), [&](const ComboItem& item) {
    return !item.heading && sameCode(item.text, text);
  });
  return select(found == all.end() ? -1 : int(found - all.begin()));
}

void ComboList::setTickMode(bool on) {
  model_->ticking = on;
  model_->clearTicks();
  setCurrentIndex(-1);
  update();
}

QStringList ComboList::tickedKeys() const {
  QStringList keys;
  for (const ComboItem& item : tickedItems())
    if (!item.key.isEmpty()) keys.append(item.key);
  return keys;
}

ComboItems ComboList::tickedItems() const {
  ComboItems ticked;
  for (int row = 0; row < items().size(); ++row)
    if (model_->isTicked(row) && !items()[row].heading) ticked.append(items()[row]);
  return ticked;
}

void ComboList::setTickedKeys(const QStringList& keys) {
  model_->clearTicks();
  QSet<QString> wanted;
  for (const QString& key : keys) wanted.insert(key.trimmed().toLower());
  for (int row = 0; row < items().size(); ++row)
    if (!items()[row].key.isEmpty() && wanted.contains(items()[row].key.trimmed().toLower()))
      model_->setTicked(row, true);
  update();
}

void ComboList::choose(int row) {
  setCurrentIndex(row);
  emit activated(row);
  emit textActivated(itemText(row));
}

void ComboList::showPopup() {
  if (popup_ || count() == 0) return;
  popup_ = new ComboPopup(*this, *model_);
  connect(popup_, &ComboPopup::closed, this, [this] {
    popup_.clear();
    updateMicroFocus();
    emit closed();
  });
  connect(popup_, &ComboPopup::picked, this, [this](int row, int key) {
    choose(row);
    emit picked(key);
  });
  connect(popup_, &ComboPopup::ticked, this, [this](int row) {
    model_->setTicked(row, !model_->isTicked(row));
    update();
    emit ticksChanged();
  });
  popup_->open(currentIndex());
}

void ComboList::hidePopup() {
  if (popup_) popup_->close();
}

bool ComboList::isOpen() const { return popup_; }

QSize ComboList::sizeHint() const {
  const QFontMetrics metrics = fontMetrics();
  const int letter = metrics.averageCharWidth();
  const int text = std::clamp(metrics.horizontalAdvance(model_->widestText(0)), 10 * letter, 40 * letter);
  QStyleOptionComboBox option;
  initStyleOption(&option);
  return style()->sizeFromContents(QStyle::CT_ComboBox, &option, {text + letter, metrics.height()}, this);
}

QSize ComboList::minimumSizeHint() const {
  return {std::min(sizeHint().width(), 16 * fontMetrics().averageCharWidth()), sizeHint().height()};
}

QString ComboList::shownText() const {
  if (!model_->ticking) return currentText();
  QStringList texts;
  for (int row = 0; row < items().size(); ++row) {
    if (!model_->isTicked(row)) continue;
    texts.append(items()[row].text);
    row = model_->lastMember(row);  // a ticked group stands for its members
  }
  return texts.join(QStringLiteral(", "));
}

bool ComboList::event(QEvent* event) {
  if (popup_ && popup_->takes(*event)) return true;
  if (event->type() == QEvent::ToolTip && toolTip().isEmpty() && !isEditable()) {
    // A text too long for the box is shown whole.
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const QRect room =
        style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    const QString text = shownText();
    const bool fits = fontMetrics().horizontalAdvance(text) <= room.width();
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), fits ? QString() : text, this);
    return true;
  }
  return QComboBox::event(event);
}

void ComboList::paintEvent(QPaintEvent* event) {
  if (isEditable()) {
    QComboBox::paintEvent(event);
    return;
  }
  QStylePainter painter(this);
  QStyleOptionComboBox option;
  initStyleOption(&option);
  painter.drawComplexControl(QStyle::CC_ComboBox, option);
  QString text = shownText();
  if (text.isEmpty()) {
    text = placeholderText();
    option.palette.setBrush(QPalette::ButtonText, option.palette.placeholderText());
  }
  const QRect room =
      style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
  option.currentText = fontMetrics().elidedText(text, Qt::ElideRight, room.width() - 2);
  painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}

void ComboList::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton && !(isEditable() && lineEdit()->geometry().contains(event->pos())))
    showPopup();
}

void ComboList::wheelEvent(QWheelEvent* event) {
  // Scrolling a form must not change the boxes that the pointer passes.
  if (hasFocus() && !model_->ticking) {
    QComboBox::wheelEvent(event);
  } else {
    event->ignore();
  }
}

void ComboList::keyPressEvent(QKeyEvent* event) {
  const bool plain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
  const QString letters = event->text();
  if (!isEditable() && plain && !letters.isEmpty() && letters.front().isPrint() && letters != u" ")
    return openWith(*event);
  if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
    emit picked(event->key());
    if (!isEditable()) return event->ignore();  // some desktops would have it open the list
  }
  const bool moves = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down;
  if (model_->ticking && (moves || letters == u" ")) {
    showPopup();
    return;
  }
  QComboBox::keyPressEvent(event);
}

void ComboList::inputMethodEvent(QInputMethodEvent* event) {
  if (isEditable()) return QComboBox::inputMethodEvent(event);
  const QString& given = event->commitString();
  if (given == u" ") return showPopup();
  if (!given.isEmpty() || !event->preeditString().isEmpty()) openWith(*event);
}

QVariant ComboList::inputMethodQuery(Qt::InputMethodQuery query) const {
  if (isEditable()) return QComboBox::inputMethodQuery(query);
  const QVariant typed = popup_ ? popup_->inputMethodQuery(query) : aroundNewWord(query);
  return typed.isValid() ? typed : QComboBox::inputMethodQuery(query);
}

void ComboList::openWith(QEvent& typed) {
  showPopup();
  if (popup_) popup_->typeAhead(typed);
}

}  // namespace ui
