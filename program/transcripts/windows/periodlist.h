#pragma once
#include "program/transcripts/studyperiod.h"
#include "widgets/comboitem.h"

namespace transcripts {

/// Terms, school years and the whole course of a class's major.
ui::ComboItems termsAndYears(const QString& classCode);
/// School years, also one that has a single term, and the whole course.
ui::ComboItems yearsOnly(const QString& classCode);
/// Nothing for the empty item of a list in which nothing is chosen.
std::optional<StudyPeriod> studyPeriodOf(const ui::ComboItem& item);

}  // namespace transcripts
