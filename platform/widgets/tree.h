#pragma once
#include <QTreeWidget>
#include <functional>

namespace ui {

struct Node {
  QString key;
  QString caption;
  QString icon;
  QColor colour;
  bool bold = false;
  QVariant tag;
  bool hasChildren = false;  ///< asked for when the node is opened the first time
  bool ticked = false;       ///< in a tree with ticks
};

/// A tree whose nodes are found by key. Deeper levels are read when they are opened.
class Tree : public QTreeWidget {
  Q_OBJECT
 public:
  explicit Tree(QWidget* parent = nullptr);

  void setChildren(std::function<QList<Node>(const Node& parent)> read);
  /// Under `parentKey`, or at the top when it is empty.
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
  void setTicks(bool on);
  QStringList tickedKeys() const;

 signals:
  void nodeSelected(const QString& key);
  void nodeActivated(const QString& key);
  void nodeTicked(const QString& key, bool ticked);
  void menuRequested(const QString& key, QPoint globalPos);

 private:
  void fill(QTreeWidgetItem* item);
  QTreeWidgetItem* find(const QString& key) const;
  std::function<QList<Node>(const Node&)> read_;
  QHash<QString, QTreeWidgetItem*> items_;
  bool ticks_ = false;
};

}  // namespace ui
