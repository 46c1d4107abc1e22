#pragma once
#include <QObject>

#include "widgets/combolist.h"

namespace plans {

/// The boxes for a school year and for one of its plans or all. They begin with the plan that runs today.
class PlanBoxes : public QObject {
  Q_OBJECT
 public:
  explicit PlanBoxes(QWidget* window);

  ui::ComboList* const years;
  ui::ComboList* const plans;

  /// A plan's code or a year; nothing changes when there is no such year.
  void select(const QString& planOrYear);
  /// Empty while the whole year is chosen.
  QString plan() const { return plans->currentKey(); }
  /// The plan's code, or the year and "___".
  QString selector() const { return plan().isEmpty() ? years->currentKey() + "___" : plan(); }
  QString planText() const { return plan().isEmpty() ? QString() : plans->current().text; }
  QString yearText() const { return years->current().text; }

 signals:
  void chosen();

 private:
  ui::ComboItems plansOfYear() const;
};

}  // namespace plans
