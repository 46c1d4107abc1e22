#pragma once
#include "program/grades/periods.h"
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
/// Nothing while nothing is chosen.
std::optional<Period> periodIn(const ui::ComboList& list);

}  // namespace transcripts
