#pragma once
#include "report/control.h"
#include "reportlib/core/reportsettings.h"

/// What stands at the head of the school's papers: the logo and two lines of the school at the left, the
/// national title and motto at the right, and under them place and date.
struct Letterhead {
  /// As the login handed them over.
  explicit Letterhead(const ReportSettings& settings);

  QString upper, lower;                                    ///< set in capitals
  QString placeAndDate;                                    ///< empty where it stands above the signatures
  QString logo;                                            ///< path
  report::Control number{.align = report::Align::Centre};  ///< a line under the school, when it has a text
  bool school = true, motto = true;
  bool english = false;  ///< the national title and motto
  QColor colour = Qt::black;
  double letterWidth;  ///< room for each letter of the longer line, in twips
};

/// Sets it to the top of a section. Names that are longer than their room take more lines. Returns its
/// height.
int addLetterhead(report::Section& section, const Letterhead& head, int width);
