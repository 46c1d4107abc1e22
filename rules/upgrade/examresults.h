#pragma once
#include "rules/upgrade/steps/steps.h"

// First averages and final marks that earlier mark sheets stored before the exam. Readers leave out what the
// unit's formula makes of the tests alone; after a change of the formula they would take it for typed.

namespace upgrade {

inline constexpr char kRemovalMarker[] = "UPDATE_11.1.2_chuathi";
/// The user has to agree first, where there are any.
void agreeToRemoveResults(Run& run);
void removeResultsBeforeExam(Run& run);
/// The removal once also took the marks of units that have a column for an exam, but count the tests alone.
/// Where it did, they are computed anew.
void restoreResultsOfTests(Run& run);

}  // namespace upgrade
