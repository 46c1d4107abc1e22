#pragma once
#include <QHash>

#include "widgets/tree.h"

namespace shell {

/// The school as the main window's trees show it: units, majors, cohorts, classes. Units, majors and classes
/// are read once with three statements whatever the school's size; nodes come from memory when they are
/// opened.
///
/// A node's key is its two-letter kind and its code: "ro1", "ko101", "bm1011", "ng10101", "no1010124",
/// "lo1010124A31".
class OrganisationTree {
 public:
  enum class What : quint8 { Classes, ApplicantGroups };
  explicit OrganisationTree(What what);

  ui::Node root() const;
  QList<ui::Node> children(const ui::Node& parent) const;
  /// The keys from the root down to a node, for `ui::Tree::selectPath`.
  QStringList pathTo(const QString& key) const;

 private:
  void add(const QString& parentKey, ui::Node node);
  void load();
  void markParents();

  What what_;
  QHash<QString, QList<ui::Node>> children_;
  QHash<QString, QString> parents_;
};

}  // namespace shell
