#include "widgets/combopopup.h"

#include <QAbstractItemView>
#include <QEvent>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QScreen>
#include <QSortFilterProxyModel>
#include <QStyleOption>
#include <QStyleOptionViewItem>
#include <QStyledItemDelegate>
#include <QTreeView>
#include <QWindow>

#include "widgets/combomodel.h"
#include "widgets/composing.h"

namespace ui {
namespace {

constexpr int kVisibleRows = 16;

/// Draws headings as readable as the rest and members of a group a step to the right.
class RowDelegate : public QStyledItemDelegate {
 public:
  RowDelegate(const ComboModel& model, QObject* parent) : QStyledItemDelegate(parent), model_(model) {}

  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    return {QStyledItemDelegate::sizeHint(option, index).width(), option.fontMetrics.height() * 8 / 5};
  }

 protected:
  void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
    QStyledItemDelegate::initStyleOption(option, index);
    option->state |= QStyle::State_Enabled;
    option->state &= ~QStyle::State_HasFocus;
    if (index.column() != 0) return;
    const auto* rows = static_cast<const QSortFilterProxyModel*>(index.model());
    option->text.prepend(QString(3 * model_.depth(rows->mapToSource(index).row()), u' '));
  }

 private:
  const ComboModel& model_;
};

/// Years and codes begin with four digits.
bool mayBeMark(const QString& typed) {
  const QString begin = typed.left(4);
  return std::ranges::none_of(typed, [](QChar one) { return one.isLetter(); }) &&
         (begin.size() < 4 || !std::ranges::all_of(begin, [](QChar one) { return one.isDigit(); }));
}

bool isOneOf(const QKeyEvent& event, std::initializer_list<Qt::Key> keys) {
  return std::ranges::find(keys, event.key()) != keys.end();
}

/// Ctrl with a letter that no line of text has a use for, such as "Lưu" and "Thêm".
bool isForWindow(const QKeyEvent& key) {
  using Keys = QKeySequence;
  const bool hasLetter = key.key() >= Qt::Key_A && key.key() <= Qt::Key_Z;
  return hasLetter && key.modifiers() & Qt::ControlModifier &&
         std::ranges::none_of(
             std::array{Keys::Copy, Keys::Cut, Keys::Paste, Keys::Undo, Keys::Redo, Keys::SelectAll},
             [&](Keys::StandardKey own) { return key.matches(own); });
}

}  // namespace

/// The lines that fit what was typed.
class ComboPopup::Rows : public QSortFilterProxyModel {
 public:
  Rows(ComboModel& model, QObject* parent) : QSortFilterProxyModel(parent), shown_(model.fitting({})) {
    setSourceModel(&model);
  }
  void show(const QBitArray& rows) {
    shown_ = rows;
    invalidateRowsFilter();
  }

 protected:
  bool filterAcceptsRow(int row, const QModelIndex&) const override { return shown_.testBit(row); }

 private:
  QBitArray shown_;
};

ComboPopup::ComboPopup(ComboList& combo, ComboModel& model)
    : QFrame(&combo, Qt::ToolTip),
      combo_(combo),
      model_(model),
      rows_(new Rows(model, this)),
      search_(new QLineEdit(this)),
      view_(new QTreeView(this)),
      halt_(view_, [this] { return lastLine(); }) {
  setAttribute(Qt::WA_DeleteOnClose);
  setFrameShape(QFrame::StyledPanel);

  search_->setPlaceholderText("Gõ để tìm");
  if (model.rowCount() <= kVisibleRows) search_->setFixedHeight(0);  // out of sight, it still takes the keys
  search_->setFocusPolicy(Qt::NoFocus);

  view_->setModel(rows_);
  view_->setItemDelegate(new RowDelegate(model, view_));
  view_->setFrameShape(QFrame::NoFrame);
  view_->setFocusPolicy(Qt::NoFocus);
  view_->setMinimumHeight(1);  // few lines are lower than scroll bars want it
  view_->setRootIsDecorated(false);
  view_->setUniformRowHeights(true);
  view_->setAllColumnsShowFocus(true);
  view_->setMouseTracking(true);
  view_->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
  view_->header()->setStretchLastSection(true);
  view_->header()->setSectionsMovable(false);
  view_->setHeaderHidden(model.header.isEmpty());

  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(1, 1, 1, 1);
  layout->setSpacing(0);
  layout->addWidget(search_);
  layout->addWidget(view_);

  connect(search_, &QLineEdit::textChanged, this, &ComboPopup::narrow);
  connect(view_, &QTreeView::clicked, this, [this](const QModelIndex& index) { take(index); });
  connect(qApp, &QApplication::focusChanged, this, [this](const QWidget*, const QWidget* now) {
    setVisible(now == &combo_ || (now && now->isAncestorOf(&combo_)));
  });
  qApp->installEventFilter(this);
}

