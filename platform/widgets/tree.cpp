#include "widgets/tree.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QKeyEvent>

#include "system/search.h"
#include "widgets/composing.h"
#include "widgets/icons.h"

namespace ui {

/// A line of the tree that shows its node as it is, without copies of its parts.
class Tree::Item : public QTreeWidgetItem {
 public:
  explicit Item(const Node& node) : QTreeWidgetItem(UserType), node(node) { showIndicator(); }

  Node node;
  bool loaded = false;  ///< its children were read

  void showIndicator() {
    setChildIndicatorPolicy(node.hasChildren && !loaded ? ShowIndicator : DontShowIndicatorWhenChildless);
  }
  void refresh() {
    showIndicator();
    emitDataChanged();
  }

  /// The whole caption can be read without scrolling sideways.
  bool isInSight() const {
    const auto* tree = static_cast<const Tree*>(treeWidget());
    const QModelIndex index = tree->indexFromItem(this);
    const int left = tree->visualRect(index).left();
    return left >= 0 && left + tree->sizeHintForIndex(index).width() <= tree->viewport()->width();
  }

  QVariant data(int, int role) const override {
    switch (role) {
      case Qt::DisplayRole:
      case Qt::EditRole:
        return node.caption;
      case Qt::ToolTipRole:
        return isInSight() ? QVariant() : QVariant(node.caption);
      case Qt::DecorationRole:
        return node.icon.isEmpty() ? QVariant() : QVariant(ui::icon(node.icon));
      case Qt::ForegroundRole:
        return node.colour.isValid() ? QVariant(QBrush(node.colour)) : QVariant();
      case Qt::FontRole: {
        if (!node.bold) return {};
        QFont bold;
        bold.setBold(true);
        return bold;
      }
      default:
        return {};
    }
  }
};

Tree::Tree(QWidget* parent) : QTreeWidget(parent) {
  setHeaderHidden(true);
  setUniformRowHeights(true);  // keeps thousands of nodes quick
  setColumnCount(1);
  header()->setSectionResizeMode(QHeaderView::ResizeToContents);  // long captions scroll, they are never cut
  header()->setStretchLastSection(false);
  header()->setResizeContentsPrecision(0);  // measures what can be seen
  setHorizontalScrollMode(ScrollPerPixel);
  setVerticalScrollMode(ScrollPerPixel);

  connect(this, &QTreeWidget::itemExpanded, this,
          [this](QTreeWidgetItem* item) { fill(static_cast<Item*>(item)); });
  connect(this, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
    announced_ = item != nullptr;
    if (item) emit nodeSelected(static_cast<Item*>(item)->node.key);
  });
  connect(this, &QTreeWidget::itemClicked, this, [this](QTreeWidgetItem* item) {
    if (!std::exchange(announced_, false)) emit nodeSelected(static_cast<Item*>(item)->node.key);
  });
}

void Tree::setChildren(std::function<QList<Node>(const Node& parent)> read) { read_ = std::move(read); }

Tree::Item* Tree::find(const QString& key) const { return items_.value(key.toLower()); }

void Tree::insert(const QList<Node>& nodes, Item* parent) {
  QList<QTreeWidgetItem*> fresh;
  for (const Node& node : nodes) {
    if (Item* known = find(node.key)) {
      known->node = node;
      known->refresh();
      continue;
    }
    auto* item = new Item(node);
    items_.insert(node.key.toLower(), item);
    fresh.append(item);
  }
  if (parent) {
    parent->addChildren(fresh);
  } else {
    addTopLevelItems(fresh);
  }
}

void Tree::addNode(const Node& node, const QString& parentKey) { insert({node}, find(parentKey)); }

void Tree::fill(Item* item) {
  if (item->loaded || !item->node.hasChildren || !read_) return;
  item->loaded = true;
  insert(read_(item->node), item);
  item->refresh();
}

void Tree::updateNode(const Node& node) {
  if (Item* item = find(node.key)) {
    item->node = node;
    item->refresh();
  }
}

void Tree::forget(Item* item) {
  items_.remove(item->node.key.toLower());
  for (int i = 0; i < item->childCount(); ++i) forget(static_cast<Item*>(item->child(i)));
}

void Tree::removeNode(const QString& key) {
  Item* item = find(key);
  if (!item) return;
  forget(item);
  delete item;
}

