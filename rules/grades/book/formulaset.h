#pragma once
#include <QSet>
#include <QString>
#include <QStringList>

namespace grades {

inline constexpr int kTestLan = 4;  ///< `lan` of added tests and of the parts of an exam
/// The `lan` of a component's marks.
inline int lanOf(double weight) { return weight == int(weight) ? int(weight) : kTestLan; }

/// One mark component (a column of the mark sheet) of a grading formula: typed by hand, or computed from the
/// others.
struct FormulaRow {
  QString component;  ///< item of group KD
  QString text;       ///< empty for a component that is typed
  QString pattern;    ///< "0", "0.0", "0.00": the places that the computed mark keeps
  double weight = 0;  ///< tells what the component is: a `Lan` (markbook.h), or a part of one

  bool isComputed() const { return !text.isEmpty(); }
};

/// Whether a formula is one of short courses (`FormulaSet::elementary`).
bool isElementary(const QString& formula);

/// The grading formula that course units name: its components by ascending weight.
struct FormulaSet {
  FormulaSet(QList<FormulaRow> rows = {}, bool elementary = false);

  QList<FormulaRow> rows;
  /// Counts each test by itself in place of their mean. Data upkeep never recomputes such marks.
  bool elementary;
  /// Tests alone make the final mark, even if there is a column for an exam.
  bool byTests = false;

  const FormulaRow* find(const QString& component) const;
  /// The component of a weight, as the exam sittings are found; nothing when the formula has none.
  const FormulaRow* ofWeight(int weight) const;
  bool computes(const QString& component) const;
  /// The final mark waits for an exam.
  bool isExamined() const;
  /// Whether a component's formula needs its own result, directly or through other computed components.
  bool needsItself(const QString& component) const { return neededBy(component).contains(component); }
  /// What a component's formula names, directly or through other computed components.
  QSet<QString> neededBy(const QString& component) const;

  /// The final mark's formula as it reads when `best` replaces the first sitting. Computed components are
  /// written out, in parentheses, until the first sitting stands in the text.
  QString finalWithBestSitting(const FormulaRow& final, const QString& best) const;
};

}  // namespace grades