ComboPopup::~ComboPopup() = default;

int ComboPopup::fitColumns() {
  const int margin = view_->fontMetrics().averageCharWidth() * 3;
  int total = 0;
  for (int column = 0; column < model_.columnCount(); ++column) {
    QFont bold = view_->font();
    bold.setBold(true);  // headings and captions are
    int width = QFontMetrics(bold).horizontalAdvance(model_.widestText(column)) + margin;
    if (column == 0)
      width += 2 * margin + (model_.ticking ? view_->style()->pixelMetric(QStyle::PM_IndicatorWidth) : 0);
    view_->setColumnWidth(column, width);
    total += width;
  }
  return total;
}

void ComboPopup::open(int row) {
  const QRect screen = combo_.screen()->availableGeometry();
  const QRect box(combo_.mapToGlobal(QPoint(0, 0)), combo_.size());
  const bool isLong = model_.rowCount() > kVisibleRows;
  const int scrollBar = isLong ? view_->style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0;
  const int edge = 2 * (frameWidth() + 1);
  const int wanted = fitColumns() + scrollBar + edge;
  const int width = std::min(std::max(wanted, box.width()), screen.width());
  view_->setHorizontalScrollBarPolicy(wanted > width ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);

  lineHeight_ = std::max(1, view_->sizeHintForRow(0));
  const int below = screen.bottom() - box.bottom(), above = box.top() - screen.top();
  isUnder_ = wantedHeight() <= below || below >= above;
  // What is typed stands beside the combo.
  static_cast<QBoxLayout*>(layout())->setDirection(isUnder_ ? QBoxLayout::TopToBottom
                                                            : QBoxLayout::BottomToTop);
  resize(width, box.height());
  lay();
  show();
  QFocusEvent caret(QEvent::FocusIn);
  QCoreApplication::sendEvent(search_, &caret);
  goTo(row);
}

/// Of the lines that fit, with room for a word below them.
int ComboPopup::wantedHeight() const {
  const int more = typed_.isEmpty() ? 0 : 2;
  int height = std::min(rows_->rowCount() + more, kVisibleRows) * lineHeight_;
  if (search_->maximumHeight() > 0) height += search_->sizeHint().height();
  if (!view_->isHeaderHidden()) height += view_->header()->sizeHint().height();
  return height + 2 * (frameWidth() + 1);
}

void ComboPopup::lay() {
  const QRect screen = combo_.screen()->availableGeometry();
  const QRect box(combo_.mapToGlobal(QPoint(0, 0)), combo_.size());
  const int left = std::clamp(box.left(), screen.left(), std::max(screen.left(), screen.right() - width()));
  const int height =
      std::min(wantedHeight(), isUnder_ ? screen.bottom() - box.bottom() : box.top() - screen.top());
  setGeometry(left, isUnder_ ? box.bottom() + 1 : box.top() - height, width(), height);
}

void ComboPopup::typeAhead(QEvent& typed) {
  typedAhead_ = true;
  takes(typed);
}

bool ComboPopup::takes(QEvent& event) {
  const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::InputMethod;
  if (!isKey && event.type() != QEvent::ShortcutOverride) return false;
  QCoreApplication::sendEvent(search_, &event);
  if (isKey) event.accept();
  return true;
}

