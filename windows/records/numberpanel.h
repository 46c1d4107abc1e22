#pragma once
#include <QWidget>

#include "rules/records/studentnumbers.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QRadioButton;
class QSpinBox;
namespace ui {
class ComboList;
}

/// The boxes over the student list that say how student numbers are made: from cohort, level and major, or
/// from a prefix.
class NumberPanel : public QWidget {
  Q_OBJECT
 public:
  /// Begins with this cohort.
  explicit NumberPanel(int cohort);
  /// Refuses what is not filled in right.
  records::NumberPattern pattern() const;
  void countCohort();

 signals:
  void asked();
  void closed();

 private:
  void showMode();

  QRadioButton* built_;
  ui::ComboList* cohorts_;
  QLabel *count_, *firstCaption_, *secondCaption_;
  QLineEdit *first_, *second_;  ///< level and major, or length and prefix
  QCheckBox* fromStart_;
  QSpinBox* start_;
};
