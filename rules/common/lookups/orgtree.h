#pragma once
#include <QHash>

#include "rules/common/condition.h"
#include "widgets/treenode.h"

namespace lookups {

/// The school as the main window's trees show it: units, majors, cohorts, classes, each with the number of
/// its students. It is read with a few statements whatever the school's size; nodes come from memory when
/// they are opened, and what changed later is read without counting the whole school again.
///
/// A node's key is its two-letter kind and its code: "ro1", "ko101", "bm1011", "ng10101", "lo1010124A31". A
/// cohort's code is the comma list of its classes: "no1010124A31,1010124B31".
class OrganisationTree {
 public:
  enum class What : quint8 { Classes, ApplicantGroups };
  /// Holds what the current user may see, and the way to it.
  explicit OrganisationTree(What what);
  /// Units, majors and classes anew; students are counted in the classes that weren't there before.
  void reread();
  /// Counts anew in the classes of these codes of students or classes. False when that changes nothing.
  bool recount(const QStringList& codes);

  ui::Node root() const;
  QList<ui::Node> children(const ui::Node& parent) const;
  /// Without the number of students that the tree shows behind it.
  QString name(const QString& key) const { return key == root().key ? root().caption : names_.value(key); }
  /// The key that a node of an earlier reading has now: a cohort's changes with its classes.
  QString keyNow(const QString& key) const;
  /// The keys from the root down to a node, for `ui::Tree::selectPath`.
  QStringList pathTo(const QString& key) const;

 private:
  /// How many there are in a class; of an applicant group, how many of them enrolled.
  struct Count {
    int all = 0, enrolled = 0;
    friend bool operator==(const Count&, const Count&) = default;
  };
  void add(const QString& parentKey, ui::Node node);
  void readUnits();
  void readMajors();
  void readClasses();
  void countPeople(const Condition& which);
  /// Leaves out what the user may not see, and writes the counts into the captions.
  Count settle(const QString& key);
  bool belongsHere(const QString& code) const;

  What what_;
  QHash<QString, QList<ui::Node>> read_, children_;  ///< by parent: all as they are stored, and what is shown
  QHash<QString, QString> parents_, names_;
  QHash<QString, Count> counts_;  ///< of every class that is shown, by its code
};

}  // namespace lookups