QVariant ComboPopup::inputMethodQuery(Qt::InputMethodQuery query) const {
  const QVariant answer = search_->inputMethodQuery(query);
  return answer.canConvert<QRectF>() ? QVariant() : answer;  // the word stands beside the combo
}

/// If it can be seen. Who is refused a name chooses among the lines above the word.
QRect ComboPopup::lastLine() const {
  const QRect last = view_->visualRect(rows_->index(rows_->rowCount() - 1, 0));
  return view_->viewport()->rect().contains(last) ? last.translated(view_->viewport()->pos()) : QRect();
}

void ComboPopup::goTo(int row) {
  const QModelIndex index = rows_->mapFromSource(model_.index(std::max(row, 0), 0));
  view_->setCurrentIndex(index);
  view_->scrollTo(index, QAbstractItemView::PositionAtCenter);
}

QString ComboPopup::typedWith(const QString& word) const {
  return search_->text().insert(search_->cursorPosition(), word);
}

void ComboPopup::narrow() {
  const QString typed = typedWith(composed_);
  if (typed == typed_) return;
  typed_ = typed;
  moving_ = false;
  narrowed_.start();
  if (search_->maximumHeight() == 0) search_->setFixedHeight(search_->sizeHint().height());
  rows_->show(model_.fitting(typed));
  lay();
  const int row = typedAhead_ && mayBeMark(typed) ? model_.named(typed) : model_.best(typed);
  if (row >= 0 || typed.isEmpty())
    goTo(row >= 0 ? row : combo_.currentIndex());
  else
    view_->setCurrentIndex({});
}

/// Whether what was typed fits another item with the same name, too.
bool ComboPopup::hasNamesake(const QModelIndex& index) const {
  if (typed_.isEmpty()) return false;
  const auto itemAt = [this](int row) -> const ComboItem& {
    return model_.items()[rows_->mapToSource(rows_->index(row, 0)).row()];
  };
  const ComboItem& chosen = itemAt(index.row());
  for (int row = 0; row < rows_->rowCount(); ++row)
    if (const ComboItem& other = itemAt(row); !other.heading && other.text == chosen.text &&
                                              (other.key != chosen.key || other.number != chosen.number))
      return true;
  return false;
}

/// Who goes on at once hasn't seen which of several lines comes first.
bool ComboPopup::isUnseen() const {
  constexpr int kLook = 300;  // milliseconds
  if (typed_.isEmpty() || narrowed_.hasExpired(kLook) || model_.named(typed_) >= 0) return false;
  bool alone = true;
  model_.best(typed_, &alone);
  return !alone;
}

void ComboPopup::take(const QModelIndex& index, int key) {
  const char* why = nullptr;
  if (key && !index.isValid())
    why = rows_->rowCount() > 0 ? "Chọn bằng phím ↓" : "Không có trong danh sách";
  else if (key && !moving_ && hasNamesake(index))
    why = "Nhiều mục có tên này, hãy nhập mã";
  else if (key && !moving_ && isUnseen())
    why = "Chọn bằng phím ↓";
  if (why) {
    moving_ = false;
    search_->selectAll();
    // In a list of years the word has no room.
    resize(std::max(width(), fontMetrics().horizontalAdvance(why) + 30), height());
    lay();
    return halt_.tell(why);
  }
  if (!index.isValid() || !index.flags().testFlag(Qt::ItemIsEnabled)) return;
  const int row = rows_->mapToSource(index).row();
  if (model_.ticking) {
    moving_ = true;  // what was typed has found its line
    if (key) search_->selectAll();
    if (!key || !model_.isTicked(row)) emit ticked(row);
    return;
  }
  close();
  emit picked(row, key);
}

/// Takes what was looked for. The list stays open only if that isn't in it.
void ComboPopup::leave(int key) {
  const bool typed = !typed_.isEmpty();
  if (model_.ticking ? typed && !moving_ : typed || moving_) take(view_->currentIndex(), key);
  if (!halt_.isOn()) close();
}

