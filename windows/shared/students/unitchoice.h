#pragma once
#include <optional>

#include "widgets/combolist.h"

/// The two lists by which a window chooses a course unit of a class: the term, and the units of that term.
/// What is chosen stays for the next class in the same window.
class UnitChoice {
 public:
  UnitChoice(ui::ComboList* terms, ui::ComboList* units);

  /// Begins with the running term. `more` stand behind the units of every term: the last of them is taken if
  /// it has no key and so stands for all, else the first of `ownUnits`.
  void setClass(const QString& classCode, const ui::ComboItems& more = {});
  /// After the user chose a term: lists its units.
  void termChosen();

  int term() const;  ///< of the class; 0 for all
  QString unit() const;
  /// Among the listed units those that the user teaches in the class; all when he teaches none of them. Who
  /// leads the class is offered his colleagues', too.
  QStringList ownUnits() const;

  ui::ComboList* const terms;
  ui::ComboList* const units;

 private:
  void listUnits();

  QString class_;
  // By the user:
  std::optional<QString> chosenTerm_;
  QString chosenUnit_;
  ui::ComboItems more_;
};
