#pragma once
#include "rules/statistics/classifications.h"
#include "windows/statistics/statisticswindow.h"

class QCheckBox;

/// What the windows on classifications share: the choice of period, cohort, level and mode, and the command
/// that computes results anew.
class ClassificationWindow : public StatisticsWindow {
  Q_OBJECT
 protected:
  /// With `widely` cohort, level and mode may be "Tất cả".
  ClassificationWindow(const QString& caption, const QString& command, const QString& layoutName,
                       const QList<statistics::Stretch>& stretches, bool widely);

  std::optional<statistics::Stretch> stretch() const;
  statistics::Intake intake() const;
  /// Sets the boxes to the class that is chosen in the tree.
  void takeClass();
  /// Also the period, to its latest term with marks. False when there is no such class or term.
  bool takeClassAndTerm();
  void printList();
  void recompute();

  grid::Grid* grid_;
  ui::ComboList *stretch_, *cohort_, *level_, *mode_;

 private:
  const QString command_;
  const QList<statistics::Stretch> stretches_;
};

/// How many students of each class or major, or in each course unit, have which classification.
class udeRepKhaGioi : public ClassificationWindow {
  Q_OBJECT
 public:
  udeRepKhaGioi();

 private:
  static const ToolOf<udeRepKhaGioi> kTools[];
  void load();
  void count();
  void countCourseUnits();

  QCheckBox *byMajor_, *reviewed_;
};

/// The students of an intake with their average and classification.
class udeDSKhaGioi : public ClassificationWindow {
  Q_OBJECT
 public:
  udeDSKhaGioi();

 private:
  static const ToolOf<udeDSKhaGioi> kTools[];
  void DocDSKhaGioi();
  void showChosenLabel();

  ui::ComboList* label_;
};
