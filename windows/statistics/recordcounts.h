#pragma once
#include "rules/statistics/fieldcounts.h"
#include "windows/statistics/statisticswindow.h"

class QCheckBox;

/// Counts the students or staff under the chosen node by a field, and lists those behind a count.
class udeTK_Hoso : public StatisticsWindow {
  Q_OBJECT
 public:
  udeTK_Hoso();

 private:
  static const ToolOf<udeTK_Hoso> kTools[];

  void setPersons(statistics::Persons persons);
  void count();
  void ShowDetail();
  void clip(const QList<int>& rows);
  void clipSelected();
  void clipAll();

  statistics::Persons persons_ = statistics::Persons::Students;
  QList<RecordField> fields_;
  /// Of the count that is shown.
  struct {
    Condition where;
    RecordField field;
    QList<statistics::Counted> rows;
  } counted_;

  grid::Grid *counts_, *details_;
  ui::ComboList *field_, *cohort_;
  QCheckBox* perUnit_;
};
