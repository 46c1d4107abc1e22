#pragma once
#include "report/report.h"
#include "reportlib/core/reportsettings.h"

/// What the school's papers have in common. See also letterhead.h and lines.h.
class SchoolReport : public report::Report {
 protected:
  /// In the middle at the foot of each page. To be called when the paper is chosen.
  void addPageNumbers();
  void addPrintTime();  ///< the same at the right
  void pageStart() override;

  const ReportSettings settings_ = LoadReportSettings();
};
