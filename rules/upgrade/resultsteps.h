#pragma once
#include "rules/upgrade/steps/steps.h"

// Upgrade steps for averages and results that are stored. Where marks or what the office saved would change,
// the administrator has to agree first.

namespace upgrade {

/// First averages and final marks that earlier mark sheets stored before the exam. Readers leave out what the
/// unit's formula makes of the tests alone; after a change of the formula they would take it for typed.
void agreeToRemoveResults(Run& run);
void removeResultsBeforeExam(Run& run);
inline constexpr char kRemovalMarker[] = "UPDATE_11.1.2_chuathi";
/// The removal once also took the marks of units that have a column for an exam, but count the tests alone.
/// Where it did, they are computed anew.
void restoreResultsOfTests(Run& run);

// These two go before the step's transaction, since they hold each major's marks for a while; what an
// interrupted one has done is right.

/// Failures beside a final mark that passes. The old program judged a row when somebody typed in it on the
/// sheet: marks from exam rooms stayed "not examined yet", and a change of limits or regulation changed
/// nothing.
void judgeFailuresAnew(Run& run);
/// The results of terms, years and courses that are over: marks of a second study once counted otherwise.
void renewResults(Run& run);

}  // namespace upgrade
