#pragma once
#include <optional>

#include "widgets/combolist.h"

/// The two lists by which a window chooses a course unit of a class: the term, and the units of that term.
/// What is chosen stays for the next class in the same window.
class UnitChoice {
 public:
  UnitChoice(ui::ComboList* terms, ui::ComboList* units);

  /// Begins with the running term. `more` stand behind the units of every term. The one without a key stands
  /// for all and is chosen; where there is none, the only unit that the user teaches in the class by plans
  /// that run today. Whoever may mean another one chooses it himself.
  void setClass(const QString& classCode, const ui::ComboItems& more = {});
  /// After the user chose a term: lists its units.
  void termChosen();

  int term() const;  ///< of the class; 0 for all
  QString unit() const;
  /// For tools that work with the unit's list: refuses while none is chosen.
  void requireUnit() const;

  ui::ComboList* const terms;
  ui::ComboList* const units;

 private:
  void listUnits();

  QString class_, onlyUnit_;
  // By the user:
  std::optional<QString> chosenTerm_;
  QString chosenUnit_;
  ui::ComboItems more_;
};
