#pragma once
#include "rules/upgrade/steps/steps.h"

namespace upgrade {

/// Codes of study groups had only the letters of the server's collation, which may lack those of course
/// units: of "101MĐ77" they kept "101M?77" or a look-alike, and groups of one year got the same code. They
/// get their letter back, each its own number, wherever they stand. What stands under a code that several
/// have belongs to the first of them.
void restoreGroupCodes(Run& run);

}  // namespace upgrade
