#pragma once
#include <QTreeWidget>
#include <functional>
#include <optional>

#include "widgets/soughttext.h"
#include "widgets/treenode.h"

namespace ui {

/// A tree whose nodes are found by key, whatever its letter case. Deeper levels are read when they are
/// opened. Typing goes to the next node that fits, with or without accents.
class Tree : public QTreeWidget {
  Q_OBJECT
 public:
  explicit Tree(QWidget* parent = nullptr);

  void setChildren(std::function<QList<Node>(const Node& parent)> read);
  /// Under `parentKey`, or at the top when it is empty. A key that the tree has already is brought up to
  /// date.
  void addNode(const Node& node, const QString& parentKey = {});
  void updateNode(const Node& node);
  void removeNode(const QString& key);
  void clearNodes();
  bool contains(const QString& key) const;
  std::optional<Node> node(const QString& key) const;
  std::optional<Node> currentNode() const;
  QString parentKey(const QString& key) const;
  QStringList childKeys(const QString& key) const;
  /// Opens the way to the node, reading what is not loaded yet; `path` are the keys from the top down.
  bool selectPath(const QStringList& path);
  bool select(const QString& key);
  /// The open nodes from the top down; `open` opens one, reading what is not loaded yet.
  QStringList openKeys() const;
  void open(const QString& key);

  void keyboardSearch(const QString& typed) override { seek(typed, true); }
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

 signals:
  void nodeSelected(const QString& key);  ///< also when the current node is clicked again
  void menuRequested(const QString& key, QPoint globalPos);

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;

 private:
  class Item;
  void fill(Item* item);
  void insert(const QList<Node>& nodes, Item* parent);
  void forget(Item* item);
  Item* find(const QString& key) const;
  void seek(const QString& typed, bool complete);

  std::function<QList<Node>(const Node&)> read_;
  QHash<QString, Item*> items_;
  SoughtText sought_;
  bool announced_ = false;  ///< the press of this click has already told of its node
};

}  // namespace ui