bool ComboPopup::handleKey(QKeyEvent* event) {
  switch (event->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
      if (event->modifiers() & Qt::AltModifier) {
        close();
        return true;
      }
      [[fallthrough]];
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
      moving_ = true;
      QCoreApplication::sendEvent(view_, event);
      return true;
    case Qt::Key_Home:
    case Qt::Key_End:
      if (!typed_.isEmpty()) return false;
      QCoreApplication::sendEvent(view_, event);
      return true;
    case Qt::Key_Space:
      if (!model_.ticking || !(moving_ || typed_.isEmpty())) return false;
      take(view_->currentIndex());
      return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
      if (model_.ticking && (moving_ || typed_.isEmpty())) {
        close();
      } else {
        take(view_->currentIndex(), event->key());
      }
      return true;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
      // The combo goes on as if the list had never been open.
      leave(event->key());
      if (halt_.isOn() || !combo_.isVisible()) return true;
      combo_.setFocus();  // from where choosing has led
      QCoreApplication::postEvent(&combo_, event->clone());
      return true;
    case Qt::Key_F4:
    case Qt::Key_Escape:
      close();
      return true;
    default:
      return false;
  }
}

bool ComboPopup::handleTyping(QEvent* event) {
  if (event->type() == QEvent::ShortcutOverride) {
    // What was looked for is saved with the rest; as long as it isn't in the list, nothing is.
    const bool forWindow = isForWindow(*static_cast<QKeyEvent*>(event));
    if (forWindow) leave();
    event->setAccepted(!forWindow || halt_.isOn());
    return true;
  }
  auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
  if (key && halt_.isFresh()) {
    // Whoever is told to choose does so, and then takes the line.
    if (isOneOf(*key, {Qt::Key_Up, Qt::Key_Down, Qt::Key_PageUp, Qt::Key_PageDown})) return handleKey(key);
    if (moving_ && isOneOf(*key, {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Tab})) halt_.end();
  }
  if (halt_.stops(*event)) return true;
  if (key) return handleKey(key);

  auto* word = static_cast<QInputMethodEvent*>(event);
  QKeyEvent blank(QEvent::KeyPress, Qt::Key_Space, Qt::NoModifier, QStringLiteral(" "));
  if (word->commitString() == blank.text() && handleKey(&blank)) return true;
  // Of a word that looks foreign, such as "Lắk", Unikey gives the keys, though it has found its line by then.
  // What ends a word may come with it, such as the "-" of "2024-2025".
  const QString shown = std::exchange(composed_, word->preeditString()), given = word->commitString();
  if (!shown.isEmpty() && !given.isEmpty() && !given.startsWith(shown) && view_->currentIndex().isValid() &&
      model_.best(typedWith(given)) < 0)
    word->setCommitString(shown);
  static_cast<QObject*>(search_)->event(event);
  narrow();
  return true;
}

bool ComboPopup::handlePress(const QMouseEvent& event) {
  const QRect box(combo_.mapToGlobal(QPoint(0, 0)), combo_.size());
  const bool onCombo = box.contains(event.globalPosition().toPoint());
  giveComposed();
  if (onCombo || model_.ticking)
    close();
  else
    leave();
  return onCombo || halt_.isOn();  // given on, a click on the combo would open the list again
}

bool ComboPopup::eventFilter(QObject* watched, QEvent* event) {
  const auto isBeside = [&] {
    const auto* widget = qobject_cast<const QWidget*>(watched);
    return isVisible() && (widget ? widget->window() != this : watched != windowHandle());
  };
  switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::ShortcutOverride:
    case QEvent::InputMethod:
      return watched == search_ && handleTyping(event);
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
      return isBeside() && handlePress(*static_cast<QMouseEvent*>(event));
    case QEvent::Wheel:
      return isBeside();
    case QEvent::Move:
    case QEvent::Resize:
      if (watched == &combo_ || watched == combo_.window()) lay();
      return false;
    default:
      return false;
  }
}

void ComboPopup::closeEvent(QCloseEvent* event) {
  qApp->disconnect(this);
  emit closed();
  QFrame::closeEvent(event);
}

}  // namespace ui
