#pragma once
#include "rules/grades/book/periods.h"
#include "widgets/comboitem.h"

namespace ui {
class ComboList;
}

namespace transcripts {

using grades::Period;

/// Terms, school years and the whole course of a class's major.
ui::ComboItems termsAndYears(const QString& classCode);
/// School years, also one that has a single term, and the whole course.
ui::ComboItems yearsOnly(const QString& classCode);
/// Chooses, without a signal, the class's latest term with marks, or the last school year that is over by
/// then where the list has no terms. False when there is nothing to read.
bool chooseLatestPeriod(ui::ComboList& list, const QString& classCode);
/// Nothing while nothing is chosen.
std::optional<Period> periodIn(const ui::ComboList& list);

}  // namespace transcripts