void Tree::clearNodes() {
  items_.clear();
  clear();
}

bool Tree::contains(const QString& key) const { return find(key) != nullptr; }

std::optional<Node> Tree::node(const QString& key) const {
  const Item* item = find(key);
  return item ? std::optional(item->node) : std::nullopt;
}

std::optional<Node> Tree::currentNode() const {
  const auto* item = static_cast<const Item*>(currentItem());
  return item ? std::optional(item->node) : std::nullopt;
}

QString Tree::parentKey(const QString& key) const {
  const Item* item = find(key);
  return item && item->parent() ? static_cast<const Item*>(item->parent())->node.key : QString();
}

QStringList Tree::childKeys(const QString& key) const {
  const QTreeWidgetItem* parent = key.isEmpty() ? invisibleRootItem() : find(key);
  QStringList keys;
  for (int i = 0; parent && i < parent->childCount(); ++i)
    keys.append(static_cast<const Item*>(parent->child(i))->node.key);
  return keys;
}

bool Tree::selectPath(const QStringList& path) {
  for (const QString& key : path) {
    Item* item = find(key);
    if (!item) return false;
    if (key != path.last()) fill(item);
  }
  return !path.isEmpty() && select(path.last());
}

bool Tree::select(const QString& key) {
  Item* item = find(key);
  if (!item) return false;
  setCurrentItem(item);
  scrollToItem(item);
  return true;
}

QStringList Tree::openKeys() const {
  QStringList keys;
  for (QTreeWidgetItemIterator item(const_cast<Tree*>(this)); *item; ++item)
    if ((*item)->isExpanded()) keys.append(static_cast<const Item*>(*item)->node.key);
  return keys;
}

void Tree::open(const QString& key) {
  Item* item = find(key);
  if (!item) return;
  fill(item);
  item->setExpanded(true);
}

void Tree::inputMethodEvent(QInputMethodEvent* event) {
  const QString typed = event->commitString() + event->preeditString();
  if (typed.isEmpty()) return;
  if (typed.size() > 1 || typed[0].isLetterOrNumber()) return seek(typed, event->preeditString().isEmpty());
  QKeyEvent sign(QEvent::KeyPress, typed[0].unicode(), Qt::NoModifier, typed);  // + and - unfold and fold
  keyPressEvent(&sign);
}

QVariant Tree::inputMethodQuery(Qt::InputMethodQuery query) const {
  const QVariant answer = aroundNewWord(query);
  return answer.isValid() ? answer : QTreeWidget::inputMethodQuery(query);
}

void Tree::seek(const QString& typed, bool complete) {
  const bool goesOn = !sought_.isEmpty();
  const sys::Search search(sought_.add(typed, complete));
  if (search.isEmpty()) return;

  // From the current node on, or behind it when typing begins anew, and round from the top.
  QList<Item*> before, after;
  bool passed = !currentItem();
  for (QTreeWidgetItemIterator item(this); *item; ++item) {
    const bool isCurrent = *item == currentItem();
    if (isCurrent && goesOn) passed = true;
    (passed ? after : before).append(static_cast<Item*>(*item));
    if (isCurrent) passed = true;
  }
  Item* best = nullptr;
  auto bestFit = sys::Search::Fit::None;
  for (Item* item : after + before) {
    const auto fit = search.fit(sys::Search::form(item->node.caption));
    if (fit > bestFit) best = item, bestFit = fit;
    if (fit == sys::Search::Fit::Start) break;
  }
  if (best) select(best->node.key);
}

void Tree::resizeEvent(QResizeEvent* event) {
  QTreeWidget::resizeEvent(event);
  header()->setMinimumSectionSize(viewport()->width());  // the chosen line is marked over the whole width
}

void Tree::contextMenuEvent(QContextMenuEvent* event) {
  const bool byMouse = event->reason() == QContextMenuEvent::Mouse;
  const QTreeWidgetItem* item = byMouse ? itemAt(event->pos()) : currentItem();
  const QPoint place =
      byMouse || !item ? event->globalPos() : viewport()->mapToGlobal(visualItemRect(item).center());
  emit menuRequested(item ? static_cast<const Item*>(item)->node.key : QString(), place);
}

}  // namespace ui
