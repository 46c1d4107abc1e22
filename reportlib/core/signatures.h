#pragma once
#include "report/control.h"
#include "reportlib/core/reporttemplate.h"

/// Sets the shown blocks side by side: one takes the right half, two a half each, three and four equal
/// shares. Place and date stand over the last one; an empty text leaves them out. Returns where they end.
int addSignatures(report::Section& section, const ReportTemplate& layout, const QString& placeAndDate,
                  int width, int top, bool besideText);

/// Room at the left that one or two blocks leave for a text beside them; 0 when the text must stand above
/// them.
int widthBesideSignatures(const ReportTemplate& layout, int width);
