#pragma once
#include <QWidget>
#include <array>

#include "grid/grid.h"
#include "rules/admissions/intake.h"
#include "windows/base/commands.h"

class QCheckBox;
namespace ui {
class DateBox;
}

// The boxes that several windows of the admissions choose their rows with.

namespace admissions {

/// Side by side, so that a line of choices never breaks between them.
QWidget* together(std::initializer_list<QWidget*> boxes);
QWidget* stacked(QWidget* upper, QWidget* lower);
/// With its first item chosen.
ui::ComboList* choiceList(const char* name, const ui::ComboItems& items);
void offer(ui::ComboList& list, const ui::ComboItems& items);

/// "Đã ..." and "Chưa ...".
struct TickPair {
  TickPair(const char* yesName, const char* noName, const QString& what);
  bool lets(bool is) const;
  /// The one side that is ticked; nothing for both or neither.
  std::optional<bool> only() const;
  QWidget* widget() const;

  QString what;
  QCheckBox *yes, *no;
};

struct DayBoxes {
  DayBoxes(const char* fromName, const char* toName);
  /// Refuses a text that is no date.
  Days days() const;
  QWidget* widget() const;

  ui::DateBox *from, *to;
};

/// Admitted, enrolled, fees paid, tuition paid: each pair counts the rows of a list and hides those of a
/// side.
class StatusBoxes : public QWidget {
 public:
  explicit StatusBoxes(grid::Grid& list);
  void UpdateCounters();
  /// A row shows when every pair lets it.
  void filter();

 private:
  grid::Grid& list_;
  QList<TickPair> pairs_;
};

/// Year, cohort, levels, majors and the node of the tree.
class IntakeBoxes : public QObject {
  Q_OBJECT
 public:
  explicit IntakeBoxes(QWidget& window);
  Intake intake() const;
  /// Level, year and major of a class.
  void chooseAs(const QString& classCode);
  /// With a button that lets the user tick several items.
  QWidget* withTicking(ui::ComboList* list);

  ui::ComboList *const year, *const cohort, *const levels, *const majors;
  QCheckBox* const wholeSchool;

 signals:
  void yearChanged();

 private:
  void followYear();
  void followLevel();
  ui::ComboItems chosenIn(const ui::ComboList* list) const;

  QSet<const ui::ComboList*> ticking_;
};

}  // namespace admissions
