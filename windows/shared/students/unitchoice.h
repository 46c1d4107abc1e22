#pragma once
#include "widgets/combolist.h"

/// The two lists by which a window chooses a course unit of a class: the term, and the units of that term.
/// Both keep the user's last choice under the window's name.
class UnitChoice {
 public:
  UnitChoice(QString window, ui::ComboList* terms, ui::ComboList* units);

  /// `more` stand behind the units of every term. Without a last choice the running term is taken, and in it
  /// the last of `more` if that has no key and so stands for all, else the first unit.
  void setClass(const QString& classCode, const ui::ComboItems& more = {});
  /// After the user chose a term: lists its units.
  void termChosen();
  /// After the user chose a unit.
  void keepUnit() const;

  int term() const;  ///< of the class; 0 for all
  QString unit() const;

  ui::ComboList* const terms;
  ui::ComboList* const units;

 private:
  void listUnits();

  const QString window_;
  QString class_;
  ui::ComboItems more_;
};
