#pragma once
#include <QStringList>

#include "reportlib/core/member.h"

/// Prints onto pre-printed blanks (diplomas, certificates, cards) that the school described in its designer:
/// a page for each student, with every text where the blank leaves room for it. Throws for an unknown
/// template; students without a record are named in the remarks.
///
///     ShowPrintout(printDesignedBlank(blank, gClipSV), "In bằng tốt nghiệp");
Printout printDesignedBlank(int blank, const QStringList& students);
